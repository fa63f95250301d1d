/*
 * Moves fixtures and scene objects on the stage, for drags and for steps by keys, and keeps the
 * chords on which fixtures hang in agreement with their places. A shift is first turned into
 * absolute positions, then goes the same way as a drag. The costly work is done on the plain show
 * beforehand and yields functions that merely write the results into a draft. Placing and
 * rehanging call each other: a new place can mean another chord, and a chosen chord means a new
 * place.
 */
import { isMatrix } from '../../../domain/core/matrix';
import { roundToThousandth } from '../../../domain/core/numbers';
import { counted } from '../../../domain/core/text';
import { faceAudience } from '../../../domain/mvr/positions';
import type { TrussChord } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import { chordsWherePlaced, placesOnChord } from '../../../domain/rig-drawings/hung-lamps';
import { byId } from '../../../domain/show/show-index';
import { layoutPlacements, trimHeightOf } from '../../../domain/stage/layouts';
import { mirrorActiveLayout } from '../../../domain/stage/location-objects';
import { type Followers, followingObjects } from '../../../domain/stage/move-objects';
import { fixturePosition3D, movePlacement, type PlacementMove, rotationOnPlan } from '../../../domain/stage/placement';
import { shownLayout } from '../../../domain/stage/shown-layout';
import type { App } from '../../app/app';
import { recordUndoHistory } from '../../app/history';
import { updateShow } from '../../app/show-changes';
import { followersText } from '../scene/edit';

/** What one drag has moved. */
interface StageMove {
  fixtures?: readonly FixtureMove[];
  objects?: readonly { id: string; matrix: readonly number[] }[];
}

export interface FixtureMove extends PlacementMove {
  id: string;
}

/** The same way for several fixtures: metres across the plan, and degrees clockwise. */
export interface FixtureShift {
  /**
   * The plan's y is the stage's z: a way of x 0.5 and y 2 adds 0.5 to x and 2 to z.
   */
  ids: ReadonlySet<string>;
  way: { x: number; y: number };
  turn: number;
}

export function shiftFixtures(app: App, { ids, way, turn }: FixtureShift, layoutId?: string, { goesOn = false } = {}) {
  const { show } = app.show.getState();
  const layout = shownLayout(show, layoutId);
  if (!layout) return;
  const placements = layoutPlacements(show, layout);
  const fixtures = [...ids].flatMap((id) => {
    const placement = placements[id];
    if (!placement) return [];
    const { x, z } = fixturePosition3D(placement);
    // Rounding keeps repeated small steps from piling up stray digits: 0.1 + 0.2 becomes 0.3.
    const position = { x: roundToThousandth(x + way.x), z: roundToThousandth(z + way.y) };
    return [{ id, position, rotation: { y: rotationOnPlan(placement, turn) } }];
  });
  moveOnStage(app, { fixtures }, layoutId, { goesOn });
}

/**
 * One drag is one undo step, also right after another one; quick steps by keys, which go on, are one together. A truss
 * takes along what hangs on it.
 */
export function moveOnStage(
  app: App,
  { fixtures = [], objects = [] }: StageMove,
  layoutId?: string,
  { goesOn = false } = {},
): void {
  const { show } = app.show.getState();
  const known = byId(show.sceneObjects);
  // An object moves only with a valid matrix and if it is known and expressly unlocked; an unknown
  // one fails the same test.
  const moved = objects.filter(({ id, matrix }) => isMatrix(matrix) && known.get(id)?.locked === false);
  const place = placing(show, fixtures, layoutId);
  // Leaves before the history is written, so a locked window or an empty move adds no undo step.
  if ((!place && moved.length === 0) || app.window.getState().locked) return;
  const label = place ? 'Move fixtures in visualiser' : 'Update scene object transform';
  // Recorded before the show changes, and the update below is told to record nothing, or one drag
  // would make two steps.
  recordUndoHistory(app, label, { always: !goesOn });
  // Filled while the change runs and read after the update for the status line.
  let followers: string | undefined;
  const change = (draft: Show) => {
    if (moved.length > 0) {
      followers = followersText(moveObjects(draft, new Map(moved.map(({ id, matrix }) => [id, [...matrix]]))));
      faceAudience(draft, show);
    }
    // Runs after the objects have moved, so a fixture placed in the same call ends where it was
    // put and not where its truss carried it.
    place?.(draft);
  };
  updateShow(app, change, undefined, { history: false });
  const count = place ? fixtures.length : moved.length;
  const told = `Moved ${counted(count, place ? 'fixture' : 'scene object')} in visualiser`;
  app.status.say([told, ...(followers ? [followers] : [])].join('. '));
}

/**
 * Objects without a new matrix keep their own; what follows from the move is reported back.
 */
function moveObjects(show: Show, matrices: ReadonlyMap<string, number[]>): Followers {
  return followingObjects(show, new Set(matrices.keys()), ({ sceneObjects }) => {
    for (const object of sceneObjects) object.matrix = matrices.get(object.id) ?? object.matrix;
  });
}

/** The change that puts the fixtures there. Worked out from the records themselves: a rig of thousands moves at once. */
export function placing(
  show: Show,
  moves: readonly FixtureMove[],
  layoutId?: string,
): ((draft: Show) => void) | undefined {
  const layout = shownLayout(show, layoutId);
  if (!layout) return undefined;
  const fixtures = byId(show.fixtures);
  const placements = layoutPlacements(show, layout);
  const placed = moves.flatMap(({ id, ...move }) => {
    const [fixture, current] = [fixtures.get(id), placements[id]];
    // A fixture that is not in the show, or has no placement in this layout, is left out. If none
    // remain the result is undefined, which callers take as nothing to do.
    return fixture && current ? [{ id, placement: movePlacement(current, move, trimHeightOf(show, fixture)) }] : [];
  });
  if (placed.length === 0) return undefined;
  const places = Object.fromEntries(placed.map(({ id, placement }) => [id, placement]));
  const next = { ...layout, fixtures: { ...layout.fixtures, ...places } };
  // The layout is found by identity, not by id, so this relies on it being the very record from
  // the show's list.
  const visualiserLayouts = show.visualiserLayouts.map((other) => (other === layout ? next : other));
  // Chords are worked out on a show that already has the new places, and only for the layout the
  // show itself uses; moves in another layout leave them alone.
  const rehang =
    layout === shownLayout(show) ? rehanging({ ...show, visualiserLayouts }, new Set(Object.keys(places))) : undefined;
  return (draft) => {
    const changed = draft.visualiserLayouts.find(({ id }) => id === layout.id);
    if (!changed) return;
    for (const { id, placement } of placed) changed.fixtures[id] = placement;
    // The mirroring follows the new placements, and the chords are written last.
    mirrorActiveLayout(draft);
    rehang?.(draft);
  };
}

/**
 * The change after which these fixtures hang where the patch and the paper say it: on the chord that somebody has chosen,
 * to which they move, or on the one where they are.
 */
export function rehanging(show: Show, ids: ReadonlySet<string>, chord?: TrussChord): (draft: Show) => void {
  const placements = shownLayout(show)?.fixtures ?? {};
  // Fixtures without a placement in the show's layout are ignored, as there is nothing to tell
  // their chord from.
  const placed = new Set([...ids].filter((id) => Object.hasOwn(placements, id)));
  const moves = chord ? placesOnChord(show, placed, chord) : [];
  // This calls back into placing, which rehangs without a chosen chord. That inner call has no
  // moves, so the two end there.
  const place = placing(show, moves);
  // Fixtures moved to the chosen chord get it through the placing above. Only the rest are judged
  // by where they are now.
  for (const { id } of moves) placed.delete(id);
  const chords = chordsWherePlaced(show, placed);
  return (draft) => {
    place?.(draft);
    // The index finds the draft's fixture quickly, and the id check passes over one that has
    // shifted in the meantime. The chord is written only where it differs, so the other records
    // stay as they are.
    for (const [index, { id, trussChord }] of show.fixtures.entries()) {
      const [fixture, now] = [draft.fixtures[index], chords.get(id)];
      if (fixture?.id === id && now && now !== trussChord) fixture.trussChord = now;
    }
  };
}
