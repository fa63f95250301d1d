import type { LevelChannel } from '../../../domain/playback/levels';
import type { RuntimeLevels } from '../../../domain/playback/records';

/** Which executor holds a channel of a playback. */
export interface ExecutorLink {
  executorId: string;
  playbackId: string;
  channel: LevelChannel;
  /** Seconds. */
  fadeOut: number;
}

export interface PlaybackState {
  levels: RuntimeLevels;
  /** By playback id and channel, joined by a colon. */
  executorLinks: Record<string, ExecutorLink>;
  /** Corrections that keep effects and pixel layers from jumping when their speed changes. */
  effectPhaseOffsets: Record<string, number>;
  layerPhaseOffsets: Record<string, number>;
  activePageId: string;
  selectedPlaybackId: string | null;
  selectedCueListId: string | null;
  buskRecordingCueListId: string | null;
}
