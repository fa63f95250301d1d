import { memoised } from '../core/identity';
import { createRecord, groupBy, ownValue } from '../core/maps';
import { computeFanTiming, orderByDirection } from '../core/order';
import { cmyKeys, isColourMixKey, isSubtractiveKey, rgbKeys } from '../fixtures/attributes';
import { openColourWheels } from '../fixtures/colour-wheels';
import { allPersonalityAttributes, fixtureUnits } from '../fixtures/fixture-units';
import { leaps, sameSlot } from '../fixtures/wheels';
import { isShutter, lentShutter } from '../gdtf/shutters';
import { expandFixtureValuesToCells } from '../patch/attribute-targets';
import type { CueValues } from '../records/cues';
import type { Attribute, Personality } from '../records/fixture-types';
import type { OverlapDirection, Palette } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { baseFixtureId, fixturePersonality, targetAttribute } from '../show/show-index';
import { sameBeam } from '../visualiser/beam-ends';
import { type LiveValues, readLiveAttributeValue } from './live-values';

/** One attribute on its way. */
export interface FadeEntry {
  paletteId: string;
  targetId: string;
  key: string;
  from: number;
  to: number;
  /** A wheel on its way out stays until the end: it would show all that lies between. */
  waits?: boolean;
  /** Seconds. */
  delay: number;
}

export interface Fade {
  entries: FadeEntry[];
  /** Seconds that each entry takes. */
  duration: number;
}

export interface FadeTiming {
  /** Seconds. */
  fade: number;
  overlap: number;
  direction: OverlapDirection;
}

type Stored = Pick<Palette, 'values' | 'recallScope'>;

const keysOf = memoised((values: CueValues) => [...new Set(Object.values(values).flatMap(Object.keys))]);

const targetsByFixture = memoised((values: CueValues) => groupBy(Object.keys(values), baseFixtureId));

/** A palette that was made for any fixture gives those that it does not know what it gives its first target. */
const lenderOfAll = ({ values, recallScope }: Stored) =>
  recallScope === 'fixture' ? undefined : Object.keys(values)[0];

/** The target whose values a fixture gets that the palette does not know. */
export function paletteLender(palette: Stored): (fixture: Fixture) => string | undefined {
  const { values } = palette;
  const first = lenderOfAll(palette);
  return ({ id }) => (targetsByFixture(values).has(id) ? undefined : first);
}

/** Tells what a palette has for a fixture, by fixture or cell. */
export function paletteValuesByFixture(show: Show, palette: Stored) {
  const { values } = palette;
  const targets = targetsByFixture(values);
  const lenderOf = paletteLender(palette);
  return (fixture: Fixture): CueValues => {
    const own = targets.get(fixture.id) ?? [];
    const stored: CueValues = createRecord(own.map((id) => [id, values[id] ?? {}]));
    const personality = fixturePersonality(show, fixture);
    const lender = lenderOf(fixture);
    if (lender !== undefined) stored[fixture.id] = lentValues(show, personality, lender, values[lender] ?? {});
    return expandFixtureValuesToCells(fixture, personality, stored);
  };
}

/**
 * What a lamp gets of another one's. For a colour that it mixes, wheels open that the other one doesn't have. Of gobos it
 * gets its own of that name. A red that would only put its white out says nothing to it.
 */
function lentValues(show: Show, personality: Personality, lender: string, given: CueValues[string]): CueValues[string] {
  const attributes = allPersonalityAttributes(personality);
  const lent = createRecord(
    Object.entries(given).flatMap(([key, entry]) => {
      const [from, to] = [targetAttribute(show, lender, key), attributes.find((attribute) => attribute.key === key)];
      if (!from || !to || from === to) return [[key, entry] as const];
      const value = lentValue(from, entry.value, to);
      return value === undefined ? [] : [[key, { ...entry, value }] as const];
    }),
  );
  const isMixed = [rgbKeys, cmyKeys].some((keys) =>
    keys.every((key) => ownValue(lent, key) && attributes.some((attribute) => attribute.key === key)),
  );
  const lit = Object.keys(lent).filter((key) => isEmitterKey(key) && (lent[key]?.value ?? 0) > 0);
  if (lit.length > 0 && !lit.some((key) => attributes.some((attribute) => attribute.key === key))) {
    return createRecord(Object.entries(lent).filter(([key]) => !isEmitterKey(key)));
  }
  if (!isMixed) return lent;
  const wheels = openColourWheels(attributes).filter(([key]) => !targetAttribute(show, lender, key));
  return createRecord([...wheels.map(([key, value]) => [key, { value }] as const), ...Object.entries(lent)]);
}

function lentValue(from: Attribute, value: number, to: Attribute): number | undefined {
  if (isShutter(from) || isShutter(to)) return lentShutter(from, value, to);
  return sameSlot(from, sameBeam(from, value, to), to);
}

const isEmitterKey = (key: string) => isColourMixKey(key) && !isSubtractiveKey(key);

/** Whether a fixture can do what a palette says. A colour that was mixed for others says nothing to one with a colour wheel. */
export function paletteFollower(show: Show, palette: Stored): (fixture: Fixture) => boolean {
  const { values } = palette;
  const lender = lenderOfAll(palette);
  // Hundreds of one type lack the same.
  const byType = new Map<string, { able: ReadonlySet<string>; borrows: boolean }>();
  const describe = (fixture: Fixture) => {
    const personality = fixturePersonality(show, fixture);
    const [whole] = fixtureUnits(personality);
    const able = new Set(keysOf(values).filter((key) => whole?.definitions.has(key)));
    const lent = lender === undefined ? {} : lentValues(show, personality, lender, values[lender] ?? {});
    return { able, borrows: Object.keys(lent).some((key) => able.has(key)) };
  };
  return (fixture) => {
    const known = byType.get(fixture.personalityId) ?? describe(fixture);
    byType.set(fixture.personalityId, known);
    const { able, borrows } = known;
    if (able.size === 0) return false;
    const isKnown = (targetId: string) => Object.keys(values[targetId] ?? {}).some((key) => able.has(key));
    const own = targetsByFixture(values).get(fixture.id);
    return own ? own.some(isKnown) : borrows;
  };
}

/** True when a recall would change nothing on these fixtures. */
export function isPaletteIdle(show: Show, palette: Palette, fixtures: readonly Fixture[]): boolean {
  if (palette.effects.length > 0 || palette.pixelMapper) return false;
  return !fixtures.some(paletteFollower(show, palette));
}

/** Where a value goes over at once, it is there already. */
function startOf(show: Show, targetId: string, key: string, live: number, value: number): number {
  const attribute = targetAttribute(show, targetId, key);
  return attribute && leaps(attribute, live, value) ? value : live;
}

/** From the light as it is to the palette, one fixture after the other. Wheels are there at once. */
export function planRecall(
  show: Show,
  palette: Palette,
  fixtures: readonly Fixture[],
  { fade, overlap, direction }: FadeTiming,
  live: LiveValues,
): Fade {
  const { delaySeconds, fixtureFadeSeconds } = computeFanTiming(
    orderByDirection(fixtures.length, direction),
    fade,
    overlap,
  );
  const valuesOf = paletteValuesByFixture(show, palette);
  const entries = fixtures.flatMap((fixture, index) =>
    Object.entries(valuesOf(fixture)).flatMap(([targetId, attributes]) =>
      Object.entries(attributes).map(([key, { value }]) => ({
        paletteId: palette.id,
        targetId,
        key,
        from: startOf(show, targetId, key, readLiveAttributeValue(show, fixture, targetId, key, live), value),
        to: value,
        delay: delaySeconds[index] ?? 0,
      })),
    ),
  );
  return { entries, duration: fixtureFadeSeconds };
}
