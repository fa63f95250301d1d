import { hexToRgbPercent, type RgbPercent, rgbPercentToHex, rgbToCmyPercent } from '../core/colour';
import { createRecord, groupBy, ownValue } from '../core/maps';
import { clampNumber } from '../core/numbers';
import { fanValuesByDirection, type LimitedValue, shiftValuesWithinLimits } from '../core/order';
import { cmyKeys, isColourMixKey, isSubtractiveKey, rgbKeys } from '../fixtures/attributes';
import { isColourWheel, letsMixThrough, openColourWheels } from '../fixtures/colour-wheels';
import { allPersonalityAttributes } from '../fixtures/fixture-units';
import { cellTargetIds, zeroWhiteAmberUv } from '../patch/attribute-targets';
import type { Attribute } from '../records/fixture-types';
import type { OverlapDirection } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { ProgrammerSource, ProgrammerValues } from '../records/programmer';
import type { Show } from '../records/show';
import { fixturePersonality, targetFixture } from '../show/show-index';
import { LampLight } from '../visualiser/display-colour';
import { resolveAttributeDefinition } from './attribute-banks';
import { type LiveValues, readLiveAttributeValue } from './live-values';
import type { ValueChange } from './values';

// One control of the Attribute Editor stands for an attribute of all selected fixtures and cells.

/** What one fixture has of an attribute. */
export interface AttributeTargets {
  fixture: Fixture;
  attribute: Attribute;
  targetIds: string[];
}

/** Fixtures without the attribute are left out. */
export function attributeTargets(show: Show, fixtures: readonly Fixture[], key: string): AttributeTargets[] {
  // Fixtures of one type with the same cells chosen are alike, and there may be hundreds of them.
  const known = new Map<string, { attribute: Attribute; suffixes: string[] } | undefined>();
  return fixtures.flatMap((fixture) => {
    const { id, personalityId, selectedSegmentIds } = fixture;
    const alike = `${personalityId}\n${selectedSegmentIds?.join('\n') ?? '*'}`;
    if (!known.has(alike)) {
      const personality = fixturePersonality(show, fixture);
      const attribute = resolveAttributeDefinition(personality, key);
      const suffixes = attribute && cellTargetIds({ id: '', selectedSegmentIds }, personality, key);
      known.set(alike, attribute && suffixes && { attribute, suffixes });
    }
    const found = known.get(alike);
    if (!found) return [];
    return [{ fixture, attribute: found.attribute, targetIds: found.suffixes.map((suffix) => id + suffix) }];
  });
}

/** What a hand finds when it comes to a control. */
export interface Present {
  show: Show;
  /** What the programmer holds. */
  values: ProgrammerValues;
  /** What the lamps do, without Highlight. Absent before the first picture. */
  light: LiveValues | undefined;
}

type Controlled = Pick<AttributeTargets, 'fixture' | 'attribute'>;

/** Nothing for what the programmer leaves alone. */
export function heldValue(
  values: ProgrammerValues,
  { fixture, attribute: { key } }: Controlled,
  targetId: string,
): number | undefined {
  const held = (id: string) => ownValue(ownValue(values, id), key)?.value;
  return held(targetId) ?? held(fixture.id);
}

/** Every control shows this and starts from it: what the programmer holds, else what the lamp does, else its home. */
export function presentValue({ show, values, light }: Present, entry: Controlled, targetId: string): number {
  const { fixture, attribute } = entry;
  const held = heldValue(values, entry, targetId);
  if (held !== undefined || !light) return held ?? attribute.homeValue;
  return readLiveAttributeValue(show, fixture, targetId, attribute.key, light);
}

export interface AttributeSummary {
  /** That of the first fixture. */
  value: number;
  /** Others have another one. */
  isMixed: boolean;
}

/** What each of the fixtures and cells has now. */
export function attributeLevels(present: Present, targets: readonly AttributeTargets[]): number[] {
  return targets.flatMap((entry) => entry.targetIds.map((id) => presentValue(present, entry, id)));
}

export function summariseAttribute(present: Present, targets: readonly AttributeTargets[]): AttributeSummary {
  let value: number | undefined;
  for (const entry of targets) {
    for (const id of entry.targetIds) {
      const own = presentValue(present, entry, id);
      value ??= own;
      if (Math.abs(own - value) > 1e-9) return { value, isMixed: true };
    }
  }
  return { value: value ?? 0, isMixed: false };
}

/** Moves all by the same amount, so that the first gets to the value and what lies between them stays. */
export function shiftAttributeValues(
  present: Present,
  targets: readonly AttributeTargets[],
  value: number,
  source: ProgrammerSource = 'manual',
): ValueChange[] {
  const entries = targets.flatMap((entry) =>
    entry.targetIds.map((fixtureId): LimitedValue & { attribute: string } => {
      const { key, min, max } = entry.attribute;
      return { fixtureId, value: presentValue(present, entry, fixtureId), min, max, attribute: key };
    }),
  );
  const moved = shiftValuesWithinLimits(entries, value);
  return moved.map((change, index) => ({ ...change, attribute: entries[index]?.attribute ?? '', source }));
}

/** The same from where they started, but nobody holds the others back: who meets an end waits there. */
export function carryAttributeValues(
  targets: readonly AttributeTargets[],
  starts: readonly number[],
  value: number,
): ValueChange[] {
  const shift = value - (starts[0] ?? value);
  const entries = targets.flatMap(({ attribute, targetIds }) =>
    targetIds.map((fixtureId) => ({ fixtureId, attribute })),
  );
  return entries.map(({ fixtureId, attribute: { key, min, max } }, index) => {
    const moved = clampNumber((starts[index] ?? value) + shift, min, max);
    return { fixtureId, attribute: key, value: moved, source: 'manual' };
  });
}

/** Levels for several attributes at once, such as those of a colour. */
type Wanted = readonly { targets: readonly AttributeTargets[]; value: number }[];

/**
 * What was typed or picked is what the first one gets, and all that the programmer leaves alone. Others move along where
 * their range lets them. Where one of them would hold it back all get the values themselves, as with an end of the range:
 * whoever types 0 wants it dark.
 */
export function enterAttributeValues({ show, values }: Present, wanted: Wanted): ValueChange[] {
  const held = { show, values, light: undefined };
  const moved = wanted.map(({ targets, value }) => {
    const isEnd = targets.every(({ attribute: { min, max } }) => value <= min || value >= max);
    const changes = isEnd ? levelAttributeValues(targets, value) : shiftAttributeValues(held, targets, value);
    return { value, changes };
  });
  const isReached = moved.every(({ value, changes: [first] }) => !first || Math.abs(first.value - value) < 1e-9);
  return isReached
    ? moved.flatMap(({ changes }) => changes)
    : wanted.flatMap(({ targets, value }) => levelAttributeValues(targets, value));
}

/** Gives all of them exactly this value. */
export function levelAttributeValues(
  targets: readonly AttributeTargets[],
  value: number,
  source: ProgrammerSource = 'manual',
): ValueChange[] {
  return targets.flatMap(({ attribute, targetIds }) =>
    targetIds.map((fixtureId) => ({ fixtureId, attribute: attribute.key, value, source })),
  );
}

/** A colour for lamps that mix it from lights or from filters, and for both together. */
export function colourAttributeValues(
  present: Present,
  fixtures: readonly Fixture[],
  { red, green, blue }: RgbPercent,
): ValueChange[] {
  const { show } = present;
  const levels = new Map<string, number>();
  for (const { isAdditive } of mixingTypes(show, fixtures)) {
    const mix = isAdditive ? { red, green, blue } : rgbToCmyPercent(red, green, blue);
    for (const [key, level] of Object.entries(mix)) levels.set(key, level);
  }
  const wanted = [...levels].map(([key, value]) => ({ targets: attributeTargets(show, fixtures, key), value }));
  return [...enterAttributeValues(present, wanted), ...pureColourValues(show, fixtures)];
}

/** What lets a mixed colour be seen as it is: white and all further lights are out, and wheels open. */
export const pureColour = (attributes: readonly Attribute[]): Record<string, number> =>
  zeroWhiteAmberUv(attributes, createRecord(openColourWheels(attributes)));

export function pureColourValues(show: Show, fixtures: readonly Fixture[]): ValueChange[] {
  return mixingTypes(show, fixtures).flatMap(({ attributes, alike }) =>
    Object.entries(pureColour(attributes)).flatMap(([key, value]) =>
      levelAttributeValues(attributeTargets(show, alike, key), value),
    ),
  );
}

/**
 * Makes way for an effect that brings its own colours. What a lamp shows by its white or by a wheel until then stays
 * beneath as a mixed colour: without the effect it would be dark.
 */
export function makeWayForColours(present: Present, fixtures: readonly Fixture[]): ValueChange[] {
  const { show } = present;
  return mixingTypes(show, fixtures).flatMap(({ attributes, alike }) => {
    const pure = Object.entries(pureColour(attributes));
    const light = new LampLight(attributes.filter((own) => isColourMixKey(own.key) || isColourWheel(own)));
    const coveredColour = (fixture: Fixture) => {
      const levelsOf = (key: string) => attributeLevels(present, attributeTargets(show, [fixture], key));
      const isPure = pure.every(([key, value]) => levelsOf(key).every((level) => Math.abs(level - value) < 0.5));
      if (isPure) return undefined;
      const { red, green, blue } = light.read(({ key, homeValue }) => levelsOf(key)[0] ?? homeValue);
      return rgbPercentToHex(red, green, blue);
    };
    return [...groupBy(alike, coveredColour)].flatMap(([colour, same]) =>
      colour
        ? colourAttributeValues({ ...present, values: {} }, same, hexToRgbPercent(colour))
        : pureColourValues(show, same),
    );
  });
}

/**
 * A ready-made colour stands in place of what a lamp mixes from lights. It goes when a hand raises one of these, and with it
 * the white that nobody has seen beneath.
 */
export function openReadyColours(present: Present, changes: readonly ValueChange[]): ValueChange[] {
  const { show } = present;
  const isRaised = ({ attribute, value }: ValueChange) =>
    value > 0 && isColourMixKey(attribute) && !isSubtractiveKey(attribute);
  const fixtures = new Set(changes.filter(isRaised).flatMap(({ fixtureId }) => targetFixture(show, fixtureId) ?? []));
  const chosen = new Set(changes.map(({ attribute }) => attribute));
  return [...fixtures].flatMap((fixture) => {
    const attributes = allPersonalityAttributes(fixturePersonality(show, fixture));
    const targetsOf = (key: string) => attributeTargets(show, [fixture], key);
    const isIn = (wheel: Attribute) =>
      attributeLevels(present, targetsOf(wheel.key)).some((level) => !letsMixThrough(wheel, level));
    const wheels = attributes.filter((attribute) => isColourWheel(attribute) && !chosen.has(attribute.key));
    if (attributes.some(({ key }) => isSubtractiveKey(key)) || !wheels.some(isIn)) return [];
    const others = Object.entries(pureColour(attributes)).filter(([key]) => !chosen.has(key));
    return others.flatMap(([key, value]) => levelAttributeValues(targetsOf(key), value));
  });
}

/** The types that can mix any colour, with their fixtures. */
function mixingTypes(show: Show, fixtures: readonly Fixture[]) {
  return [...groupBy(fixtures, (fixture) => fixturePersonality(show, fixture))].flatMap(([type, alike]) => {
    const attributes = allPersonalityAttributes(type);
    const has = (keys: readonly string[]) => keys.every((key) => attributes.some((attribute) => attribute.key === key));
    const isAdditive = has(rgbKeys);
    return isAdditive || has(cmyKeys) ? [{ attributes, alike, isAdditive }] : [];
  });
}

/** A fan of one attribute: fixtures move away from where they started, each as far as its place tells. */
export interface Fan {
  fixtureIds: string[];
  startingValues: number[];
  /** The value of the control when the fan began, and now. */
  driverStart: number;
  driverValue: number;
  isTouched: boolean;
}

/** Nothing for a single fixture. */
export function startFan(present: Present, targets: readonly AttributeTargets[]): Fan | undefined {
  const startingValues = targets.map((entry) => presentValue(present, entry, entry.targetIds[0] ?? entry.fixture.id));
  const [first] = startingValues;
  if (first === undefined || startingValues.length < 2) return undefined;
  const fixtureIds = targets.map(({ fixture }) => fixture.id);
  return { fixtureIds, startingValues, driverStart: first, driverValue: first, isTouched: false };
}

export function fanAttributeValues(
  { fixtureIds, startingValues, driverStart, driverValue }: Fan,
  targets: readonly AttributeTargets[],
  direction: OverlapDirection,
  { min, max }: { min: number; max: number },
): ValueChange[] {
  const fanned = fanValuesByDirection(fixtureIds, startingValues, driverStart, driverValue, direction, min, max);
  const values = new Map(fixtureIds.map((id, index) => [id, fanned[index] ?? driverValue]));
  return targets.flatMap(({ fixture, attribute, targetIds }) => {
    const value = values.get(fixture.id);
    if (value === undefined) return [];
    return targetIds.map((fixtureId) => ({ fixtureId, attribute: attribute.key, value, source: 'fan' as const }));
  });
}
