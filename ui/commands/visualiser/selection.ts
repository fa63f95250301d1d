import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import { nameChosen } from '../../../domain/remote/choice';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import type { ProgrammerState } from '../../app/stores/programmer';
import { pressFixture } from '../programmer/press';
import { selectFixtures } from '../programmer/selection';
import { chooserName } from '../remote/chooser';

// Fixtures and scene objects are chosen side by side. Whoever picks a truss may only want to read its height, while others
// have the selected lamps in their hands: these stay selected, and what is moved, aligned or edited is the truss alone.

/** Whether the selected fixtures stay where they are when the selected scene objects are moved. */
export const leavesFixtures = ({ selectedSceneObjectIds, sceneObjectsAlone }: ProgrammerState): boolean =>
  selectedSceneObjectIds.length > 0 && sceneObjectsAlone;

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
  else if (ids.length > 0) app.programmer.setState({ sceneObjectsAlone: false });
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
  /** Absent where the set is left alone. */
  showObjectIds?: readonly string[];
  /** Adds to what is selected. */
  additive: boolean;
  /** A frame selects what it holds, be it one lamp. */
  framed?: boolean;
}

export function selectOnStage(app: App, pick: StagePick): void {
  const { fixtureIds, showObjectIds = [], additive, framed = false } = pick;
  const [fixtureId, ...others] = fixtureIds;
  if (!framed && fixtureId !== undefined && others.length + showObjectIds.length === 0) {
    pressOnStage(app, fixtureId);
    if (pick.showObjectIds) app.programmer.setState({ sceneObjectsAlone: false });
    return;
  }
  const [objectId, ...otherObjects] = showObjectIds;
  if (objectId !== undefined && otherObjects.length + fixtureIds.length === 0) {
    selectSceneObject(app, objectId, additive);
    return;
  }
  const state = app.programmer.getState();
  if (fixtureIds.length + showObjectIds.length === 0) {
    if (additive) return;
    if (pick.showObjectIds && leavesFixtures(state)) {
      selectSceneObject(app, null);
      return;
    }
  }
  if (fixtureIds.length === 0 && !additive && leavesLampsInUse(app)) {
    selectSceneObjects(app, showObjectIds);
    return;
  }
  selectSceneObjects(app, additive ? [...state.selectedSceneObjectIds, ...showObjectIds] : showObjectIds, true);
  selectFixturesInVisualiser(app, fixtureIds, { add: additive, keepSceneObjects: true });
}

/**
 * Whoever presses beside all lamps means none of them, and takes none out of the hands of others. True when somebody works
 * with those that are selected; then the status line says who.
 */
export function leavesLampsInUse(app: App): boolean {
  const selected = selectedFixturesInOrder(app.show.getState().show);
  const chooser = chooserName(app);
  const isHighlighted = app.programmer.getState().highlightedFixtureId !== null;
  if (selected.length === 0 || !(chooser || isHighlighted)) return false;
  const use = chooser ? `chosen by ${chooser}` : 'with Highlight on';
  app.status.say(`Still selected: ${nameChosen(selected)}, ${use}. Press Clear to let go`);
  return true;
}

/** Selects that one alone, or none. With `toggle` it joins the selection or leaves it. */
export function selectSceneObject(app: App, id: string | null, toggle = false): void {
  const { selectedSceneObjectIds: selected } = app.programmer.getState();
  if (!toggle) choose(app, id === null ? [] : [id]);
  else if (id !== null) {
    choose(app, selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id], true);
  }
}

/** With `additive` besides what is selected: fixtures join them, unless others were picked alone before. */
export function selectSceneObjects(app: App, ids: readonly string[], additive = false): void {
  const objects = byId(app.show.getState().show.sceneObjects);
  choose(
    app,
    [...new Set(ids)].filter((id) => objects.has(id)),
    additive,
  );
}

function choose(app: App, selectedSceneObjectIds: string[], additive = false): void {
  const state = app.programmer.getState();
  if (selectedSceneObjectIds.length + state.selectedSceneObjectIds.length === 0) return;
  app.programmer.setState({ selectedSceneObjectIds, sceneObjectsAlone: !additive || leavesFixtures(state) });
}
