// The last touches on light: virtual dimmers, colour masters, and how much the masters let through.

import { isRgbKey } from '../../fixtures/attributes';
import type { MasterType, RuntimeLevels } from '../../records/playback';
import type { Show } from '../../records/show';
import { activeColourMasters, hexColourPercent } from '../master-colours';
import { masterFactors, masterFixtureSet } from '../masters';
import { givesLight, type PlayedLayer } from './arrangement';
import { held, inherited, type LabelTable, nobody } from './labels';
import { limit, type MergeLists } from './merge-lists';
import { dimmerBeside, intensity, type Plan, type VirtualDimmer } from './plan';

/** Finds the level at which colours alone open their fixture. */
export class ColourLevels {
  private lastLayers = 0;
  private lastLevel = 0;

  constructor(
    private readonly plan: Plan,
    private readonly layers: readonly PlayedLayer[],
    private readonly reach: Int32Array | undefined,
    private readonly lists: MergeLists,
  ) {}

  highest(slots: Int32Array, source: Int32Array): number {
    let highest = 0;
    for (const slot of slots) {
      const by = source[slot] as number;
      if (by <= held) continue;
      const level = this.levelOf(by & inherited ? (this.plan.parent[slot] as number) : slot);
      if (level > highest) highest = level;
    }
    return highest;
  }

  /** How much of a dimmer with this source they still give, 0..1. */
  shareOf(dimmer: number, by: number): number {
    return this.lists.leftToColour(by & inherited ? (this.plan.parent[dimmer] as number) : dimmer);
  }

  /** 0..1: the highest level in the mix, and 1 for what was written over it. */
  private levelOf(slot: number): number {
    const mixed = this.mixedLevel(slot);
    return mixed + (1 - mixed) * this.lists.writtenShare(slot);
  }

  private mixedLevel(slot: number): number {
    if (this.lists.isOpen(slot)) return this.lists.highestLevel(slot);
    if (!this.reach) return this.lists.layerLevel(slot);
    const layers = this.reach[slot] as number;
    if (layers !== this.lastLayers) {
      this.lastLayers = layers;
      const levels = this.layers.filter((_, order) => layers & (1 << order)).map(({ level }) => level);
      this.lastLevel = Math.max(0, ...levels);
    }
    return this.lastLevel;
  }
}

/** Lets a dimmer value open fixtures without a dimmer channel in white, and colour alone show at its fader's level. */
export function applyVirtualDimmers(
  dimmers: readonly VirtualDimmer[],
  value: Float64Array,
  source: Int32Array,
  labels: LabelTable,
  levels: ColourLevels,
): void {
  for (const { dimmer, fixtureDimmer, colours, intensities, white, isBehindDimmer } of dimmers) {
    const by = (source[dimmer] as number) || (fixtureDimmer < 0 ? nobody : (source[fixtureDimmer] as number));
    const isSet =
      by !== nobody ||
      !Number.isNaN(value[dimmer] as number) ||
      (fixtureDimmer >= 0 && !Number.isNaN(value[fixtureDimmer] as number));
    let isDriven = false;
    for (const slot of colours) if ((source[slot] as number) > held) isDriven = true;
    const left = isSet ? levels.shareOf(dimmer, source[dimmer] as number) : 1;
    if (isDriven && left > 0) {
      const level = isBehindDimmer ? 1 : levels.highest(colours, source);
      const own = value[dimmer] as number;
      value[dimmer] = (Number.isNaN(own) ? 0 : own) + 100 * level * left;
      const shown = 1 - left + left * level;
      for (const slot of intensities) {
        // Its fader is in the value already, and the dimmer brings it in once more.
        if (level > 0 && (source[slot] as number) > held) value[slot] = limit((value[slot] as number) / shown);
      }
    }
    if (isDriven || !isSet) continue;
    const label = by === nobody ? 'Virtual Dimmer' : (labels.rows[by & ~inherited]?.source ?? '');
    const number = labels.number(label);
    for (let place = 0; place < colours.length; place++) {
      const slot = colours[place] as number;
      // A lamp with a dimmer keeps its last colour.
      if (isBehindDimmer && source[slot] === held) continue;
      value[slot] = white[place] as number;
      if (source[slot] === nobody) source[slot] = number;
    }
  }
}

/** The same picture with a share of its light. */
export function dimPicture(plan: Plan, values: Float64Array, share: number): Float64Array {
  const { byKind, othersFrom, flags, dark } = plan;
  const dimmed = values.slice();
  const holds = (slot: number) => !Number.isNaN(values[slot] as number);
  for (let place = 0; place < othersFrom; place++) {
    const slot = byKind[place] as number;
    const flag = flags[slot] as number;
    if (!givesLight(flag) || (!(flag & intensity) && dimmerBeside(plan, slot, holds) >= 0)) continue;
    const start = dark[slot] as number;
    dimmed[slot] = start + ((values[slot] as number) - start) * share;
  }
  return dimmed;
}

/** Pulls the colours of each master's fixtures toward its own. White, amber and UV stay. */
export function applyColourMasters(
  show: Show,
  runtimeLevels: RuntimeLevels,
  time: number,
  plan: Plan,
  value: Float64Array,
  source: Int32Array,
  labels: LabelTable,
): void {
  for (const { master, colour, amount } of activeColourMasters(show, runtimeLevels, time)) {
    const { red, green, blue } = hexColourPercent(colour);
    const emitters = [
      ['red', red],
      ['green', green],
      ['blue', blue],
    ] as const;
    const filters = [
      ['cyan', 100 - red],
      ['magenta', 100 - green],
      ['yellow', 100 - blue],
    ] as const;
    const label = labels.number(`Colour master: ${master.name}`, master.name, 'Colour Master');
    for (const fixtureId of masterFixtureSet(show, master)) {
      const fixture = plan.byId.get(fixtureId);
      const units = fixture === undefined ? [] : (plan.types[fixture]?.units ?? []);
      for (const { unit, slots } of units.length > 1 ? units.slice(1) : units) {
        const goals = unit.attributes.some(({ key }) => isRgbKey(key)) ? emitters : filters;
        for (const [key, goal] of goals) {
          if (!unit.own.has(key)) continue;
          const slot = (plan.base[fixture as number] as number) + (slots.get(key) as number);
          const current = value[slot] as number;
          value[slot] = current + (goal - current) * amount;
          source[slot] = label;
        }
      }
    }
  }
}

/** For each fixture the product of the masters of a type; nothing when there are none. */
export function fixtureFactors(
  show: Show,
  runtimeLevels: RuntimeLevels,
  plan: Plan,
  type: MasterType,
): Float64Array | undefined {
  const masters = masterFactors(show, runtimeLevels, type);
  if (masters.length === 0) return undefined;
  const factors = new Float64Array(plan.fixtures.length).fill(1);
  for (const { master, factor } of masters) {
    for (const id of masterFixtureSet(show, master)) {
      const fixture = plan.byId.get(id);
      if (fixture !== undefined) factors[fixture] = (factors[fixture] as number) * factor;
    }
  }
  return factors;
}

/** What grand and intensity masters let through of each fixture's light. */
export function lightScales(show: Show, runtimeLevels: RuntimeLevels, plan: Plan): Float64Array {
  const scales = new Float64Array(plan.fixtures.length);
  const intensity = fixtureFactors(show, runtimeLevels, plan, 'intensity');
  const grand = masterFactors(show, runtimeLevels, 'grand').map(({ master, factor }) => ({
    excluded: masterFixtureSet(show, master, true),
    factor,
  }));
  for (const [fixture, { id }] of plan.fixtures.entries()) {
    let product = 1;
    for (const { excluded, factor } of grand) if (!excluded.has(id)) product *= factor;
    scales[fixture] = (show.grandMaster / 100) * (intensity ? (intensity[fixture] as number) : 1) * product;
  }
  return scales;
}
