import { isSameData, remember } from '../core/identity';
import { createId } from '../core/ids';
import { copyRecord, ownValue } from '../core/maps';
import { newName } from '../core/text';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import type { VisualiserLayout, VisualiserLayoutPosition } from '../records/visualiser';
import { byId } from '../show/show-index';
import { withGaps } from './gaps';
import { mirrorActiveLayout } from './location-objects';
import { defaultFixturePosition2D } from './placement';
import { autoPositionFixturesOnLocations } from './positioning';
import { defaultTrimHeight, isFloorLayoutType } from './trusses';

/** What an operator chooses for a layout. With nothing chosen it shows the whole rig. */
export type LayoutChoice = Required<Pick<VisualiserLayout, 'locationIds' | 'groupIds' | 'individualFixtureIds'>>;

export function layoutChoice(layout: VisualiserLayout): LayoutChoice {
  const { locationIds = [], groupIds = [], individualFixtureIds = [] } = layout;
  const hasChoice = locationIds.length + groupIds.length + individualFixtureIds.length > 0;
  // Older layouts only list their fixtures.
  return { locationIds, groupIds, individualFixtureIds: hasChoice ? individualFixtureIds : (layout.fixtureIds ?? []) };
}

/** Fixtures that are patched or grouped later are there as well, where their location or group was chosen. */
export function layoutFixtures(
  { fixtures, groups }: Pick<Show, 'fixtures' | 'groups'>,
  layout: VisualiserLayout,
): readonly Fixture[] {
  const { locationIds, groupIds, individualFixtureIds } = layoutChoice(layout);
  if (locationIds.length + groupIds.length + individualFixtureIds.length === 0) return fixtures;
  const locations = new Set<string | undefined>(locationIds);
  const ids = new Set(individualFixtureIds);
  for (const { id, fixtureIds } of groups) if (groupIds.includes(id)) for (const member of fixtureIds) ids.add(member);
  return fixtures.filter(({ id, locationId }) => ids.has(id) || locations.has(locationId));
}

type Stage = Pick<Show, 'fixtures' | 'patchLocations' | 'personalities' | 'sceneObjects'>;
type Placements = Readonly<Record<string, VisualiserLayoutPosition>>;

type Layout = Pick<VisualiserLayout, 'id' | 'fixtures'>;

const known = new WeakMap<Layout, { stage: Stage; placements: Placements }>();

/**
 * Where every fixture stands in a layout. Those that nobody has placed yet hang spread along their location; without one
 * they stand in rows.
 */
export function layoutPlacements(show: Stage, layout: Layout): Placements {
  const { fixtures, patchLocations, personalities, sceneObjects } = show;
  const last = known.get(layout);
  const isKnown =
    last?.stage.fixtures === fixtures &&
    last.stage.patchLocations === patchLocations &&
    last.stage.personalities === personalities &&
    last.stage.sceneObjects === sceneObjects;
  if (isKnown) return last.placements;
  const stage = { fixtures, patchLocations, personalities, sceneObjects };
  return remember(known, layout, { stage, placements: placeAll(stage, layout, last?.placements) }).placements;
}

/** What stands where it stood keeps its record from `before`. */
function placeAll(stage: Stage, layout: Layout, before: Placements = layout.fixtures): Placements {
  const { fixtures } = stage;
  const unplaced = fixtures.filter(({ id }) => !ownValue(layout.fixtures, id));
  const standing = fixtures.filter((fixture) => {
    const placement = ownValue(layout.fixtures, fixture.id);
    return isOnFloor(stage, fixture) && placement?.rotation3D === undefined && placement?.rotationX === undefined;
  });
  if (unplaced.length + standing.length === 0) return layout.fixtures;
  const locationIds = new Set(unplaced.flatMap(({ locationId }) => locationId ?? []));
  const hung: Layout = { ...layout, fixtures: copyRecord(layout.fixtures) };
  const trial = {
    ...stage,
    fixtures: withGaps(stage),
    visualiserLayouts: [hung],
    activeVisualiserLayoutId: hung.id,
  } as Show;
  if (locationIds.size > 0) autoPositionFixturesOnLocations(trial, [...locationIds]);
  const places = new Map(fixtures.map(({ id }, place) => [id, place]));
  const placements = copyRecord(layout.fixtures);
  for (const { id } of unplaced) {
    placements[id] = ownValue(hung.fixtures, id) ?? defaultFixturePosition2D(places.get(id) ?? 0);
  }
  for (const { id } of standing) placements[id] = { ...(placements[id] as VisualiserLayoutPosition), rotationX: 180 };
  for (const { id } of [...unplaced, ...standing]) {
    const old = ownValue(before, id);
    if (old && isSameData(old, placements[id])) placements[id] = old;
  }
  return placements;
}

/** What stands there points up as long as nobody has turned it. */
export function isOnFloor(show: Pick<Show, 'patchLocations'>, { locationId = '' }: Fixture): boolean {
  return isFloorLayoutType(byId(show.patchLocations).get(locationId)?.layoutType);
}

/** How high a fixture hangs as long as its placement doesn't say. */
export function trimHeightOf(show: Pick<Show, 'patchLocations'>, { locationId = '' }: Fixture): number {
  return defaultTrimHeight(byId(show.patchLocations).get(locationId)?.layoutType);
}

/** The stage as it stands in one layout, to be arranged anew in another. */
export function copyLayout(layout: VisualiserLayout, others: readonly VisualiserLayout[]): VisualiserLayout {
  return {
    ...layout,
    id: createId('visualiser-layout'),
    name: newName('Layout', others),
    fixtures: { ...layout.fixtures },
  };
}

/** Changes the show. The last layout stays. */
export function removeLayout(show: Show, layoutId: string): void {
  if (show.visualiserLayouts.length < 2) return;
  show.visualiserLayouts = show.visualiserLayouts.filter(({ id }) => id !== layoutId);
  if (show.activeVisualiserLayoutId === layoutId) show.activeVisualiserLayoutId = show.visualiserLayouts[0]?.id ?? '';
  mirrorActiveLayout(show);
}
