import type { CueListMode, FrameRate, ShowCue, ShowCueSong, TimecodeClock, TimecodeSource } from '../records/cues';
import type { AttributeFamily, AttributeGroup } from '../records/fixture-types';
import type { ChannelSource } from '../records/light';
import type { DmxBreakPatch, Fixture, FixtureAttributeOption } from '../records/patch';
import type { Playback, PlaybackPage } from '../records/playback';
import type { TouchedLight } from './phone-light';

// All that a phone knows of the desk: one record, in which texts are ready to be shown, levels are percentages, and lists
// stand in the order in which the phone shows them.

interface Named {
  id: string;
  name: string;
}

export interface RemoteSegment extends Named {
  layoutX: number;
  layoutY: number;
  programmed: boolean;
}

export interface RemoteFixture
  extends Pick<Fixture, 'id' | 'fixtureNumber' | 'name' | 'manufacturer' | 'model' | 'universe' | 'address'> {
  selected: boolean;
  /** "3. Front wash". */
  groupNames: string[];
  mode: string;
  dmxChannelCount: number;
  /** Breaks 2 and up. */
  dmxBreaks: Record<string, DmxBreakPatch>;
  dmxBreakFootprints: Record<string, number>;
  fixtureMacros: Named[];
  runningFixtureMacro: string | null;
  /** Its light. */
  value: number;
  attributeValues: Record<string, number>;
  /** It has pan or tilt. */
  hasPosition: boolean;
  swapPanTilt: boolean;
  fixtureFrozen: boolean;
  attributeOptions: Record<string, FixtureAttributeOption>;
  typeColour: string;
  locationId?: string;
  locationName: string;
  /** Empty where it hangs on no truss. */
  trussChordName: string;
  selectedSegmentIds: string[];
  wholeFixtureSelected: boolean;
  cellLayoutBounds: { minX: number; minY: number; width: number; height: number };
  segments: RemoteSegment[];
}

export interface RemoteGroup extends Named {
  number: number;
  /** Fixtures and cells. */
  fixtureIds: string[];
  buttonImageUrl?: string;
  selected: boolean;
}

/** Hex text, and the animation wheel that a value stands for. */
interface RemoteLook {
  colour?: string;
  animationImageUrl?: string;
  animationViewBox?: string;
}

export interface RemotePreset extends RemoteLook {
  label: string;
  value: number;
}

export interface RemoteChannelFunction {
  label: string;
  value?: number;
  min: number;
  max: number;
  /** The attribute that must lie in `modeMin`..`modeMax` for this function to apply. */
  modeMasterKey?: string;
  modeMin?: number;
  modeMax?: number;
  channelSets: RemotePreset[];
}

export interface RemoteAttribute {
  key: string;
  name: string;
  group: AttributeGroup;
  bank: AttributeFamily;
  /** Of the first fixture that has it. */
  value: number;
  /** Others have another value. */
  mixed: boolean;
  programmed: boolean;
  defaultValue: number;
  min: number;
  max: number;
  presets: RemotePreset[];
  channelFunctions: RemoteChannelFunction[];
}

export interface RemotePlayback
  extends Pick<Playback, 'id' | 'handleNumber' | 'label' | 'colour' | 'assignedType' | 'pageId' | 'locked'> {
  buttonImageUrl?: string;
  hideButtonText: boolean;
  level: number;
  /** What it makes of its master, which has a scale of its own. */
  masterLevel?: number;
  active: boolean;
  /** Only where it plays a cue list. */
  cueListWindow?: {
    previousCue: string;
    currentCue: string;
    nextCue: string;
    boundaryBefore?: 'current' | 'next';
    active: boolean;
  };
}

export interface RemoteAudioTimeline {
  name: string;
  /** Seconds. */
  duration: number;
  currentTime: number;
  running: boolean;
  muted: boolean;
  runWithTimecode: boolean;
  bpm?: number;
  missing?: boolean;
}

export interface RemoteCueList extends Named {
  number: number;
  mode: CueListMode;
  active: boolean;
  paused: boolean;
  timecodeSource: TimecodeSource;
  timecodeClockId?: string;
  /** Empty while it does not run. */
  currentCue: string;
  /** Empty when there is none. */
  nextCue: string;
  /** The number of the playback that keeps it dark. */
  loweredHandle?: number;
  audioTimeline?: RemoteAudioTimeline;
  steps: { id: string; number: number; name: string }[];
}

export interface RemoteSong extends ShowCueSong {
  /** "HH:MM:SS:FF", as the other times of a show cue. */
  startLabel: string;
  resolvedDuration?: number;
  /** Its cue list is not in the show. */
  missing: boolean;
}

export interface RemoteShowCue extends Pick<ShowCue, 'id' | 'name' | 'timecodeSource' | 'playbackMode' | 'running'> {
  frameRate: FrameRate;
  position: number;
  waiting: boolean;
  masterTime: string;
  localTime: string;
  currentSong: string;
  nextSong: string;
  currentCue: string;
  songs: RemoteSong[];
}

export interface RemoteUniverse {
  universe: number;
  /** How many of its channels are above 0. */
  activeChannels: number;
  /** 512 numbers, 0..255. */
  channels: number[];
  /** By address, 1..512; nothing for channels that nobody drives. */
  sources: Record<string, ChannelSource>;
}

export interface MavrinStateSnapshot {
  showName: string;
  interfaceLocked: boolean;
  desktopName: string;
  grandMaster: number;
  blackout: boolean;
  freezeOutput: boolean;
  /** What phones set is kept off the stage. */
  blind: boolean;
  outputStatus: string;
  /** Universes with lamps whose light goes nowhere. */
  unsentUniverses: readonly number[];
  activePageId: string;
  fixtures: RemoteFixture[];
  locations: Named[];
  groups: RemoteGroup[];
  /** Of the highlighted fixture, else of the selected ones. */
  availableAttributes: RemoteAttribute[];
  playbackPages: PlaybackPage[];
  playbacks: RemotePlayback[];
  cueLists: RemoteCueList[];
  timecodeClocks: Pick<TimecodeClock, 'id' | 'name' | 'source' | 'listening'>[];
  macros: (Named & { number: number; mode: string })[];
  showCues: RemoteShowCue[];
  /** In the order of selection. */
  selectedFixtureIds: string[];
  highlightedFixtureId: string | null;
  /** How many lamps the programmer holds that are not selected. */
  heldBesides: number;
  /** Somebody has set a position of the selected ones, and Locate would replace it. */
  losesPosition: boolean;
  /** The id of the phone that has chosen them; null when it was the desk. */
  choosingPhone: string | null;
  clearedLight: TouchedLight;
  changedLight: TouchedLight;
  /** Which of the chosen lamps stay brighter than their hand wants, and what holds them. */
  heldLevels?: string;
  /** The values of `availableAttributes` by their keys. */
  programmerAverage: Record<string, number>;
  universes: RemoteUniverse[];
}
