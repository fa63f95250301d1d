import { ownValue } from '../../core/maps';
import { applyAttributeCurve, hasFixtureOptions, limitToOption } from '../../patch/fixture-options';
import type { OptionCurve } from '../../records/patch';
import type { Show } from '../../records/show';
import type { Plan } from './plan';

/** Invert, curve, offset, limits, freeze and pan/tilt swap, as columns over the slots that have any. */
export interface OptionColumns {
  /** Places of the fixtures with options. */
  fixtures: ReadonlySet<number>;
  /** Every slot that an option may change. */
  touched: Int32Array;
  slot: Int32Array;
  /** Minimum plus maximum where the value is turned round; else NaN. */
  mirror: Float64Array;
  curve: (OptionCurve | undefined)[];
  offset: Float64Array;
  lower: Float64Array;
  upper: Float64Array;
  /** The value that stands in for the current one; else NaN. */
  frozen: Float64Array;
  /** Pairs of pan and tilt that change places. */
  swaps: Int32Array;
  /** Slots of frozen fixtures with the output that was stored for them. */
  storedSlot: Int32Array;
  stored: Float64Array;
}

interface Row {
  slot: number;
  mirror: number;
  curve?: OptionCurve;
  offset: number;
  lower: number;
  upper: number;
  frozen: number;
}

export function compileOptions(plan: Plan, { fixtures }: Show): OptionColumns {
  const withOptions = new Set<number>();
  const touched = new Set<number>();
  const rows: Row[] = [];
  const swaps: number[] = [];
  const stored: { slot: number; value: number }[] = [];
  for (const [place, fixture] of fixtures.entries()) {
    if (!hasFixtureOptions(fixture)) continue;
    withOptions.add(place);
    const isFrozen = Boolean(fixture.fixtureFrozen);
    for (const { unit, slots } of plan.types[place]?.units ?? []) {
      const slotOf = (key: string) => (plan.base[place] as number) + (slots.get(key) as number);
      for (const [key, attribute] of unit.own) {
        const option = ownValue(fixture.attributeOptions, key);
        const output = isFrozen ? ownValue(fixture.freezeValues, key) : undefined;
        if (!option && !isFrozen) continue;
        const slot = slotOf(key);
        touched.add(slot);
        if (output !== undefined) stored.push({ slot, value: limitToOption(output, attribute, fixture) });
        if (unit.needsVirtualDimmer && key === 'dimmer') continue;
        rows.push({
          slot,
          mirror: option?.invert && !isFrozen ? attribute.min + attribute.max : Number.NaN,
          curve: option?.curve === 'linear' ? undefined : option?.curve,
          offset: option?.offset ?? 0,
          lower: option?.lowerLimit ?? attribute.min,
          upper: option?.upperLimit ?? attribute.max,
          frozen: !isFrozen && option?.frozen ? (option.freezeValue ?? Number.NaN) : Number.NaN,
        });
      }
      if (fixture.swapPanTilt && unit.own.has('pan') && unit.own.has('tilt')) {
        swaps.push(slotOf('pan'), slotOf('tilt'));
        touched.add(slotOf('pan')).add(slotOf('tilt'));
      }
    }
  }
  const column = (read: (row: Row) => number) => Float64Array.from(rows, read);
  return {
    fixtures: withOptions,
    touched: Int32Array.from(touched),
    slot: Int32Array.from(rows, ({ slot }) => slot),
    mirror: column(({ mirror }) => mirror),
    curve: rows.map(({ curve }) => curve),
    offset: column(({ offset }) => offset),
    lower: column(({ lower }) => lower),
    upper: column(({ upper }) => upper),
    frozen: column(({ frozen }) => frozen),
    swaps: Int32Array.from(swaps),
    storedSlot: Int32Array.from(stored, ({ slot }) => slot),
    stored: Float64Array.from(stored, ({ value }) => value),
  };
}

/** Changes the values in place; `before` receives what the touched slots held. */
export function applyOptions(options: OptionColumns, value: Float64Array, before: Float64Array): void {
  const { touched, slot, mirror, curve, offset, lower, upper, frozen, swaps, storedSlot, stored } = options;
  for (let place = 0; place < touched.length; place++) before[place] = value[touched[place] as number] as number;
  for (let place = 0; place < slot.length; place++) {
    const at = slot[place] as number;
    const fixed = frozen[place] as number;
    let output = Number.isNaN(fixed) ? (value[at] as number) : fixed;
    const sum = mirror[place] as number;
    if (!Number.isNaN(sum)) output = sum - output;
    const shape = curve[place];
    if (shape) output = applyAttributeCurve(output, shape);
    output += offset[place] as number;
    value[at] = Math.min(upper[place] as number, Math.max(lower[place] as number, output));
  }
  for (let place = 0; place < swaps.length; place += 2) {
    const pan = swaps[place] as number;
    const tilt = swaps[place + 1] as number;
    const panValue = value[pan] as number;
    value[pan] = value[tilt] as number;
    value[tilt] = panValue;
  }
  for (let place = 0; place < storedSlot.length; place++) value[storedSlot[place] as number] = stored[place] as number;
}
