// What the editor of a fixture changes: who it is, where it is patched, and what it does otherwise than its type.

import { createRecord } from '../core/maps';
import { firstBreakFootprint } from '../fixtures/break-address';
import { findPersonality } from '../fixtures/built-in-types';
import { findAddressConflicts } from '../fixtures/conflicts';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import type { Attribute, Personality } from '../records/fixture-types';
import type { DmxBreakPatch, Fixture, FixtureAttributeOption } from '../records/patch';
import type { Show } from '../records/show';
import { findPlaceProblem, fixturesOverlap, universeSize } from './addresses';
import { freezeValueFor, optionValue, outputKey, valuesToFreeze } from './fixture-options';

/** What an attribute of the fixture does otherwise, and the output at which it freezes. */
export interface AttributeOverride extends FixtureAttributeOption {
  value: number;
}

/** What fixtures do otherwise than their type says, while it is edited. */
export interface OverridesDraft {
  /** The attributes that are listed, by their keys. */
  overridden: readonly string[];
  /** Also of attributes that were taken out of the list: they come back as they were. */
  overrides: Readonly<Record<string, AttributeOverride>>;
  swapPanTilt: boolean;
  fixtureFrozen: boolean;
}

/** A fixture while it is edited. Nothing of it is in the show yet. */
export interface FixtureDraft
  extends Pick<Fixture, 'name' | 'fixtureNumber' | 'universe' | 'address' | 'personalityId'>,
    OverridesDraft {
  dmxBreaks: Readonly<Record<string, DmxBreakPatch>>;
}

/** What comes of one of the lamp's attributes at this moment. */
export type LiveValue = (key: string) => number | undefined;

/** Of an attribute that is gone with the type of its fixture. */
const anyRange = { min: 0, max: 100 };

export function draftFixture(fixture: Fixture, type: Personality, live: LiveValue): FixtureDraft {
  const { attributeOptions = {}, freezeValues, dmxBreaks = {}, swapPanTilt, fixtureFrozen } = fixture;
  const attributes = new Map(allPersonalityAttributes(type).map((attribute) => [attribute.key, attribute]));
  const overrides = Object.entries(attributeOptions).map(([key, option]): [string, AttributeOverride] => {
    const attribute = attributes.get(key);
    const { freezeValue } = option;
    const frozenAt =
      freezeValue === undefined
        ? freezeValues?.[outputKey(fixture, key)]
        : optionValue(attribute ?? anyRange, option, false, freezeValue);
    return [key, { ...option, value: frozenAt ?? live(key) ?? attribute?.homeValue ?? 0 }];
  });
  return {
    ...fixture,
    dmxBreaks,
    overridden: Object.keys(attributeOptions),
    overrides: createRecord(overrides),
    swapPanTilt: Boolean(swapPanTilt),
    fixtureFrozen: Boolean(fixtureFrozen),
  };
}

export function createOverride({ key, min, max, homeValue }: Attribute, live: LiveValue): AttributeOverride {
  return { value: live(key) ?? homeValue, lowerLimit: min, upperLimit: max, curve: 'linear' };
}

/** The DMX breaks of a type that have an address of their own. */
export function furtherBreaks({ metadata }: Personality): string[] {
  const breaks = Object.keys(metadata?.gdtfBreakFootprints ?? {});
  return breaks.filter((dmxBreak) => Number(dmxBreak) > 1).sort((a, b) => Number(a) - Number(b));
}

/**
 * The fixture as the draft has it. What its type doesn't have falls away, but not while that type is missing: then
 * `type` stands in for it, and the fixture is to be what it was once its own type is back.
 */
export function applyFixtureDraft(fixture: Fixture, draft: FixtureDraft, type: Personality, live: LiveValue): Fixture {
  const { name, fixtureNumber, universe, address, personalityId, fixtureFrozen } = draft;
  const isMissing = type.id !== personalityId;
  const attributes = new Map(allPersonalityAttributes(type).map((attribute) => [attribute.key, attribute]));
  const options = draft.overridden.flatMap((key): [string, FixtureAttributeOption][] => {
    const override = draft.overrides[key];
    const attribute = attributes.get(key) ?? (isMissing ? anyRange : undefined);
    if (!override || !attribute) return [];
    const { value, ...option } = override;
    return [[key, option.frozen ? { ...option, freezeValue: freezeValueFor(attribute, option, value) } : option]];
  });
  const breaks = (isMissing ? Object.keys(draft.dmxBreaks) : furtherBreaks(type)).flatMap(
    (dmxBreak): [string, DmxBreakPatch][] => {
      const place = draft.dmxBreaks[dmxBreak];
      return place ? [[dmxBreak, place]] : [];
    },
  );
  const given = draft.overridden.flatMap((key): [string, number][] => {
    const override = draft.overrides[key];
    return override ? [[key, override.value]] : [];
  });
  return {
    ...fixture,
    name,
    fixtureNumber,
    universe,
    address,
    personalityId,
    dmxBreaks: breaks.length > 0 ? createRecord(breaks) : undefined,
    attributeOptions: options.length > 0 ? createRecord(options) : undefined,
    swapPanTilt: isMissing || (attributes.has('pan') && attributes.has('tilt')) ? draft.swapPanTilt : undefined,
    fixtureFrozen,
    freezeValues: fixtureFrozen ? valuesToFreeze(fixture, attributes.keys(), live, given) : fixture.freezeValues,
  };
}

/** Why the fixture can't be stored like this, in words for the operator. */
export function findFixtureProblem(show: Show, fixture: Fixture): string | undefined {
  const { id, name, fixtureNumber, universe, address, personalityId, dmxBreaks = {} } = fixture;
  const { personalities, dmxUniverses } = show;
  const type = findPersonality(personalityId, personalities);
  const others = show.fixtures.filter((other) => other.id !== id);
  if (!name.trim()) return 'Name cannot be empty';
  if (others.some((other) => other.fixtureNumber === fixtureNumber))
    return `Fixture ID ${fixtureNumber} is already used`;
  const problem = findPlaceProblem(fixture);
  if (problem) return problem;
  if (address + firstBreakFootprint(type) - 1 > universeSize)
    return `Fixture footprint exceeds channel ${universeSize}`;
  if (others.some((other) => fixturesOverlap(fixture, other, personalities))) {
    return `Patch ${universe}.${address} overlaps another fixture`;
  }
  for (const [dmxBreak, place] of Object.entries(dmxBreaks)) {
    const end = place.address + (type.metadata?.gdtfBreakFootprints?.[dmxBreak] ?? 1) - 1;
    const fits = Number.isInteger(place.address) && place.address >= 1 && end <= universeSize;
    if (!fits || !dmxUniverses.some((entry) => entry.universe === place.universe)) {
      return `DMX break ${dmxBreak} has an invalid patch.`;
    }
  }
  const conflicts = findAddressConflicts([...others, fixture], personalities);
  const isHit = conflicts.some(({ fixtureId, otherFixtureId }) => fixtureId === id || otherFixtureId === id);
  return isHit ? 'A DMX break overlaps another fixture.' : undefined;
}
