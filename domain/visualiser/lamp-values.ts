/**
 * What one lamp does at this moment: the place of each number in the row of its fixture. Renderers read these rows and
 * nothing else, so next to no objects are made while light moves.
 */
export const lampValue = {
  /** 0..1. */
  intensity: 0,
  /** Linear, 0..1, as the lamp shines at full. */
  red: 1,
  green: 2,
  blue: 3,
  /** Radians; 0 looks straight on. */
  pan: 4,
  tilt: 5,
  /** Full angle of the beam in degrees. */
  zoom: 6,
  /** Share of the aperture's width that is open: 1 without an iris, never 0. */
  iris: 7,
  /** 0..1. */
  focus: 8,
  frost: 9,
  /** Number of the picture in the beam, as `GoboNumbers` gives it; below 0 for none. */
  gobo: 10,
  /** Radians, and radians a second. */
  goboAngle: 11,
  goboSpeed: 12,
  goboScale: 13,
  /** In halves of the beam's width. */
  goboX: 14,
  goboY: 15,
  /** Facets; 1 without a prism. */
  prism: 16,
  prismAngle: 17,
  prismSpeed: 18,
  /** Flashes a second; 0 while the shutter stands still. A closed one makes the intensity 0. */
  strobeHz: 19,
  /** Share of each flash in which the shutter is open. */
  strobeDuty: 20,
  /** How far each end of a framing blade is in, 0..1. */
  blade1A: 21,
  blade1B: 22,
  blade2A: 23,
  blade2B: 24,
  blade3A: 25,
  blade3B: 26,
  blade4A: 27,
  blade4B: 28,
  /** Radians. */
  frameAngle: 29,
  /** 0 or 1; the reader leaves it alone. */
  selected: 30,
  /** A second picture behind the first: of another wheel, or of an animation wheel that crosses the beam. */
  gobo2: 31,
  gobo2Angle: 32,
  gobo2Speed: 33,
  /** How far the beam's middle lies from the picture's, in halves of the picture. It turns about its own middle. */
  gobo2Shift: 34,
  /** How much of the picture the beam shows: 1 for the whole width, less for a piece of an animation wheel. */
  gobo2Scale: 35,
  /** 1 while the flashes come at random moments. */
  strobeRandom: 36,
  /** How far the first picture swings to either side in radians, and how often a second. */
  goboShake: 37,
  goboShakeSpeed: 38,
} as const;

/** Numbers in the row of one lamp. */
export const lampValueCount = 40;

/** Cells of which a lamp has a colour of their own; what has more shows their means. */
export const lampCellCount = 16;

/**
 * Numbers of all cells of one lamp: linear red, green and blue, and 1 for a cell. Each is the whole light of its cell,
 * dimmers and shutter included, on the same scale as the colour times the intensity in the lamp's row, which is the
 * mean of all cells.
 */
export const lampCellValueCount = lampCellCount * 4;

/**
 * The renderer's number for the picture of a gobo; below 0 shows none. Asked once for each slot, when a reader is made.
 * A slot (from 1) whose picture nobody knows should show something all the same, and another thing than its neighbours.
 */
export type GoboNumbers = (slot: number, imageUrl?: string) => number;

/** Channels that a reader looks at. */
export interface LampChannels {
  dmxBreak: number;
  /** Up to the last channel that counts. */
  length: number;
}

/** What a byte has a say in, as a sum: where the head looks, or anything else. */
export const lampUse = { way: 1, light: 2 } as const;

/** Reads the lamps of one fixture type. Makes next to no objects while it reads. */
export interface LampReader {
  /** 0 for a lamp without cells, else how many of its `lampCellCount` cells are used. */
  readonly cellCount: number;
  /** Whether its channels say how wide the beam is, and where it is sharp. */
  readonly hasZoom: boolean;
  readonly hasFocus: boolean;
  /** How the bytes lie: the channels of each DMX break, one after the other. */
  readonly breaks: readonly LampChannels[];
  /** Bytes of a lamp at home: for channels that are not patched. */
  readonly home: Uint8Array;
  /** What each of these bytes has a say in. */
  readonly uses: Uint8Array;
  /**
   * Fills a lamp's row in `values`, and its colours in `cells`. `bytes` may be the universe itself for a fixture with a
   * single DMX break; `start` is the index of its first channel.
   */
  read(
    bytes: Uint8Array,
    start: number,
    values: Float32Array,
    valuesStart: number,
    cells: Float32Array,
    cellsStart: number,
  ): void;
  /** Fills in only where the head looks. */
  readWay(bytes: Uint8Array, start: number, values: Float32Array, valuesStart: number): void;
}
