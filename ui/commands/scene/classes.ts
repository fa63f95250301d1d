import { type Classification, type ClassificationItem, saveSceneClassification } from '../../../domain/scene/classes';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { sceneEditor } from './editor';

/** Takes over the layers or classes as they stand in the editor. */
export function saveClassification(app: App, kind: Classification, items: readonly ClassificationItem[]): void {
  const fallback = kind === 'layers' ? 'Layer' : 'Class';
  const named = items.map(({ id, name }) => ({ id, name: name.trim() || fallback }));
  let removed: ReadonlySet<string> = new Set();
  const change = (show: Parameters<typeof saveSceneClassification>[0]) => {
    removed = saveSceneClassification(show, kind, named);
  };
  updateShow(app, change, `Edit scene ${kind}`);
  const editor = sceneEditor(app);
  const field = kind === 'layers' ? 'layerId' : 'classId';
  if (removed.has(editor.getState()[field])) editor.setState({ [field]: '' });
  app.status.say(`Updated scene ${kind}`);
}
