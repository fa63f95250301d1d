// What the thread that hears an audio input is asked for, and what it says.

import type { LtcFrame } from './ltc';

/** `music` is sound for the tempo detector. */
type AudioTask = 'timecode' | 'level' | 'music';

export interface AudioInputOrder {
  /** Counted from 1; "sum" mixes the first two. */
  channel: number | 'sum';
  task: AudioTask;
}

/** One who listens to the input, from now on or, without an order, no longer. */
export interface AudioInputRequest {
  id: number;
  order?: AudioInputOrder;
}

export interface AudioInputMessage {
  /** 0 to 1. */
  level?: number;
  frames?: LtcFrame[];
  music?: Float32Array<ArrayBuffer>;
}

/** To the listener with this id. */
export interface AudioInputAnswer extends AudioInputMessage {
  id: number;
}

/** Samples a second of the music. The beat needs no more. */
export const MUSIC_RATE = 6000;
