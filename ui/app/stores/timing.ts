import type { OverlapDirection } from '../../../domain/records/palettes';

/** The live timing of the top bar, shared by all windows. */
export interface TimingState {
  /** Seconds, 0 to 60. */
  fadeTime: number;
  /** Seconds between fixtures, 0 to 10. */
  fixtureOffset: number;
  overlapDirection: OverlapDirection;
  effectBpm: number;
}
