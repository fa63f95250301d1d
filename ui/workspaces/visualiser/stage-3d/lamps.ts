import type { DmxFrame } from '../../../../domain/records/light';
import { defaultBeamState } from '../../../../domain/visualiser/lamp-output';
import {
  type GoboNumbers,
  lampCellValueCount,
  lampUse,
  lampValueCount,
  lampValue as V,
} from '../../../../domain/visualiser/lamp-values';
import { type RigLamp, RigReader } from '../../../../domain/visualiser/rig-reader';
import { LampMotion } from './motion';
import { writeOutput } from './output-values';
import type { StageFixture } from './state';

/** What the lamps of a stage do: as the frames of the output say, or as the caller says for lamps without channels. */
export class StageLamps {
  /** The row of a fixture is its place in the list. Emitters that shine by themselves have theirs after all fixtures. */
  readonly values: Float32Array;
  readonly cells: Float32Array;
  /** Where the emitters of each fixture begin. */
  readonly emitterRows: readonly number[];
  /** Cells with colours of their own, row by row; 0 for a lamp without. */
  readonly cellCounts: Uint8Array;
  private readonly reader: RigReader;
  /** Of the lamps that the reader knows, in its order. */
  private readonly rows: readonly number[];
  private readonly wanted: Float32Array;
  private readonly motion: LampMotion;
  /** Nobody sees a head on its way to where it is at the beginning. */
  private hasBegun = false;

  constructor(
    private fixtures: readonly StageFixture[],
    private readonly hasEmitters: boolean,
    private readonly gobos: GoboNumbers,
  ) {
    const lamps: { row: number; lamp: RigLamp }[] = [];
    const emitterRows: number[] = [];
    let next = fixtures.length;
    for (const [row, { patched, emitters }] of fixtures.entries()) {
      if (patched) lamps.push({ row, lamp: patched });
      emitterRows.push(next);
      if (!hasEmitters) continue;
      for (const [index, { beam }] of emitters.entries()) {
        if (patched && beam) lamps.push({ row: next + index, lamp: { ...patched, beam } });
      }
      next += emitters.length;
    }
    this.emitterRows = emitterRows;
    this.rows = lamps.map(({ row }) => row);
    this.reader = new RigReader(
      lamps.map(({ lamp }) => lamp),
      gobos,
    );
    this.wanted = new Float32Array(next * lampValueCount);
    this.values = new Float32Array(next * lampValueCount);
    this.cells = new Float32Array(next * lampCellValueCount);
    this.cellCounts = new Uint8Array(next);
    for (const [place, row] of this.rows.entries()) this.cellCounts[row] = this.reader.cellCounts[place] ?? 0;
    this.motion = new LampMotion(this.values, this.wanted);
    this.showOutputs(fixtures);
  }

  /** Whether only what lamps without channels do, who is selected and where they stand has changed. */
  fits(fixtures: readonly StageFixture[], hasEmitters: boolean): boolean {
    return (
      hasEmitters === this.hasEmitters &&
      fixtures.length === this.fixtures.length &&
      fixtures.every((fixture, row) => isReadAlike(fixture, this.fixtures[row]))
    );
  }

  /** Answers whether any lamp does something else now. */
  read(frames: readonly DmxFrame[]): boolean {
    const { reader, rows } = this;
    reader.read(frames);
    for (let index = 0; index < reader.changedCount; index++) {
      const place = reader.changed[index] ?? 0;
      const row = rows[place] ?? 0;
      if (reader.changes[place] === lampUse.way) {
        this.turn(place, row);
        continue;
      }
      copy(reader.values, place, this.wanted, row, lampValueCount);
      if (this.cellCounts[row]) copy(reader.cells, place, this.cells, row, lampCellValueCount);
      this.take(row);
    }
    this.hasBegun = true;
    return reader.changedCount > 0;
  }

  /** What lamps without channels do, and who is selected. */
  showOutputs(fixtures: readonly StageFixture[]): void {
    this.fixtures = fixtures;
    for (const [row, { output = defaultBeamState, patched, emitters, selected }] of fixtures.entries()) {
      if (!patched) {
        writeOutput(output, this.gobos, this.wanted, row);
        this.take(row);
        for (const [index, emitter] of this.hasEmitters ? emitters.entries() : []) {
          const own = (this.emitterRows[row] ?? 0) + index;
          writeOutput({ ...output, ...emitter }, this.gobos, this.wanted, own);
          this.take(own);
        }
      }
      this.values[row * lampValueCount + V.selected] = selected ? 1 : 0;
    }
  }

  /** Lets heads go on towards where they are told to be. Answers whether any is still on its way. */
  move(seconds: number): boolean {
    this.motion.move(seconds);
    return this.motion.isMoving;
  }

  /** A head that only looks elsewhere. */
  private turn(place: number, row: number): void {
    const { wanted, reader } = this;
    const [from, to] = [place * lampValueCount, row * lampValueCount];
    wanted[to + V.pan] = reader.values[from + V.pan] ?? 0;
    wanted[to + V.tilt] = reader.values[from + V.tilt] ?? 0;
    this.motion.start(row);
  }

  /** Takes over what changes at once, and starts the motors for the rest. */
  private take(row: number): void {
    const start = row * lampValueCount;
    const { wanted, values } = this;
    const [pan, tilt, zoom] = [values[start + V.pan], values[start + V.tilt], values[start + V.zoom]];
    const selected = values[start + V.selected] ?? 0;
    for (let index = start; index < start + lampValueCount; index++) values[index] = wanted[index] ?? 0;
    values[start + V.selected] = selected;
    if (!this.hasBegun) return;
    values[start + V.pan] = pan ?? 0;
    values[start + V.tilt] = tilt ?? 0;
    values[start + V.zoom] = zoom ?? 0;
    this.motion.start(row);
  }
}

/** Selecting a fixture or giving it another name makes another record, and none of that is light. */
function isReadAlike(a: StageFixture, b: StageFixture | undefined): boolean {
  if (!b || a.id !== b.id || a.emitters.length !== b.emitters.length) return false;
  const [one, other] = [a.patched, b.patched];
  if (!one || !other) return one === other;
  const fields = ['universe', 'address', 'dmxBreaks', 'visualiserSettings'] as const;
  return one.personality === other.personality && fields.every((field) => one.fixture[field] === other.fixture[field]);
}

/** One row of numbers, without making an object for it. */
function copy(from: Float32Array, fromRow: number, to: Float32Array, toRow: number, count: number): void {
  for (let index = 0; index < count; index++) to[toRow * count + index] = from[fromRow * count + index] ?? 0;
}
