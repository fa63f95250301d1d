/*
 * Gathers the records of the other modules into one document. Most parts are flat lists whose
 * entries refer to each other by id, so removing an entry means looking for its id in the other
 * lists as well. Beside the lists stand the ids of what is active and the state of the whole
 * output, such as the grand master and blackout.
 */
import type { ButtonDrawing } from './button-drawings';
import type { MidiMapping } from './control';
import type { Chase, Cue, CueList, ShowCue, TimecodeClock } from './cues';
import type { EffectInstance } from './effects';
import type { Personality, PersonalityReference } from './fixture-types';
import type { SavedLayout } from './layout';
import type { Macro } from './macros';
import type { DmxUniverse, OutputDevice, StoredNetworkInterface } from './output';
import type { Group, Palette } from './palettes';
import type { Fixture, FixtureExchange, PatchLocation } from './patch';
import type { PixelMapperLayout, PixelMapperPalette, PixelMapperSettings } from './pixel-mapper';
import type { Executor, Master, Playback, PlaybackPage } from './playback';
import type { PowerSource } from './power';
import type { RigDrawings } from './rig-drawings';
import type { MvrScene, SceneObject } from './scene';
import type { VisualiserLayout, VisualiserLayoutPosition } from './visualiser';

export interface UserSetting {
  key: string;
  /**
   * Can be of any shape, so a reader has to check it before use.
   */
  value: unknown;
}

/** The one document that everything reads and edits. */
export interface Show {
  id: string;
  name: string;
  /**
   * A literal type: a document with another number has to be converted before it can pass as a
   * Show.
   */
  version: 5;
  createdAt: string;
  updatedAt: string;
  fixtures: Fixture[];
  fixtureExchanges: FixtureExchange[];
  /** Selected fixtures in the order of selection. */
  fixtureSelectionOrder: string[];
  personalities: Personality[];
  personalityReferences: PersonalityReference[];
  fixturePersonalityMode: 'references' | 'packaged';
  groups: Group[];
  buttonDrawings: ButtonDrawing[];
  palettes: Palette[];
  cues: Cue[];
  chases: Chase[];
  cueLists: CueList[];
  showCues: ShowCue[];
  macros: Macro[];
  /** The programmer's running effects. */
  effects: EffectInstance[];
  playbackPages: PlaybackPage[];
  playbacks: Playback[];
  masters: Master[];
  views: SavedLayout[];
  /**
   * Refers to an entry of `views` by id; removing that view calls for another choice here.
   */
  activeViewId: string;
  displayWindowCount: number;
  executors: Executor[];
  dmxUniverseCount: number;
  dmxUniverses: DmxUniverse[];
  networkInterfaces: StoredNetworkInterface[];
  outputDevices: OutputDevice[];
  externalTriggers: unknown[];
  midiMappings: MidiMapping[];
  userSettings: UserSetting[];
  patchLocations: PatchLocation[];
  defaultPatchLocationId: string;
  /** The active layout's placements once more, for older readers. */
  visualiserLayout: Record<string, VisualiserLayoutPosition>;
  visualiserLayouts: VisualiserLayout[];
  /**
   * Tells which of `visualiserLayouts` is copied in `visualiserLayout`. Switching layouts or
   * moving a fixture in the active one has to update that copy too, or the two disagree.
   */
  activeVisualiserLayoutId: string;
  sceneObjects: SceneObject[];
  mvrScene?: MvrScene;
  powerSources: PowerSource[];
  rigDrawings: RigDrawings;
  pixelMapperLayouts: PixelMapperLayout[];
  pixelMapperPalettes: PixelMapperPalette[];
  pixelMapper: PixelMapperSettings;
  grandMaster: number;
  blackout: boolean;
  freezeOutput: boolean;
  /**
   * Optional, unlike the other lists here, so readers must cope with its absence as well as with
   * an empty list.
   */
  timecodeClocks?: TimecodeClock[];
}
