export interface AudioAsset {
  name?: string;
  storageMode?: 'embedded' | 'referenced' | 'managed';
  dataUrl?: string;
  /** Only while the application runs. */
  runtimeDataUrl?: string;
  path?: string;
  /** Seconds. */
  duration?: number;
  missing?: boolean;
  [key: string]: unknown;
}

export interface AudioTimelineSettings {
  snapMode: string;
  /** Seconds. */
  snapThreshold: number;
  quantiseDivision: number;
  muted?: boolean;
  runWithTimecode?: boolean;
  expanded?: boolean;
  [key: string]: unknown;
}

export interface AudioAnalysis {
  bpm?: number;
  beatsPerBar: number;
  beats: unknown[];
  sections: unknown[];
  [key: string]: unknown;
}

/** The audio track of a cue list. */
export interface AudioTimeline {
  asset?: AudioAsset;
  /** Seconds by which timecode from outside is ahead of the music. */
  timecodeOffset?: number;
  /** Drawn again from the audio whenever a show opens. */
  waveform?: unknown;
  settings: AudioTimelineSettings;
  analysis: AudioAnalysis;
  markers: unknown[];
  [key: string]: unknown;
}
