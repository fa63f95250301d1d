import type { AudioInputDevice } from '../../app/audio-inputs';
import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';

interface AudioInputRecord extends AudioInputDevice {
  /** 0 while it is not known. */
  channelCount: number;
}

interface ClockState {
  status: string;
  /** Of the input that the clock listens to. */
  channelCount?: number;
}

/** What there is to see of the audio inputs of this window. */
interface AudioState {
  /** Absent until somebody wants to choose one. */
  inputs?: readonly AudioInputRecord[];
  /** By the id of the timecode clock. */
  clocks: Readonly<Record<string, ClockState>>;
  tempoStatus: string;
  pixelMapperStatus: string;
  pixelMapperRuns: boolean;
}

export const tempoIsOff = 'Automatic tempo detection off';

export const audioState = perApp(() =>
  createStore<AudioState>(() => ({
    clocks: {},
    tempoStatus: tempoIsOff,
    pixelMapperStatus: 'Pixel mapper audio stopped',
    pixelMapperRuns: false,
  })),
);

interface Reading {
  /** 0 to 1. */
  level?: number;
  /** The last timecode. */
  text?: string;
}

/** What changes with each frame, by the id of a clock or the name of an input. It goes into the page past React. */
export const readings = perApp(() => createStore<Readonly<Record<string, Reading>>>(() => ({})));

/** The name of the tempo detector's reading. */
export const TEMPO_INPUT = 'tempo';
