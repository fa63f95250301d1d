import type { RuntimeLevels } from '../../../domain/records/playback';

export interface PlaybackState {
  levels: RuntimeLevels;
  /** Corrections that keep effects and pixel layers from jumping when their speed changes. */
  effectPhaseOffsets: Record<string, number>;
  layerPhaseOffsets: Record<string, number>;
  activePageId: string;
  selectedPlaybackId: string | null;
  selectedCueListId: string | null;
}
