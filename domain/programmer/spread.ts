/*
 * Spreads two palettes over the selected fixtures, so that the first in the spread gets the start
 * palette, the last the end palette and those between a blend. `spreadPaletteValues` turns the
 * order of selection and the direction into a progress for each fixture and blends the stored
 * values with it. That progress map is then handed to `spreadPaletteEffects`, so that effects and
 * values run across the fixtures alike. Both read the selection from the show, which therefore
 * should not change between the two calls.
 */
import { createId } from '../core/ids';
import { createRecord, ownValue } from '../core/maps';
import { roundToHundredth } from '../core/numbers';
import { orderByDirection } from '../core/order';
import { snapshotEffect } from '../effects/snapshots';
import type { CueValues } from '../records/cues';
import type { EffectColour, EffectInstance, EffectParameters } from '../records/effects';
import type { OverlapDirection, Palette } from '../records/palettes';
import type { Show } from '../records/show';
import { paletteValuesByFixture } from './recall';
import { selectedFixturesInOrder, selectedTargetsOf } from './selection';

interface PaletteSpread {
  /**
   * By target id, so a fixture with cells can have several entries.
   */
  values: CueValues;
  /**
   * Counts selected fixtures, even those for which neither palette holds a value.
   */
  fixtureCount: number;
  /** Values in all. */
  attributeCount: number;
  /** By fixture id, 0 for the start palette to 1 for the end palette. */
  fixtureProgress: Map<string, number>;
}

/** Blends from one palette to another across the selected fixtures. */
export function spreadPaletteValues(
  show: Show,
  start: Palette,
  end: Palette,
  direction: OverlapDirection = 'normal',
): PaletteSpread {
  const fixtures = selectedFixturesInOrder(show);
  const orders = orderByDirection(fixtures.length, direction);
  // At least 1, so that a single fixture at position 0 gets 0 / 1 and not a division by zero.
  // Positions 0, 1 and 2 become 0, 0.5 and 1.
  const last = Math.max(1, ...orders);
  const fixtureProgress = new Map(fixtures.map(({ id }, index) => [id, (orders[index] ?? 0) / last]));
  const startOf = paletteValuesByFixture(show, start);
  const endOf = paletteValuesByFixture(show, end);
  const values: CueValues = createRecord();
  let attributeCount = 0;
  for (const fixture of fixtures) {
    const progress = fixtureProgress.get(fixture.id) ?? 0;
    const [from, to] = [startOf(fixture), endOf(fixture)];
    // Targets of both palettes, since one may hold a cell or fixture that the other lacks.
    for (const targetId of new Set([...Object.keys(from), ...Object.keys(to)])) {
      const [a, b] = [ownValue(from, targetId), ownValue(to, targetId)];
      const keys = [...new Set([...Object.keys(a ?? {}), ...Object.keys(b ?? {})])];
      values[targetId] = createRecord(
        keys.map((key) => {
          // An attribute that only one palette holds has the same value at both ends and so stays
          // constant. With 20 and 80, a progress of 0.5 gives 50.
          const first = ownValue(a, key)?.value ?? ownValue(b, key)?.value ?? 0;
          const second = ownValue(b, key)?.value ?? first;
          return [key, { value: first + (second - first) * progress }];
        }),
      );
      // Counted per target: one attribute on four cells adds four.
      attributeCount += keys.length;
    }
  }
  return { values, fixtureCount: fixtures.length, attributeCount, fixtureProgress };
}

/** An effect for each selected fixture, between those of the two palettes. */
export function spreadPaletteEffects(
  show: Show,
  start: Palette,
  end: Palette,
  fixtureProgress: ReadonlyMap<string, number>,
): EffectInstance[] {
  const count = Math.max(start.effects.length, end.effects.length);
  return selectedFixturesInOrder(show).flatMap((fixture) =>
    Array.from({ length: count }, (_, place) => {
      // Effects are paired by their place in the lists. Where one list is shorter, the other's
      // effect stands at both ends.
      const first = start.effects[place] ?? end.effects[place];
      const second = end.effects[place] ?? first;
      if (!first || !second) return [];
      return [
        interpolateEffects(first, second, fixtureProgress.get(fixture.id) ?? 0, selectedTargetsOf(show, fixture)),
      ];
    }).flat(),
  );
}

const mixedParameters = ['speed', 'size', 'offset', 'phase', 'spread', 'fade', 'dutyCycle'] as const;
/**
 * Counts, which are rounded after mixing: 1 and 4 at 0.5 give 2.5, hence 3.
 */
const wholeParameters = ['groupSize', 'blocks', 'wings'] as const;
const red: EffectColour = { red: 1, green: 0, blue: 0 };
const blue: EffectColour = { red: 0, green: 0, blue: 1 };

/** What lies at a fraction between two effects. Different ones do not mix: the nearer one counts. */
function interpolateEffects(
  a: EffectInstance,
  b: EffectInstance,
  fraction: number,
  targetIds: readonly string[],
): EffectInstance {
  // From 0.5 on the second effect counts as nearer. Each result has its own id and plays on this
  // fixture's targets only.
  const nearer = { ...snapshotEffect(fraction < 0.5 ? a : b), id: createId('effect'), fixtureIds: [...targetIds] };
  if (a.definitionId !== b.definitionId) return nearer;
  const mix = (first: number, second: number) => first + (second - first) * fraction;
  const [first, second] = [a.parameters, b.parameters];
  // Starts from the nearer effect, so parameters that are not mixed below come from it.
  const parameters: EffectParameters = { ...nearer.parameters };
  for (const key of mixedParameters) parameters[key] = mix(first[key], second[key]);
  for (const key of wholeParameters) parameters[key] = Math.round(mix(first[key], second[key]));
  const bases = new Set([...Object.keys(first.baseValues), ...Object.keys(second.baseValues)]);
  parameters.baseValues = createRecord(
    [...bases].map((key) => {
      const [from, to] = [ownValue(first.baseValues, key), ownValue(second.baseValues, key)];
      // A base value found in only one effect is used for both ends and keeps its level.
      return [key, mix(from ?? to ?? 0, to ?? from ?? 0)];
    }),
  );
  parameters.paletteValues = { ...parameters.paletteValues, ...mixColours(first, second, mix) };
  return { ...nearer, bpm: mix(a.bpm, b.bpm), parameters };
}

/**
 * Blends the two colours channel by channel, with red and blue standing in where an effect has
 * none. Red to blue at 0.5 gives 0.5, 0, 0.5.
 */
function mixColours(
  { paletteValues: first }: EffectParameters,
  { paletteValues: second }: EffectParameters,
  mix: (first: number, second: number) => number,
) {
  const channel = (from: number, to: number) => roundToHundredth(mix(from, to));
  const blend = (from: EffectColour, to: EffectColour): EffectColour => ({
    red: channel(from.red, to.red),
    green: channel(from.green, to.green),
    blue: channel(from.blue, to.blue),
  });
  const colourA = blend(first?.colourA ?? red, second?.colourA ?? red);
  const colourB = blend(first?.colourB ?? blue, second?.colourB ?? blue);
  // The list is rebuilt from the blended pair so that it agrees with the single colours.
  return { colourA, colourB, colours: [colourA, colourB] };
}
