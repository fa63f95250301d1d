import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { pressFixture } from '../programmer/press';
import { selectFixtures } from '../programmer/selection';

// Fixtures and scene objects are chosen side by side: what is moved, aligned or edited is the one or the other.

interface FixtureChoice {
  /** Besides those that are selected. */
  add?: boolean;
  keepSceneObjects?: boolean;
}

export function selectFixturesInVisualiser(
  app: App,
  ids: readonly string[],
  { add = false, keepSceneObjects = add }: FixtureChoice = {},
): void {
  if (!keepSceneObjects) choose(app, []);
  selectFixtures(app, ids, add);
  app.status.say(`Selected ${ids.length} fixture(s) in visualiser`);
}

/** A press on a lamp in the picture is one on its tile: it joins the selection or leaves it, or the mode acts on it. */
export function pressOnStage(app: App, fixtureId: string): void {
  const isSelecting = app.modes.getState().globalMode === 'none';
  pressFixture(app, fixtureId);
  if (!isSelecting) return;
  const count = selectedFixturesInOrder(app.show.getState().show).length;
  app.status.say(`Selected ${count} fixture(s) in visualiser`);
}

/** What a hand has picked in the picture of the stage: nothing, one thing, or all that a frame holds. */
export interface StagePick {
  fixtureIds: readonly string[];
  showObjectIds: readonly string[];
  /** Adds to what is selected. */
  additive: boolean;
  /** A frame selects what it holds, be it one lamp. */
  framed?: boolean;
}

export function selectOnStage(app: App, { fixtureIds, showObjectIds, additive, framed = false }: StagePick): void {
  const [fixtureId, ...others] = fixtureIds;
  if (!framed && fixtureId !== undefined && others.length + showObjectIds.length === 0) {
    pressOnStage(app, fixtureId);
    return;
  }
  const [objectId, ...otherObjects] = showObjectIds;
  if (objectId !== undefined && otherObjects.length + fixtureIds.length === 0) {
    selectSceneObject(app, objectId, additive);
    return;
  }
  if (fixtureIds.length + showObjectIds.length === 0 && additive) return;
  const { selectedSceneObjectIds } = app.programmer.getState();
  selectSceneObjects(app, additive ? [...selectedSceneObjectIds, ...showObjectIds] : showObjectIds, true);
  selectFixturesInVisualiser(app, fixtureIds, { add: additive, keepSceneObjects: true });
}

/** Selects that one alone, or none. With `toggle` it joins the selection or leaves it. */
export function selectSceneObject(app: App, id: string | null, toggle = false): void {
  const { selectedSceneObjectIds: selected } = app.programmer.getState();
  if (!toggle) {
    choose(app, id === null ? [] : [id]);
    if (id !== null) selectFixtures(app, []);
  } else if (id !== null) {
    choose(app, selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id]);
  }
}

export function selectSceneObjects(app: App, ids: readonly string[], keepFixtures = false): void {
  const objects = byId(app.show.getState().show.sceneObjects);
  const found = [...new Set(ids)].filter((id) => objects.has(id));
  choose(app, found);
  if (found.length > 0 && !keepFixtures) selectFixtures(app, []);
}

function choose(app: App, selectedSceneObjectIds: string[]): void {
  const { selectedSceneObjectIds: before } = app.programmer.getState();
  if (selectedSceneObjectIds.length + before.length > 0) app.programmer.setState({ selectedSceneObjectIds });
}
