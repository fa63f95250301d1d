/*
 * Lines up or spaces out the selected scene objects and fixtures along one axis. Both commands
 * collect the items with their present values, work out a target for each id and leave the moving
 * to one shared function. That function works on a copy of the show, objects first and fixtures
 * after them, and hands the result over in a single update.
 */
import { faceAudience } from '../../../domain/mvr/positions';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { Show } from '../../../domain/records/show';
import { type AlignMode, type AxisItem, alignTarget, distributeTargets } from '../../../domain/stage/align';
import { type Axis, sceneObjectPosition, setSceneObjectAxis } from '../../../domain/stage/edit-objects';
import { fixtureTransform } from '../../../domain/stage/fixture-transform';
import { followingObjects } from '../../../domain/stage/move-objects';
import { shownLayout } from '../../../domain/stage/shown-layout';
import type { App } from '../../app/app';
import { produce } from '../../app/produce';
import { updateShow } from '../../app/show-changes';
import { placing } from '../visualiser/move';
import { leavesFixtures } from '../visualiser/selection';
import { changeObjects } from './edit';
import { currentSelection } from './editor';

/** The selected objects that can move, and then the fixtures that go with them, where they are on the axis. */
function selectedItems(app: App, axis: Axis, layoutId?: string): AxisItem[] {
  const { show } = app.show.getState();
  const layout = leavesFixtures(app.programmer.getState()) ? undefined : shownLayout(show, layoutId);
  // Locked objects are left out altogether: they neither move nor count when the target is worked
  // out.
  const objects = currentSelection(app).objects.filter(({ locked }) => !locked);
  // A fixture without a transform in this layout has no place to measure from and is skipped.
  const fixtures = layout
    ? selectedFixturesInOrder(show).flatMap((fixture) => fixtureTransform(show, layout, fixture) ?? [])
    : [];
  return [
    ...objects.map((object) => ({ id: object.id, value: sceneObjectPosition(object)[axis] })),
    ...fixtures.map(({ id, worldPosition }) => ({ id, value: worldPosition[axis] })),
  ];
}

export function alignSceneItems(app: App, axis: Axis, mode: AlignMode, layoutId?: string): void {
  const items = selectedItems(app, axis, layoutId);
  if (items.length < 2) return;
  const target = alignTarget(items, mode);
  const targets = new Map(items.map(({ id }) => [id, target]));
  moveItems(app, axis, targets, `Align selected scene items ${mode} ${axis}`, layoutId);
}

export function distributeSceneItems(app: App, axis: Axis, layoutId?: string): void {
  const items = selectedItems(app, axis, layoutId);
  // Two items have nothing between them that could be spaced.
  if (items.length < 3) return;
  moveItems(app, axis, distributeTargets(items), `Distribute selected scene items ${axis}`, layoutId);
}

/** Fixtures that hang on a selected object go with it first, and then to their own places. */
function moveItems(app: App, axis: Axis, targets: ReadonlyMap<string, number>, label: string, layoutId?: string): void {
  // Holds the ids of objects and fixtures alike. changeObjects looks only among the scene objects,
  // so the ids of fixtures do nothing there.
  const chosen = new Set(targets.keys());
  const { show: former } = app.show.getState();
  const moved = produce(former, (draft) => {
    followingObjects(draft, chosen, (show) =>
      changeObjects(show, chosen, (object) => setSceneObjectAxis(object, axis, targets.get(object.id) ?? 0)),
    );
    faceAudience(draft, former);
  });
  const fixtures = moved.fixtures.flatMap(({ id }) => {
    const target = targets.get(id);
    // Compared with undefined because 0 is a valid target, as when items are aligned on the middle
    // of the stage. Only the one axis is given.
    return target === undefined ? [] : [{ id, position: { [axis]: target } }];
  });
  // Worked out from the moved show, in which the fixtures have already gone along with their
  // objects. Starting from the former show would lose that.
  const place = placing(moved, fixtures, layoutId);
  const changed: Show = place ? produce(moved, place) : moved;
  updateShow(app, (show) => Object.assign(show, changed), label);
}
