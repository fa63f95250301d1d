import type {
  CueListDirection,
  CueListMode,
  FollowMode,
  Priority,
  ReleaseBehaviour,
  TimecodeSource,
  TimingCurve,
  TrackingMode,
} from '../records/cues';

// What there is to choose for cues and cue lists, in the order in which the operator sees it. `labelFromId` gives the
// words.

export const cueFollowModes: readonly FollowMode[] = [
  'wait-for-go',
  'auto-follow',
  'with-previous',
  'after-previous',
  'timecode',
];
export const cueTrackingModes: readonly TrackingMode[] = [
  'state',
  'track',
  'cue-only',
  'block',
  'solo',
  'solo-excluding-shapes',
];
export const cueListDirections: readonly CueListDirection[] = ['forward', 'reverse', 'bounce'];
export const cueListModes: readonly CueListMode[] = ['manual', 'timed', 'timecode', 'chase', 'step'];
export const releaseBehaviours: readonly ReleaseBehaviour[] = ['immediate', 'timed', 'preserve', 'restore-previous'];
export const timecodeSources: readonly TimecodeSource[] = ['internal', 'ltc', 'mtc', 'artnet'];
export const fadeCurves: readonly TimingCurve[] = ['linear', 'ease-in', 'ease-out', 'ease-in-out', 'step'];
export const priorities: readonly Priority[] = ['low', 'normal', 'high', 'programmer', 'very-high'];
