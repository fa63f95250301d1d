// Where fixtures stand in the visualiser, as it comes from files.

import { createRecord, isRecord, ownValue } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import { asList, asObject, type Fields, finiteOr, textOr } from '../core/read';
import type { SceneObject, Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import type { VisualiserLayout, VisualiserLayoutPosition } from '../records/visualiser';
import { normaliseSceneObjects } from '../stage/objects';
import { clampDegrees, defaultFixturePosition2D, withFixturePlacement3D } from '../stage/placement';
import { defaultTrimHeight } from '../stage/trusses';

/**
 * A whole show may be passed, even one whose layouts are still raw, since just these three lists
 * are read.
 */
type LayoutReferences = Pick<Show, 'fixtures' | 'patchLocations' | 'groups'>;

/** Older shows have one map of placements in place of layouts. */
export function normaliseVisualiserLayouts(
  stored: unknown,
  olderPlacements: unknown,
  references: LayoutReferences,
): VisualiserLayout[] {
  const layouts = asList(stored).filter(isRecord);
  // A missing, empty or fully damaged list leads to one layout built around the older map. So the
  // result has at least one layout, even if that map is missing too.
  const known = layouts.length > 0 ? layouts : [{ fixtures: olderPlacements }];
  const fixtureIds = new Set(references.fixtures.map((fixture) => fixture.id));
  const locationIds = new Set(references.patchLocations.map((location) => location.id));
  const groupIds = new Set(references.groups.map((group) => group.id));
  // Unknown fields of a layout survive through the spread, and the checked ones below overwrite
  // their raw values. The objects are emptied because readSceneObjects takes them from the raw
  // input instead.
  return known.map((layout: Fields, index) => ({
    ...layout,
    id: textOr(layout.id, `visualiser-layout-${index + 1}`),
    name: textOr(layout.name, `Layout ${index + 1}`),
    fixtures: normalisePlacements(layout.fixtures, references),
    fixtureIds: existingIds(layout.fixtureIds, fixtureIds),
    individualFixtureIds: existingIds(layout.individualFixtureIds, fixtureIds),
    locationIds: existingIds(layout.locationIds, locationIds),
    groupIds: existingIds(layout.groupIds, groupIds),
    showObjects: [],
  }));
}

function existingIds(stored: unknown, existing: ReadonlySet<string>): string[] | undefined {
  // No stored list stays undefined, which differs from an empty one. Repeats and missing ids go,
  // and the order stays: a, b, a, gone becomes a, b.
  return Array.isArray(stored) ? [...new Set(stored)].filter((id) => existing.has(id)) : undefined;
}

function normalisePlacements(
  stored: unknown,
  { fixtures, patchLocations }: LayoutReferences,
): Record<string, VisualiserLayoutPosition> {
  const layoutTypes = new Map(patchLocations.map((location) => [location.id, location.layoutType]));
  // The index is the fixture's place in the patch, from which its default position is worked out.
  const places = new Map(
    fixtures.map((fixture, index) => [fixture.id, { index, locationId: fixture.locationId ?? '' }]),
  );
  const placements = createRecord<VisualiserLayoutPosition>();
  for (const [id, placement] of Object.entries(asObject(stored))) {
    const place = places.get(id);
    // Placements of fixtures that are gone fall away. A fixture without a stored placement gets no
    // entry here.
    if (place) placements[id] = normalisePlacement(asObject(placement), place.index, layoutTypes.get(place.locationId));
  }
  return placements;
}

function normalisePlacement(stored: Fields, index: number, layoutType: string | undefined): VisualiserLayoutPosition {
  // Each coordinate falls back by itself: a placement with x 10 and no y keeps the 10 and takes
  // the default y.
  const fallback = defaultFixturePosition2D(index);
  const { x, y, rotation, elevation, rotationX, rotationZ } = stored;
  // Heights and tilts that are not finite numbers are left out rather than set to 0, so the 3D
  // placement can tell a missing value from a real one.
  const { position3D, rotation3D, ...plan } = withFixturePlacement3D(
    {
      x: finiteOr(x, fallback.x),
      y: finiteOr(y, fallback.y),
      rotation: isFiniteNumber(rotation) ? clampDegrees(rotation) : 0,
      ...(isFiniteNumber(elevation) && { elevation }),
      ...(isFiniteNumber(rotationX) && { rotationX: clampDegrees(rotationX) }),
      ...(isFiniteNumber(rotationZ) && { rotationZ: clampDegrees(rotationZ) }),
      position3D: isRecord(stored.position3D) ? (stored.position3D as unknown as Vector3) : undefined,
      rotation3D: isRecord(stored.rotation3D) ? (stored.rotation3D as unknown as Vector3) : undefined,
    },
    defaultTrimHeight(layoutType),
  );
  // Units that stand on the floor point up.
  const isFloorUnit = layoutType === 'upstage-floor' || layoutType === 'downstage-floor';
  // A stored turn wins, even one of 0. The assignment cannot touch the file's own record, as it
  // runs only when none was stored.
  if (isFloorUnit && rotation3D && !isRecord(stored.rotation3D) && !isFiniteNumber(rotationX)) rotation3D.x = 180;
  return { ...plan, position3D, rotation3D };
}

/** Scenes of older shows lie in the layouts, each with a scene of its own. The one that was shown stays. */
export function readSceneObjects(input: Fields, activeLayoutId: string): SceneObject[] {
  // An empty list counts as an answer, so a scene that was cleared does not come back from the
  // layouts.
  if (Array.isArray(input.sceneObjects)) return normaliseSceneObjects(input.sceneObjects);
  const layouts = asList(input.visualiserLayouts).map(asObject);
  const active = layouts.find((layout) => layout.id === activeLayoutId) ?? layouts[0];
  return normaliseSceneObjects(ownValue(active, 'showObjects'));
}
