/*
 * Gives a scene its usual classes and carries an edited list of layers or classes into the whole
 * show. Both first make sure that the show has a scene, then change it in place. On saving, the
 * ids that are gone drive the rest: objects, fixtures and nodes lose their link, drawings drop
 * them from their hidden lists, and the layouts are synced last.
 */
import { identityMatrix } from '../core/matrix';
import { snapshot } from '../core/snapshot';
import type { MvrScene, SceneObjectKind } from '../records/scene';
import type { Show } from '../records/show';
import { syncLayoutShowObjects } from './trusses';

// Layers and classes sort the scene, here and in every program that reads its file.

export type Classification = 'layers' | 'classes';

export interface ClassificationItem {
  id: string;
  name: string;
}

const defaultSceneClasses: readonly ClassificationItem[] = [
  { id: 'kestrane-class-stage', name: 'Stage' },
  { id: 'kestrane-class-truss', name: 'Truss' },
  { id: 'kestrane-class-backline', name: 'Backline' },
  { id: 'kestrane-class-venue', name: 'Venue' },
];

const classOfKind: Partial<Record<SceneObjectKind, string>> = {
  stage: 'kestrane-class-stage',
  platform: 'kestrane-class-stage',
  floor: 'kestrane-class-venue',
  venue: 'kestrane-class-venue',
  truss: 'kestrane-class-truss',
  pipe: 'kestrane-class-truss',
  'ground-support': 'kestrane-class-truss',
};

/**
 * The category wins over the kind: a truss of category 'Backline' gets the backline class. A kind
 * without an entry gets undefined.
 */
export const defaultClassForKind = (kind: SceneObjectKind, category?: string): string | undefined =>
  category === 'Backline' ? 'kestrane-class-backline' : classOfKind[kind];

/** The show's scene, made when it has none. Changes the show. */
function ensureMvrScene(show: Pick<Show, 'mvrScene'>): MvrScene {
  show.mvrScene ??= {
    ...{ version: '1.6', provider: 'Kestrane' },
    ...{ layers: [], classes: [], positions: [], nodes: [], assets: [] },
  };
  return show.mvrScene;
}

export function addDefaultClasses(show: Pick<Show, 'mvrScene'>): void {
  const { classes } = ensureMvrScene(show);
  const known = new Set(snapshot(classes).map(({ id }) => id));
  // Ids decide, not names: a default class that was renamed is not added again. Copies go in, so
  // that editing a show cannot change the defaults.
  classes.push(...defaultSceneClasses.filter(({ id }) => !known.has(id)).map((entry) => ({ ...entry })));
}

/**
 * The layers or classes as somebody has edited them. What was on one that is gone has none then, and no drawing hides it
 * any more. Changes the show; answers with the ids that are gone.
 */
export function saveSceneClassification(
  show: Show,
  kind: Classification,
  items: readonly ClassificationItem[],
): Set<string> {
  const scene = ensureMvrScene(show);
  const kept = new Set(items.map(({ id }) => id));
  const removed = new Set(snapshot(scene[kind]).flatMap(({ id }) => (kept.has(id) ? [] : [id])));
  if (kind === 'layers') {
    const known = new Map(snapshot(scene.layers).map((layer) => [layer.id, layer]));
    // Later spreads win: a new layer starts visible with the identity matrix, a known one keeps
    // its own matrix, and the item's id and name replace the old ones.
    scene.layers = items.map((item) => ({ matrix: identityMatrix(), visible: true, ...known.get(item.id), ...item }));
  } else {
    const known = new Map(snapshot(scene.classes).map((entry) => [entry.id, entry]));
    scene.classes = items.map((item) => ({ ...known.get(item.id), ...item }));
  }
  if (removed.size === 0) return removed;

  const field = kind === 'layers' ? 'layerId' : 'classId';
  const lists: { [Field in typeof field]?: string }[][] = [show.sceneObjects, show.fixtures, scene.nodes];
  for (const list of lists) {
    for (const [index, item] of snapshot(list).entries()) {
      // The snapshot serves for finding; the entry to change is taken from the list itself, so
      // that the write reaches the show.
      const sorted = removed.has(item[field] ?? '') ? list[index] : undefined;
      if (sorted) sorted[field] = undefined;
    }
  }
  const hidden = kind === 'layers' ? 'hiddenLayerIds' : 'hiddenClassIds';
  const { settings, sheets } = show.rigDrawings;
  for (const visibility of [settings.sceneVisibility, ...sheets.map((sheet) => sheet.sceneVisibilityOverride)]) {
    // Sheets without an override are passed over, and a list with none of the removed ids keeps
    // its array.
    if (!visibility?.[hidden].some((id) => removed.has(id))) continue;
    visibility[hidden] = visibility[hidden].filter((id) => !removed.has(id));
  }
  syncLayoutShowObjects(show);
  return removed;
}
