import { hexToRgbPercent } from '../core/colour';
import { fixtureBreakAddress } from '../fixtures/break-address';
import type { Personality } from '../records/fixture-types';
import type { DmxFrame } from '../records/light';
import type { Fixture, FixtureVisualiserSettings } from '../records/patch';
import type { FixtureBeam } from './beam-sources';
import { createLampReader, linearShare } from './lamp-reader';
import {
  type GoboNumbers,
  type LampReader,
  lampCellCount,
  lampCellValueCount,
  lampUse,
  lampValue,
  lampValueCount,
} from './lamp-values';
import { normaliseFixtureVisualiserSettings } from './visualiser-settings';

/** One row of lamp values: a fixture, or with a beam that emitter alone. */
export interface RigLamp {
  fixture: Fixture;
  personality: Personality;
  beam?: FixtureBeam;
}

interface Lamp {
  reader: LampReader;
  settings: FixtureVisualiserSettings | undefined;
  /** Where in `bytes` its channels are kept. */
  start: number;
  spans: readonly Span[];
}

/** Channels of one universe that belong together. */
interface Span {
  universe: number;
  /** Index of the first in the universe's frame. */
  from: number;
  /** Index of the first in the lamp's own bytes. */
  start: number;
  length: number;
}

/** What all lamps of a stage do. Only lamps whose channels changed are read again. */
export class RigReader {
  /** `lampValueCount` numbers for each lamp, in the order given. */
  readonly values: Float32Array;
  /** `lampCellValueCount` numbers for each lamp. */
  readonly cells: Float32Array;
  /** Cells of each lamp; 0 for one without. */
  readonly cellCounts: Uint8Array;
  /** Places of the lamps that the last reading changed. Only the first `changedCount` entries count. */
  readonly changed: Uint32Array;
  changedCount = 0;
  /** Of each lamp what the last reading changed, as `lampUse`. */
  readonly changes: Uint8Array;
  private readonly lamps: readonly Lamp[];
  /** The channels of all lamps as they were last read, so that a changed one is found by comparing. */
  private readonly bytes: Uint8Array;
  private readonly frames = new Map<number, Uint8Array>();
  private isNew = true;

  constructor(lamps: readonly RigLamp[], gobos: GoboNumbers) {
    const readers = new Map<Personality | FixtureBeam, LampReader>();
    let size = 0;
    this.lamps = lamps.map(({ fixture, personality, beam }) => {
      const reader = readers.get(beam ?? personality) ?? createLampReader(personality, gobos, beam);
      readers.set(beam ?? personality, reader);
      const start = size;
      size += reader.home.length;
      const settings = normaliseFixtureVisualiserSettings(fixture.visualiserSettings);
      return { reader, settings, start, spans: spansOf(fixture, reader) };
    });
    this.bytes = new Uint8Array(size);
    for (const { reader, start } of this.lamps) this.bytes.set(reader.home, start);
    this.values = new Float32Array(lamps.length * lampValueCount);
    this.cells = new Float32Array(lamps.length * lampCellValueCount);
    this.cellCounts = Uint8Array.from(this.lamps, ({ reader }) => reader.cellCount);
    this.changed = new Uint32Array(lamps.length);
    this.changes = new Uint8Array(lamps.length);
  }

  /** Takes the frames of a moment; gives the number of lamps that changed. The first time, all do. */
  read(frames: readonly DmxFrame[]): number {
    this.frames.clear();
    for (const { universe, channels } of frames) this.frames.set(universe, channels);
    this.changedCount = 0;
    for (let place = 0; place < this.lamps.length; place++) {
      const lamp = this.lamps[place] as Lamp;
      const changes = this.copyChannels(lamp) | (this.isNew ? lampUse.light : 0);
      this.changes[place] = changes;
      if (changes === 0) continue;
      if (changes === lampUse.way) lamp.reader.readWay(this.bytes, lamp.start, this.values, place * lampValueCount);
      else this.readLamp(lamp, place);
      this.changed[this.changedCount] = place;
      this.changedCount += 1;
    }
    this.isNew = false;
    return this.changedCount;
  }

  /** Answers what those that have another value now have a say in. */
  private copyChannels({ reader: { uses }, spans, start }: Lamp): number {
    const { bytes } = this;
    let changes = 0;
    for (const span of spans) {
      const channels = this.frames.get(span.universe);
      if (!channels) continue;
      const own = start + span.start;
      for (let index = 0; index < span.length; index++) {
        const value = channels[span.from + index] as number;
        if (bytes[own + index] === value) continue;
        bytes[own + index] = value;
        changes |= uses[span.start + index] as number;
      }
    }
    return changes;
  }

  private readLamp({ reader, settings, start }: Lamp, place: number): void {
    const { values, cells } = this;
    const row = place * lampValueCount;
    reader.read(this.bytes, start, values, row, cells, place * lampCellValueCount);
    if (!settings) return;
    const { beamAngle, focus, intensityScale = 100, gel } = settings;
    if (beamAngle !== undefined && !reader.hasZoom) values[row + lampValue.zoom] = beamAngle;
    if (focus !== undefined && !reader.hasFocus) values[row + lampValue.focus] = focus / 100;
    if (intensityScale === 100 && !gel) return;
    const { red, green, blue } = gel ? hexToRgbPercent(gel.colour) : { red: 100, green: 100, blue: 100 };
    const scale = intensityScale / 100;
    const filter = [linearShare(red / 100), linearShare(green / 100), linearShare(blue / 100)];
    filter.forEach((share, channel) => {
      scaleAt(values, row + lampValue.red + channel, share);
      for (let cell = 0; cell < lampCellCount; cell++) {
        scaleAt(cells, place * lampCellValueCount + cell * 4 + channel, share * scale);
      }
    });
    scaleAt(values, row + lampValue.intensity, scale);
  }
}

function scaleAt(numbers: Float32Array, index: number, factor: number): void {
  numbers[index] = (numbers[index] ?? 0) * factor;
}

/** Channels past the end of their universe, and DMX breaks that are not patched, stay at home. */
function spansOf(fixture: Fixture, { breaks }: LampReader): Span[] {
  let start = 0;
  return breaks.flatMap(({ dmxBreak, length }): Span[] => {
    const own = start;
    start += length;
    const place = fixtureBreakAddress(fixture, dmxBreak);
    if (!place || !(place.address >= 1)) return [];
    const from = place.address - 1;
    return [{ universe: place.universe, from, start: own, length: Math.min(length, Math.max(0, 512 - from)) }];
  });
}
