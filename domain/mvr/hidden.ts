import type { SceneVisibility } from '../records/rig-drawings';
import type { MvrScene } from '../records/scene';
import type { Show } from '../records/show';
import { deterministicMvrUuid } from './uuid';

type Named = readonly { id: string }[];

/** Hidden layers and classes, named as the plan names them. */
export function hiddenInWordsOf(
  { layers, classes }: Pick<MvrScene, 'layers' | 'classes'>,
  { hiddenLayerIds, hiddenClassIds }: SceneVisibility,
): SceneVisibility {
  const renamed = (ids: readonly string[], items: Named) => {
    const names = new Map(items.map(({ id }) => [deterministicMvrUuid(id), id]));
    return [...new Set(ids.map((id) => names.get(deterministicMvrUuid(id)) ?? id))];
  };
  return { hiddenLayerIds: renamed(hiddenLayerIds, layers), hiddenClassIds: renamed(hiddenClassIds, classes) };
}

/** Older shows have sheets that a later plan has left with names of the former one. Changes the show. */
export function repairHidden({ rigDrawings, mvrScene }: Pick<Show, 'rigDrawings' | 'mvrScene'>): void {
  if (!mvrScene) return;
  for (const sheet of rigDrawings.sheets) {
    const hidden = sheet.sceneVisibilityOverride;
    if (hidden) sheet.sceneVisibilityOverride = hiddenInWordsOf(mvrScene, hidden);
  }
  const { settings } = rigDrawings;
  settings.sceneVisibility = hiddenInWordsOf(mvrScene, settings.sceneVisibility);
}
