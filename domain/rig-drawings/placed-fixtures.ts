import { ownValue } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import type { Fixture } from '../records/patch';
import type { RigShow } from '../records/rig-drawings';
import { layoutPlacements, trimHeightOf } from '../stage/layouts';
import { shownLayout } from '../stage/shown-layout';
import { fixtureDrawingPlacement, isBoom, type PlacedFixture } from './hanging-positions';
import { extentOf } from './svg';

/** What tells where fixtures stand. */
export type PlacedShow = Pick<
  RigShow,
  | 'fixtures'
  | 'patchLocations'
  | 'personalities'
  | 'sceneObjects'
  | 'visualiserLayout'
  | 'visualiserLayouts'
  | 'activeVisualiserLayoutId'
>;

/** Where fixtures are drawn: each where the stage shows it, placed by somebody or not. */
export function placeFixtures(
  show: PlacedShow,
  fixtures: readonly Fixture[],
  placeInRows: (fixture: Fixture, index: number) => number = (_, index) => index,
): PlacedFixture[] {
  const layout = shownLayout(show);
  const placements = layout ? layoutPlacements(show, layout) : show.visualiserLayout;
  const placed = fixtures.map((fixture, index) => {
    const entry = ownValue(placements, fixture.id);
    const world = fixtureDrawingPlacement(entry, placeInRows(fixture, index), trimHeightOf(show, fixture));
    return { fixture, entry, world };
  });
  for (const { id, lengthMeters } of show.patchLocations.filter(isBoom)) {
    raiseBoom(
      placed.filter(({ fixture }) => fixture.locationId === id),
      lengthMeters,
    );
  }
  return placed;
}

/** Whether somebody has said how high it hangs. */
export const hasOwnHeight = ({ entry }: Pick<PlacedFixture, 'entry'>) =>
  isFiniteNumber(entry?.position3D?.y ?? entry?.elevation);

/** Where as many hang higher as lower it is the upper one: what needs a drop pipe hangs lower than its truss. */
export function heightOfMost(placed: readonly PlacedFixture[], usual: number): number {
  const heights = placed.map(({ world }) => world.elevation).sort((a, b) => a - b);
  return heights[heights.length >> 1] ?? usual;
}

/** In the order in which the audience sees them: what hangs in front covers what hangs behind it. */
export const fromBehind = <Placed extends PlacedFixture>(placed: readonly Placed[]): Placed[] =>
  placed.toSorted((a, b) => a.world.z - b.world.z);

/**
 * The stage shows a boom lying down with its lamps along it until somebody says how high they hang. On paper it stands:
 * they are as high as they lie on the stage, and all at its foot. Changes the placements.
 */
function raiseBoom(lamps: readonly PlacedFixture[], length: number): void {
  const widthOf = (key: 'x' | 'z' | 'elevation') => {
    const [low, high] = extentOf(lamps.map(({ world }) => world[key]));
    return { low, width: high - low };
  };
  const along = widthOf('z');
  if (lamps.length < 2 || along.width < 0.1 || widthOf('x').width > 0.1 || widthOf('elevation').width > 0.01) return;
  for (const { world } of lamps) {
    world.elevation = length * (0.1 + (0.8 * (world.z - along.low)) / along.width);
    world.z = along.low + along.width / 2;
  }
}
