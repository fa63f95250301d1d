/*
 * Holds the handles of the playback pages, the executors and the masters, joined to each other by
 * ids alone. A handle names its page, what is assigned to it and its executors, and an executor
 * names a handle in turn. Stored levels are part of the show, while live ones lie in a separate
 * record with the playback id as key.
 */
import type { ColourMode, FaderMode, Priority } from './cues';

export interface PlaybackPage {
  id: string;
  number: number;
  name: string;
}

export type PlaybackAssignment = 'empty' | 'cue' | 'chase' | 'cue-list' | 'macro' | 'master';

/** One handle of a playback page. */
export interface Playback {
  id: string;
  pageId: string;
  handleNumber: number;
  label: string;
  colour: string;
  level: number;
  flashLevel?: number;
  active: boolean;
  /** A locked handle shows on every page. */
  locked: boolean;
  priority: Priority;
  faderMode: FaderMode;
  colourMode: ColourMode;
  faderFadeIn: number;
  faderFadeOut: number;
  flashFadeIn: number;
  flashFadeOut: number;
  timedFlashFadeIn: number;
  timedFlashFadeOut: number;
  timedFlashDuration: number;
  releaseCueListOnFaderZero: boolean;
  assignedType: PlaybackAssignment;
  /**
   * Has a meaning only together with `assignedType`, which tells the kind of record that the id
   * belongs to; change both in one step.
   */
  assignedId?: string;
  pixelMapperPaletteId?: string;
  masterMin?: number;
  masterMax?: number;
  activatedAt: number;
  keyProfile: { select: string; flash: string; swop: string };
  buttonDrawingId?: string;
  hideButtonText?: boolean;
  faderExecutorId?: string;
  flashExecutorId?: string;
}

/**
 * The link runs both ways: this record has a `playbackId`, and a handle has executor ids. Deleting
 * either one leaves ids behind in the other unless they are cleared too.
 */
export interface Executor {
  id: string;
  number: number;
  name: string;
  playbackId: string;
  clearOtherExecutors?: boolean;
  action: 'flash' | 'timed-flash' | 'toggle';
  fadeIn: number;
  fadeOut: number;
  timedDuration: number;
  buttonDrawingId?: string;
  updatedAt: number;
}

export type MasterType = 'intensity' | 'speed' | 'size' | 'colour' | 'grand';

interface ColourTransition {
  fromPaletteId?: string;
  toPaletteId?: string;
  /** Seconds since 1970. */
  startedAt: number;
  duration: number;
}

export interface Master {
  id: string;
  number: number;
  name: string;
  /**
   * Sets the range of `level`: 150 fits a speed master only, so a change of type can leave the
   * stored level out of range.
   */
  type: MasterType;
  /** 0 to 200 for speed masters, to 100 for the others. */
  level?: number;
  activatedAt?: number;
  fixtureIds: string[];
  groupIds: string[];
  pixelLayerIds: string[];
  excludedFixtureIds: string[];
  excludedGroupIds: string[];
  colourPaletteId?: string;
  colourTransition?: ColourTransition;
  bpm: number;
  updatedAt: number;
}

/** Live levels by playback id, kept apart from the show: they replace the handle's stored ones. */
export type RuntimeLevels = Record<string, { fader?: number; flash?: number }>;
