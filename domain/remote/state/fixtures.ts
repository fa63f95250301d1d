/*
 * Joins the patch, the groups, the programmer and the engine's live values into one record for
 * each fixture. What depends on the fixture type alone comes from `describeType`, and the group
 * names from one map over the groups; both are memoised, so many fixtures share the work.
 * `describeFixture` adds what the patch says, and `remoteFixtures` lays the live and programmed
 * state on top.
 */
import { memoised } from '../../core/identity';
import { createRecord, ownValue } from '../../core/maps';
import { personalityFixtureMacros } from '../../fixtures/fixture-macros';
import { choosableCells } from '../../fixtures/lasers';
import { cellLayoutBounds } from '../../gdtf/cell-layout';
import { fixtureTypeColour } from '../../patch/fixture-types';
import { chordLabel } from '../../patch/patch-sheet';
import { resolveAttributeDefinition } from '../../programmer/attribute-banks';
import type { Personality } from '../../records/fixture-types';
import type { Group } from '../../records/palettes';
import type { Fixture, PatchLocation } from '../../records/patch';
import { baseFixtureId, byId, fixturePersonality } from '../../show/show-index';
import { isTrussLayoutType } from '../../stage/trusses';
import type { RemoteFixture } from '../snapshot';
import type { StateInputs } from './inputs';

export function remoteFixtures({ show, programmer, output }: StateInputs): RemoteFixture[] {
  const live = output?.activeSources;
  const groupNames = groupNamesByFixture(show.groups);
  const locations = byId(show.patchLocations);
  return show.fixtures.map((fixture) => {
    const { id } = fixture;
    const type = fixturePersonality(show, fixture);
    // Before the first result, or for a fixture without live values, this is empty and the level
    // below becomes 0. A dimmer at 0 still wins over an intensity, because only a missing value is
    // passed over.
    const attributeValues = ownValue(live, id) ?? {};
    return {
      ...describeFixture(fixture, type, locations.get(fixture.locationId ?? '')),
      groupNames: groupNames.get(id) ?? [],
      runningFixtureMacro: ownValue(programmer.fixtureMacroDmx, id)?.name ?? null,
      value: attributeValues.dimmer ?? attributeValues.intensity ?? 0,
      attributeValues,
      segments: describeType(type).segments.map((segment) => ({
        ...segment,
        programmed: Object.keys(ownValue(programmer.values, `${id}.${segment.id}`) ?? {}).length > 0,
      })),
    };
  });
}

/** A group that names two cells of a fixture is told twice. */
const groupNamesByFixture = memoised((groups: readonly Group[]): Map<string, string[]> => {
  const names = new Map<string, string[]>();
  for (const { number, name, fixtureIds } of groups) {
    for (const targetId of fixtureIds) {
      const fixtureId = baseFixtureId(targetId);
      const known = names.get(fixtureId);
      // The arrays in this map go out as `groupNames` without a copy and the map is memoised, so a
      // reader must not change them.
      if (known) known.push(`${number}. ${name}`);
      else names.set(fixtureId, [`${number}. ${name}`]);
    }
  }
  return names;
});

/**
 * The choice of cells has three states. With cells 1 and 2, a missing `selectedSegmentIds` means
 * both are chosen, an empty list means the fixture as a whole, and a list with 2 means that cell.
 * A type without cells gives an empty list and false.
 */
function describeFixture(fixture: Fixture, type: Personality, location: PatchLocation | undefined) {
  const { id, fixtureNumber, name, manufacturer, model, universe, address, selected, locationId } = fixture;
  // The cells are taken out here because `remoteFixtures` adds them itself, each with its
  // programmed mark.
  const { segments, ...ofType } = describeType(type);
  return {
    id,
    fixtureNumber,
    name,
    manufacturer,
    model,
    universe,
    address,
    selected,
    ...ofType,
    dmxBreaks: fixture.dmxBreaks ?? {},
    swapPanTilt: Boolean(fixture.swapPanTilt),
    fixtureFrozen: Boolean(fixture.fixtureFrozen),
    attributeOptions: fixture.attributeOptions ?? {},
    typeColour: fixture.typeColour || ofType.typeColour,
    locationId,
    locationName: location?.name ?? 'Unassigned',
    trussChordName: isTrussLayoutType(location?.layoutType) ? chordLabel(fixture.trussChord) : '',
    selectedSegmentIds: segments.length > 0 ? (fixture.selectedSegmentIds ?? segments.map((cell) => cell.id)) : [],
    wholeFixtureSelected: segments.length > 0 && fixture.selectedSegmentIds?.length === 0,
  };
}

/**
 * Memoised on the type, so nothing that differs between fixtures of one type may go in. Cells
 * without a layout stand in a row by their index: three of them lie at 0, 1 and 2, with 0 for the
 * other axis. A type that names no DMX breaks counts its whole footprint as break 1.
 */
const describeType = memoised((type: Personality) => {
  const segments = choosableCells(type);
  return {
    mode: type.mode,
    dmxChannelCount: type.footprint,
    dmxBreakFootprints: type.metadata?.gdtfBreakFootprints ?? createRecord([['1', type.footprint]]),
    fixtureMacros: personalityFixtureMacros(type).map(({ id, name }) => ({ id, name })),
    typeColour: fixtureTypeColour(type),
    hasPosition: ['pan', 'tilt'].some((key) => resolveAttributeDefinition(type, key)),
    cellLayoutBounds: cellLayoutBounds(segments),
    segments: segments.map(({ id, name, cellLayout }, index) => ({
      id,
      name,
      layoutX: cellLayout?.layoutX ?? index,
      layoutY: cellLayout?.layoutY ?? 0,
    })),
  };
});
