import type { AudioTimeline } from './audio';
import type { EffectInstance } from './effects';
import type { PixelMapperSnapshot } from './pixel-mapper';

export type Priority = 'low' | 'normal' | 'high' | 'programmer' | 'very-high';
export type FaderMode = 'normal' | 'fade-to-fader';
export type ColourMode = 'add' | 'replace';
export type TimingCurve = 'linear' | 'ease-in' | 'ease-out' | 'ease-in-out' | 'step';

/** Seconds. */
export interface ValueTiming {
  fadeTime?: number;
  delayTime?: number;
  fadeOutTime?: number;
  delayOutTime?: number;
  curve?: TimingCurve;
}

export interface CueValue {
  /** Percent. */
  value: number;
  /** The palette that the value came from; the palette's value is what plays. */
  paletteId?: string;
  timing?: ValueTiming;
}

/** Target id (fixture, or fixture.cell) to attribute key to value. Built without a prototype: the keys come from files. */
export type CueValues = Record<string, Record<string, CueValue>>;

export interface PlaybackReference {
  playbackId: string;
  level: number;
  cueListStepId?: string;
}

export type RecordMode = 'channel' | 'fixture' | 'stage';

export interface Cue {
  id: string;
  number: number;
  name: string;
  recordMode: RecordMode;
  values: CueValues;
  fixtureTimings: Record<string, ValueTiming>;
  effects: EffectInstance[];
  pixelMapper?: PixelMapperSnapshot;
  playbackReferences?: PlaybackReference[];
  fadeIn: number;
  fadeOut: number;
  delayIn: number;
  delayOut: number;
  priority: Priority;
  faderMode: FaderMode;
  releaseBehaviour: string;
  legend: string;
  colour: string;
}

export type FollowMode = 'wait-for-go' | 'auto-follow' | 'with-previous' | 'after-previous' | 'timecode';
export type TrackingMode = 'state' | 'track' | 'cue-only' | 'block' | 'solo' | 'solo-excluding-shapes';

export interface CueListStep {
  id: string;
  cue: Cue;
  label: string;
  notes: string;
  tags: string[];
  followMode: FollowMode;
  trackingMode: TrackingMode;
  fadeTime: number;
  delayTime: number;
  followTime: number;
  waitTime: number;
  linkStepId?: string;
  timecodeStart?: number;
  timecodeEnd?: number;
  mark: boolean;
  release: boolean;
}

export type ReleaseBehaviour = 'immediate' | 'timed' | 'preserve' | 'restore-previous';
export type TimecodeSource = 'internal' | 'ltc' | 'mtc' | 'artnet';
export type FrameRate = 24 | 25 | 29.97 | 30;
export type CueListMode = 'manual' | 'timed' | 'timecode' | 'chase' | 'step';
export type CueListDirection = 'forward' | 'reverse' | 'bounce';

export interface CueListReleaseState {
  behaviour: ReleaseBehaviour;
  /** -1 once that step is deleted. */
  stepIndex: number;
  startedAt: number;
  /** Seconds; 0 unless the behaviour is timed. */
  duration: number;
}

/** The song clock that a show cue puts on a cue list. */
export interface ShowCuePlayback {
  showCueId: string;
  songId: string;
  localTime: number;
  anchoredAt: number;
  running: boolean;
  source: TimecodeSource;
}

export interface CueList {
  id: string;
  number: number;
  name: string;
  description: string;
  notes: string;
  tags: string[];
  steps: CueListStep[];
  moveInDark: 'off' | 'disabled' | 'early' | 'late';
  mode: CueListMode;
  direction: CueListDirection;
  releaseBehaviour: ReleaseBehaviour;
  priority: Priority;
  faderMode: FaderMode;
  loop: boolean;
  loopCount: number;
  autoReset: boolean;
  autoRelease: boolean;
  timecodeSource: TimecodeSource;
  timecodeClockId?: string;
  timecodeFrameRate: FrameRate;
  timecodeOffset: number;
  audioTimeline?: AudioTimeline;

  // What runs. Instants are milliseconds, clock positions seconds.
  currentStepIndex: number;
  nextStepIndex?: number;
  active: boolean;
  paused: boolean;
  stepStartedAt?: number;
  /** When each step last started, by step id: effects that track on keep their phase. */
  stepStarts?: Record<string, number>;
  completedLoops: number;
  timecodeStartedAt?: number;
  timecodePausedAt: number;
  timecodeRunning?: boolean;
  manualTimecodeStep?: boolean;
  timecodeLastReceivedAt?: number;
  /** A list on timecode from outside has the desk's clock until that starts anew. */
  playedByHand?: boolean;
  showCueDirectOutput?: boolean;
  showCuePlayback?: ShowCuePlayback;
  releaseState?: CueListReleaseState;
}

/** An older record: kept as loaded, never created. */
export interface Chase {
  id: string;
  name: string;
  steps: { cue: Cue }[];
}

export interface ShowCueSong {
  id: string;
  name: string;
  cueListId: string;
  masterStartTime: number;
  duration?: number;
  enabled: boolean;
  notes: string;
}

/** A song timeline over cue lists. */
export interface ShowCue {
  id: string;
  name: string;
  songs: ShowCueSong[];
  timecodeSource: TimecodeSource;
  frameRate: FrameRate;
  playbackMode: 'manual' | 'timecode';
  position: number;
  running: boolean;
  startedAt?: number;
  lastReceivedAt?: number;
  activeSongId?: string;
  armedSongId?: string;
}

/** A named timecode input. */
export interface TimecodeClock {
  id: string;
  name: string;
  source: 'ltc' | 'mtc' | 'artnet';
  inputId?: string;
  inputChannel?: number;
  senderAddress?: string;
  listening?: boolean;
}
