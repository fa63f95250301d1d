export interface AudioAsset {
  name?: string;
  storageMode?: 'embedded' | 'referenced' | 'managed';
  dataUrl?: string;
  /** Only while the application runs. */
  runtimeDataUrl?: string;
  path?: string;
  duration?: number;
  missing?: boolean;
  [key: string]: unknown;
}

/** The audio track of a cue list. */
export interface AudioTimeline {
  asset?: AudioAsset;
  waveform?: unknown;
  settings?: {
    snapMode?: string;
    snapThreshold?: number;
    quantiseDivision?: number;
    muted?: boolean;
    runWithTimecode?: boolean;
    [key: string]: unknown;
  };
  analysis?: { bpm?: number; beatsPerBar?: number; beats?: unknown[]; sections?: unknown[]; [key: string]: unknown };
  markers?: unknown[];
  [key: string]: unknown;
}
