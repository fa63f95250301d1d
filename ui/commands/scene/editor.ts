import type { Show } from '../../../domain/records/show';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';

export type SnapTarget = 'objects' | 'truss' | 'stage';

interface SceneEditor {
  /** Where new objects go; empty for the default layer and for no class. */
  layerId: string;
  classId: string;
  snapTarget: SnapTarget;
  /** A model is on its way: until it is there nothing else is added. */
  importing: boolean;
  /** What the shelf was last searched for. */
  search: string;
  type: string;
}

/** What the scene's editor remembers, in the drawer and beside the 3D view. */
export const sceneEditor = perApp(() =>
  createStore<SceneEditor>(() => ({
    ...{ layerId: '', classId: '', snapTarget: 'objects', importing: false, search: '', type: 'all' },
  })),
);

/** In the order of the show. */
export function selectedSceneObjects(show: Pick<Show, 'sceneObjects'>, selectedIds: readonly string[]) {
  if (selectedIds.length === 0) return [];
  const selected = new Set(selectedIds);
  return show.sceneObjects.filter(({ id }) => selected.has(id));
}

/** The one that fields show and that others snap with: the last one chosen. */
export function primarySceneObject(show: Pick<Show, 'sceneObjects'>, selectedIds: readonly string[]) {
  const chosen = selectedIds.at(-1);
  if (chosen === undefined) return undefined;
  return byId(show.sceneObjects).get(chosen) ?? selectedSceneObjects(show, selectedIds).at(-1);
}

export function currentSelection(app: App) {
  const { show } = app.show.getState();
  const { selectedSceneObjectIds } = app.programmer.getState();
  return {
    objects: selectedSceneObjects(show, selectedSceneObjectIds),
    primary: primarySceneObject(show, selectedSceneObjectIds),
  };
}
