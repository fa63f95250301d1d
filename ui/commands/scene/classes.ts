import { type Classification, type ClassificationItem, saveSceneClassification } from '../../../domain/stage/classes';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { sceneEditor } from './editor';

const idsOf = (items: readonly ClassificationItem[]) => new Set(items.map(({ id }) => id));

/**
 * Takes over the layers or classes as they stand in the editor. It knows only those that it took when it was opened: what
 * an import or another window has brought or taken away since stays so.
 */
export function saveClassification(
  app: App,
  kind: Classification,
  taken: readonly ClassificationItem[],
  edited: readonly ClassificationItem[],
): void {
  const fallback = kind === 'layers' ? 'Layer' : 'Class';
  const current = app.show.getState().show.mvrScene?.[kind] ?? [];
  const [known, there] = [idsOf(taken), idsOf(current)];
  const named = [
    ...edited.filter(({ id }) => !known.has(id) || there.has(id)),
    ...current.filter(({ id }) => !known.has(id)),
  ].map(({ id, name }) => ({ id, name: name.trim() || fallback }));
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
