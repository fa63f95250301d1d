/** The lengths of a result's columns: all that the other side needs to find them in the block. */
export interface ResultSizes {
  slots: number;
  fixtures: number;
  positions: number;
  /** Rows of all phase sets. */
  phases: number;
  /** Slots that fixture options touch. */
  options: number;
  channels: number;
}

/** Blocks come in these steps, so that one can serve again for a result of nearly the same size. */
const blockStep = 65536;

/**
 * Everything that a result consists of, in one block of memory: it crosses from the worker to the page without being
 * copied, and goes back to be filled again.
 */
export class ResultMemory {
  readonly value: Float64Array<ArrayBuffer>;
  readonly scales: Float64Array<ArrayBuffer>;
  readonly positions: Float64Array<ArrayBuffer>;
  readonly phase: Float64Array<ArrayBuffer>;
  readonly speedScale: Float64Array<ArrayBuffer>;
  readonly beforeOptions: Float64Array<ArrayBuffer>;
  readonly source: Int32Array<ArrayBuffer>;
  readonly channels: Uint8Array<ArrayBuffer>;

  constructor(
    readonly sizes: ResultSizes,
    readonly buffer: ArrayBuffer = new ArrayBuffer(ResultMemory.byteLength(sizes)),
  ) {
    let at = 0;
    const doubles = (length: number) => {
      const column = new Float64Array(buffer, at, length);
      at += column.byteLength;
      return column;
    };
    this.value = doubles(sizes.slots);
    this.scales = doubles(sizes.fixtures);
    this.positions = doubles(sizes.positions);
    this.phase = doubles(sizes.phases);
    this.speedScale = doubles(sizes.phases);
    this.beforeOptions = doubles(sizes.options);
    this.source = new Int32Array(buffer, at, sizes.slots);
    this.channels = new Uint8Array(buffer, at + this.source.byteLength, sizes.channels);
  }

  /** True once the block has been given back. */
  get isGone(): boolean {
    return this.buffer.byteLength === 0;
  }

  static byteLength({ slots, fixtures, positions, phases, options, channels }: ResultSizes): number {
    const bytes = (slots + fixtures + positions + 2 * phases + options) * 8 + slots * 4 + channels;
    return Math.ceil(bytes / blockStep) * blockStep;
  }
}
