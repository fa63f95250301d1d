/*
 * Turns the show and the chosen layout into the record that the 3D view draws from, and turns
 * drags in that view back into placements. StageStates first compares its inputs with those of the
 * last call, then builds each placed fixture or takes its old record, and raises the revision only
 * when some field differs. Unchanged parts therefore keep their identity from one state to the
 * next, which is what the comparisons rest on. stageTransform and fixtureMoves are opposites: a
 * change of the turning in one needs the same change in the other.
 */
import { arraysEqual, isSameData, memoised } from '../../../domain/core/identity';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { Personality } from '../../../domain/records/fixture-types';
import type { Fixture } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import type { VisualiserLayout, VisualiserLayoutPosition } from '../../../domain/records/visualiser';
import { fixturePersonality } from '../../../domain/show/show-index';
import { audienceAngle } from '../../../domain/stage/audience';
import { sharedPositionAxes } from '../../../domain/stage/fixture-transform';
import { isOnFloor, layoutFixtures, layoutPlacements, trimHeightOf } from '../../../domain/stage/layouts';
import { middleOfStage } from '../../../domain/stage/middle-of-stage';
import {
  fixturePosition3D,
  fixtureRotation3D,
  fixtureRotationRadians,
  rotationFromRadians,
} from '../../../domain/stage/placement';
import { floorUnder } from '../../../domain/stage/stands';
import { resolveFixtureBeams } from '../../../domain/visualiser/beam-sources';
import { classifyFixtureKind, resolveFixtureDimensions } from '../../../domain/visualiser/fixture-kinds';
import { buildGdtfFixtureModel, type GdtfFixtureModel } from '../../../domain/visualiser/gdtf-models';
import type { FixtureMove } from '../../commands/visualiser/move';
import type { StageFixture, StageMoves, StageState, StageTransform } from './stage-3d/state';

type Entry = { source: readonly unknown[]; fixture: StageFixture };

/**
 * Tells the 3D view what stands where. Fixtures of which nothing has changed stay the very same records, so that the view
 * builds only the others anew.
 */
export class StageStates {
  /**
   * By fixture id: the finished record, and beside it the values it was made from.
   */
  private known = new Map<string, Entry>();
  private last: StageState | undefined;
  private seen: readonly unknown[] = [];

  /**
   * Gives back the very same state while nothing that counts has changed. A change of fixturesStay
   * alone is enough for a new revision, even if no fixture has moved.
   */
  next(
    show: Show,
    layout: VisualiserLayout,
    selectedShowObjectIds: readonly string[],
    fixturesStay = false,
  ): StageState {
    const { fixtures, fixtureSelectionOrder, groups, patchLocations, personalities, sceneObjects, mvrScene } = show;
    // Whatever create and its helpers read from the show has to stand in this list. A part left
    // out could change without the view hearing of it, because the old state would be returned.
    const stage = [fixtures, fixtureSelectionOrder, groups, patchLocations, personalities, sceneObjects, mvrScene];
    const seen = [...stage, layout, selectedShowObjectIds, fixturesStay];
    // A show changes all the time while it runs.
    if (this.last && arraysEqual(seen, this.seen)) return this.last;
    this.seen = seen;
    return this.create(show, layout, selectedShowObjectIds, fixturesStay);
  }

  /**
   * The second comparison: inputs may differ and still lead to the same picture. If a group
   * changes but every field below comes out identical, the last state is returned with its
   * revision; otherwise a state of revision 1 is followed by one of revision 2.
   */
  private create(
    show: Show,
    layout: VisualiserLayout,
    selectedShowObjectIds: readonly string[],
    fixturesStay: boolean,
  ): StageState {
    const placements = layoutPlacements(show, layout);
    const known = new Map<string, Entry>();
    // A fixture of the layout that has no placement is left out, and so has no part in the middle
    // of the stage either.
    const fixtures = layoutFixtures(show, layout).flatMap((fixture) => {
      const placement = placements[fixture.id];
      if (!placement) return [];
      const standing = isOnFloor(show, fixture);
      const personality = fixturePersonality(show, fixture);
      const trimHeight = trimHeightOf(show, fixture);
      // Only a standing fixture has a floor; for a hanging one it stays undefined.
      const floor = standing ? floorUnder(show.sceneObjects, fixturePosition3D(placement, trimHeight)) : undefined;
      // All that the record is made from, in a fixed order, since it is compared place by place. A
      // value newly used in the record belongs in here too, or the old record would outlive its
      // change.
      const source = [fixture, placement, personality, standing, trimHeight, floor];
      let entry = this.known.get(fixture.id);
      if (!entry || !arraysEqual(source, entry.source)) {
        const transform = stageTransform(placement, trimHeight, standing);
        entry = { source, fixture: { ...describe(fixture, personality), transform, standing, floor } };
      }
      known.set(fixture.id, entry);
      return [entry.fixture];
    });
    // The new map takes the place of the old one, so entries of fixtures that have left the layout
    // do not pile up.
    this.known = known;
    const selectedFixtures = selectedFixturesInOrder(show);
    const selected = selectedFixtures.map(({ id }) => id);
    // Things of the set are measured along the stage.
    const axes = selectedShowObjectIds.length > 0 ? undefined : sharedPositionAxes(show, selectedFixtures);
    const places = fixtures.map(({ transform }) => transform.position);
    const audience = audienceAngle(show.sceneObjects);
    const middle = middleOfStage(show, places, audience);
    // The fields are compared with === further down. Lists made afresh on each call therefore go
    // through keep, and middle through isSameData: without that each call would look like a
    // change.
    const state: Omit<StageState, 'revision'> = {
      fixtures: keep(this.last?.fixtures, fixtures),
      selectedFixtureIds: keep(this.last?.selectedFixtureIds, selected),
      selectedShowObjectId: selectedShowObjectIds.at(-1),
      selectedShowObjectIds,
      fixturesStay,
      showObjects: show.sceneObjects,
      axes: axes && keep(this.last?.axes, axes),
      assets: show.mvrScene?.assets,
      audience,
      middle: isSameData(middle, this.last?.middle) ? this.last?.middle : middle,
    };
    const { last } = this;
    const isSame = last && (Object.keys(state) as (keyof typeof state)[]).every((key) => state[key] === last[key]);
    if (!isSame) this.last = { ...state, revision: (last?.revision ?? 0) + 1 };
    return this.last as StageState;
  }
}

/** The old list, when the new one holds the same. */
function keep<T>(old: readonly T[] | undefined, next: readonly T[]): readonly T[] {
  return old && arraysEqual(old, next) ? old : next;
}

/**
 * Only what does not depend on the place; create adds transform, standing and floor.
 */
function describe(fixture: Fixture, personality: Personality): Omit<StageFixture, 'transform' | 'standing' | 'floor'> {
  const { id, name, fixtureNumber, selected } = fixture;
  const { model, emitters, kind, physical } = typeOf(personality);
  return {
    id,
    name,
    number: fixtureNumber,
    kind,
    selected,
    physical,
    model,
    emitters,
    patched: { fixture, personality },
  };
}

type StageType = Pick<StageFixture, 'kind' | 'physical' | 'emitters'> & { model: GdtfFixtureModel | undefined };

/** The same for all fixtures of a type. */
const typeOf = memoised((personality: Personality): StageType => {
  // Built first, because the beams are worked out from the model as well as from the personality.
  const model = buildGdtfFixtureModel(personality);
  const emitters = resolveFixtureBeams(personality, model).map((beam) => ({
    id: beam.id,
    geometry: beam.geometry,
    sourceRadius: beam.physical.beamRadius,
    beam,
  }));
  return { kind: classifyFixtureKind(personality), physical: resolveFixtureDimensions(personality), model, emitters };
});

/**
 * Metres, and radians as things turn in space. What stands on the floor is kept as a hanging fixture on its head; the view
 * wants it as it stands, and there it turns the other way round.
 */
export function stageTransform(
  placement: VisualiserLayoutPosition,
  trimHeight: number,
  standing: boolean,
): StageTransform {
  const position = fixturePosition3D(placement, trimHeight);
  if (!standing) return { position, rotation: fixtureRotationRadians(placement) };
  const { x, y, z } = fixtureRotation3D(placement);
  // A kept rotation of x 180, y 30, z 10 becomes x 0, y -30, z -10: upright in the view.
  // fixtureMoves adds the 180 again and turns both signs back, which gives 180, 30, 10.
  return { position, rotation: fixtureRotationRadians({ ...placement, rotation3D: { x: x - 180, y: -y, z: -z } }) };
}

/** Where a drag in the view has put fixtures, as placements keep it. */
export function fixtureMoves(moves: StageMoves['fixtures'], isStanding: (id: string) => boolean): FixtureMove[] {
  return moves.map(({ id, position, rotation }) => {
    const { x, y, z } = rotationFromRadians(rotation);
    return { id, position, rotation: isStanding(id) ? { x: x + 180, y: -y, z: -z } : { x, y, z } };
  });
}
