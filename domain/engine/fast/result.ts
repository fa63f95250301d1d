import { memoised } from '../../core/identity';
import { createRecord } from '../../core/maps';
import { unset } from '../../programmer/released';
import type {
  AddressConflict,
  ChannelSource,
  DmxFrame,
  EngineResult,
  PositionValues,
  Standing,
  ValueMap,
} from '../../records/light';
import type { Show } from '../../records/show';
import { showIndex } from '../../show/show-index';
import { type MacroChannel, macroSource } from '../fixture-macros';
import { held, inherited, type Label, nobody } from './labels';
import { findSlot, findTarget, forEachSlot, nameOfSlot, type Plan } from './plan';
import type { ShowPlanner } from './planned-show';
import { ResultMemory } from './result-memory';
import { type ChannelWrite, chosenWrite, withFixtureValues, writtenPercent, writtenSlot } from './writer';

/** The targets of one start of an effect, in the order of their phases. */
export interface PhaseTargets {
  /** The text that their phase keys begin with. */
  key: string;
  targets: readonly string[];
}

export interface ResultContents {
  show: Show;
  plan: Plan;
  planner: ShowPlanner;
  labels: readonly Label[];
  memory: ResultMemory;
  macros: readonly MacroChannel[];
  phaseSets: readonly PhaseTargets[];
}

/**
 * A result as the fast engine leaves it: numbers in a block of memory. Words and records are made when somebody reads
 * them. Once its block has gone back to the worker, a result answers with what the newest one holds; copy whatever must
 * last longer.
 */
export class BlockResult implements EngineResult {
  private madeFrames?: { contents: ResultContents; frames: DmxFrame[] };

  constructor(
    private readonly own: ResultContents,
    private readonly newest?: () => ResultContents,
  ) {}

  get contents(): ResultContents {
    return this.own.memory.isGone && this.newest ? this.newest() : this.own;
  }

  get frames(): readonly DmxFrame[] {
    const { contents } = this;
    if (this.madeFrames?.contents !== contents) {
      const frames = contents.show.dmxUniverses.map(({ universe }, place) => new BlockFrame(contents, universe, place));
      this.madeFrames = { contents, frames };
    }
    return this.madeFrames.frames;
  }

  get conflicts(): readonly AddressConflict[] {
    return showIndex(this.contents.show).addressConflicts;
  }

  get activeSources(): ValueMap {
    const { plan, memory } = this.contents;
    return valueMap(plan, (slot) => memory.value[slot] as number);
  }

  get positionBaseValues(): Record<string, PositionValues> {
    const { plan, memory } = this.contents;
    const bases = new Map(Array.from(plan.positions, (slot, place) => [slot, memory.positions[place] as number]));
    return valueMap(plan, (slot) => bases.get(slot) ?? Number.NaN) as Record<string, PositionValues>;
  }

  get valuesBeforeOptions(): ValueMap {
    const { show, plan, planner, memory } = this.contents;
    const { fixtures, touched } = planner.options(show, plan);
    const before = new Map(Array.from(touched, (slot, place) => [slot, memory.beforeOptions[place] as number]));
    return valueMap(plan, (slot) => {
      if (!fixtures.has(plan.fixtureOf[slot] as number)) return Number.NaN;
      return before.get(slot) ?? (memory.value[slot] as number);
    });
  }

  /** Where the targets of running effects stand, by the texts of `effectPhaseKey`. */
  get effectPhases(): Map<string, { phase: number; speedScale: number }> {
    const { memory, phaseSets } = this.contents;
    const phases = new Map<string, { phase: number; speedScale: number }>();
    let row = 0;
    for (const { key, targets } of phaseSets) {
      for (const target of targets) {
        const phase = memory.phase[row] as number;
        if (!Number.isNaN(phase))
          phases.set(`${key}:${target}`, { phase, speedScale: memory.speedScale[row] as number });
        row++;
      }
    }
    return phases;
  }

  value(targetId: string, key: string): number | undefined {
    const { plan, memory } = this.contents;
    return known(memory.value[findSlot(plan, targetId, key)]);
  }

  storableValue(targetId: string, key: string): number | undefined {
    const { show, plan, planner, memory } = this.contents;
    const place = planner.options(show, plan).touched.indexOf(findSlot(plan, targetId, key));
    return place < 0 ? this.value(targetId, key) : known(memory.beforeOptions[place]);
  }

  positionBase(targetId: string): PositionValues | undefined {
    const { plan, memory } = this.contents;
    const base: PositionValues = {};
    for (const key of ['pan', 'tilt'] as const) {
      const place = plan.positions.indexOf(findSlot(plan, targetId, key));
      const value = known(memory.positions[place]);
      if (value !== undefined) base[key] = value;
    }
    return base.pan === undefined && base.tilt === undefined ? undefined : base;
  }

  source(universe: number, address: number): ChannelSource | undefined {
    const { contents } = this;
    const frame = contents.show.dmxUniverses.findIndex((candidate) => candidate.universe === universe);
    if (frame < 0 || address < 1 || address > 512) return undefined;
    return channelSources(contents, frame, address)[address];
  }

  keepStanding(): Standing {
    return standingOf(this.contents);
  }
}

/** Made once for each result: many steps to undo leave the light as it is. */
const standingOf = memoised((contents: ResultContents): Standing => {
  const { plan, labels } = contents;
  const memory = new ResultMemory(contents.memory.sizes, contents.memory.buffer.slice(0));
  const result = new BlockResult({ ...contents, memory });
  const standsAt = (targetId: string, key: string, by: number) => {
    // A cell follows its fixture again, and the white of a dimmer goes with the dimmer.
    const isOwn = by === held || (!(by & inherited) && labels[by]?.valueSource !== undefined);
    if (!isOwn) return unset;
    const base = key === 'pan' || key === 'tilt' ? result.positionBase(targetId)?.[key] : undefined;
    return base ?? result.storableValue(targetId, key) ?? unset;
  };
  return (targetId, key) => {
    const place = findTarget(plan, targetId)?.fixture ?? -1;
    const id = plan.fixtures[place]?.id;
    const cells = id === targetId ? plan.types[place]?.units.map(({ unit }) => id + unit.suffix) : undefined;
    return (cells ?? [targetId]).flatMap((each) => {
      const slot = findSlot(plan, each, key);
      return slot < 0 ? [] : { targetId: each, key, value: standsAt(each, key, memory.source[slot] as number) };
    });
  };
});

function known(value: number | undefined): number | undefined {
  return value === undefined || Number.isNaN(value) ? undefined : value;
}

class BlockFrame implements DmxFrame {
  readonly channels: Uint8Array;
  private made?: Record<number, ChannelSource>;

  constructor(
    private readonly contents: ResultContents,
    readonly universe: number,
    private readonly place: number,
  ) {
    const { buffer, byteOffset } = contents.memory.channels;
    // A page does this for every universe of every result: `subarray` would take four times as long.
    this.channels = new Uint8Array(buffer, byteOffset + place * 512, 512);
  }

  get sources(): Record<number, ChannelSource> {
    this.made ??= channelSources(this.contents, this.place);
    return this.made;
  }
}

function valueMap(plan: Plan, read: (slot: number) => number): ValueMap {
  const map: ValueMap = createRecord();
  forEachSlot(plan, (slot, targetId, key) => {
    const value = read(slot);
    if (Number.isNaN(value)) return;
    map[targetId] ??= createRecord<number>();
    (map[targetId] as Record<string, number>)[key] = value;
  });
  return map;
}

/** Who drives the channels of one frame, or a single one of them, by address. */
function channelSources(contents: ResultContents, frame: number, only?: number): Record<number, ChannelSource> {
  const { show, plan, planner, memory, macros } = contents;
  const { value, source } = memory;
  const writer = planner.writer(show, plan);
  const first = frame * 512;
  const isWanted = (channel: number) =>
    only === undefined ? channel >= first && channel < first + 512 : channel === first + only - 1;
  const sources = createRecord<ChannelSource>();
  const put = (channel: number, write: Pick<ChannelWrite, 'slot'>, percent: () => number) => {
    if (isWanted(channel)) sources[channel - first + 1] = sourceOfSlot(contents, write.slot, percent);
  };
  withFixtureValues(plan, value, source, () => {
    const percentOf = (write: ChannelWrite) => writtenPercent(write, value, memory.scales, show.blackout);
    for (let channel = first; channel < first + 512; channel++) {
      const slot = writer.owner[channel] as number;
      if (slot >= 0) put(channel, { slot }, () => value[slot] as number);
    }
    const { light } = writer;
    for (let place = 0; place < light.slot.length; place++) {
      const channel = light.channel[place] as number;
      if (!isWanted(channel)) continue;
      const write = {
        slot: light.slot[place] as number,
        fixture: light.fixture[place] as number,
        kind: light.kind[place] as ChannelWrite['kind'],
        dimmer: light.dimmer[place] as number,
        bits: 8,
        channels: new Int32Array(0),
      };
      put(channel, write, () => percentOf(write));
    }
    let start = 0;
    for (let place = 0; place < writer.shared.channel.length; place++) {
      const end = writer.shared.ends[place] as number;
      const channel = writer.shared.channel[place] as number;
      if (isWanted(channel)) {
        const slot = writtenSlot(writer.shared.slot, start, end, source);
        put(channel, { slot }, () => value[slot] as number);
      }
      start = end;
    }
    const chosen = writer.choices.map((choice) => chosenWrite(choice, source));
    for (const write of [...writer.others, ...chosen]) {
      for (const channel of write.channels) put(channel, write, () => percentOf(write));
    }
  });
  for (const macro of macros) {
    if (macro.universe === writer.universes[frame]) sources[macro.address] = macroSource(macro);
  }
  return sources;
}

/** A driven channel tells its value as it was set; one at home tells what leaves on the wire. */
function sourceOfSlot({ plan, labels, memory }: ResultContents, slot: number, percent: () => number): ChannelSource {
  const by = memory.source[slot] as number;
  const { targetId, key } = nameOfSlot(plan, slot);
  const fixtureId = plan.fixtures[plan.fixtureOf[slot] as number]?.id ?? '';
  if (by === nobody) {
    const value = percent();
    return { fixtureId, attribute: key, source: 'Home', valueSource: 'Home', valueGenerator: 'Default', value };
  }
  const { source, valueSource, valueGenerator } = labels[by & ~inherited] as Label;
  return {
    fixtureId: by & inherited ? fixtureId : targetId,
    attribute: key,
    source,
    valueSource,
    valueGenerator,
    value: memory.value[slot] as number,
  };
}
