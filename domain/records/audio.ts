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

export interface AudioBeat {
  /** Seconds. */
  time: number;
  /** Within its bar, from 1. */
  beat: number;
}

/** A part of a song. One without an end lasts until the next. */
export interface AudioSection {
  id: string;
  name: string;
  /** Seconds. */
  start: number;
  end?: number;
}

export interface AudioMarker {
  id: string;
  name: string;
  /** Seconds. */
  time: number;
}

export interface AudioAnalysis {
  bpm?: number;
  /** Seconds until the first bar begins. */
  beatOffset?: number;
  beatsPerBar: number;
  /** As they were found. Without them beats and bars are as even as the tempo. */
  beats: AudioBeat[];
  sections: AudioSection[];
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
  markers: AudioMarker[];
  [key: string]: unknown;
}
