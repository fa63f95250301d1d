import type { SongBeats } from './song-beats';

/** A whole song, for the thread that reads it. */
export interface SongOrder {
  channels: Float32Array<ArrayBuffer>[];
  sampleRate: number;
  findsBeats: boolean;
}

/** One after the other, as they are found. */
export interface SongAnswer {
  peaks?: Uint8Array<ArrayBuffer>;
  /** Null where nothing beats. */
  beats?: SongBeats | null;
}
