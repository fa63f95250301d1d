import type { Show } from '../records/show';

/** How a field goes to another thread: whole, or as a list of such records, of which only new ones travel. */
export type SentAs = 'value' | 'record' | 'cue' | 'cueList' | 'palette' | 'effect';

interface ShowField {
  /** The step of `show-file/normalise.ts` that reads it from a file: the compiler asks that step for it. */
  load: string;
  /**
   * How the engine gets it. `watched`: it calculates without it, but a change of it makes a new picture. False: the output
   * never follows it.
   */
  light: SentAs | 'watched' | false;
  /** Whether `show.property.set` may change it. Of what is `untold` those who draft macros hear nothing. */
  macros: boolean | 'untold';
}

/** What is true for each field of the show. */
export const showFields = {
  id: { load: 'basics', light: 'value', macros: false },
  name: { load: 'basics', light: 'watched', macros: true },
  version: { load: 'basics', light: 'watched', macros: false },
  createdAt: { load: 'basics', light: 'watched', macros: false },
  updatedAt: { load: 'basics', light: false, macros: false },
  fixtures: { load: 'fixtures', light: 'record', macros: true },
  fixtureExchanges: { load: 'fixtureExchanges', light: 'watched', macros: true },
  fixtureSelectionOrder: { load: 'fixtures', light: false, macros: true },
  personalities: { load: 'fixtureTypes', light: 'record', macros: true },
  personalityReferences: { load: 'fixtureTypes', light: false, macros: 'untold' },
  fixturePersonalityMode: { load: 'basics', light: false, macros: 'untold' },
  groups: { load: 'groups', light: 'record', macros: true },
  buttonDrawings: { load: 'buttonDrawings', light: false, macros: 'untold' },
  palettes: { load: 'palettes', light: 'palette', macros: true },
  cues: { load: 'cues', light: 'cue', macros: true },
  chases: { load: 'cues', light: 'watched', macros: true },
  cueLists: { load: 'cueLists', light: 'cueList', macros: true },
  showCues: { load: 'showCues', light: 'watched', macros: 'untold' },
  macros: { load: 'controls', light: 'watched', macros: true },
  effects: { load: 'controls', light: 'effect', macros: true },
  playbackPages: { load: 'playbacks', light: 'watched', macros: true },
  playbacks: { load: 'playbacks', light: 'record', macros: true },
  masters: { load: 'masters', light: 'record', macros: true },
  views: { load: 'views', light: 'watched', macros: true },
  activeViewId: { load: 'views', light: 'watched', macros: true },
  displayWindowCount: { load: 'basics', light: 'watched', macros: true },
  executors: { load: 'controls', light: 'record', macros: true },
  dmxUniverseCount: { load: 'universes', light: 'watched', macros: true },
  dmxUniverses: { load: 'universes', light: 'record', macros: true },
  networkInterfaces: { load: 'outputDevices', light: 'watched', macros: true },
  outputDevices: { load: 'outputDevices', light: 'watched', macros: true },
  externalTriggers: { load: 'basics', light: 'watched', macros: true },
  midiMappings: { load: 'controls', light: 'watched', macros: true },
  userSettings: { load: 'basics', light: 'watched', macros: true },
  patchLocations: { load: 'patchLocations', light: false, macros: true },
  defaultPatchLocationId: { load: 'patchLocations', light: false, macros: true },
  visualiserLayout: { load: 'visualiserLayouts', light: 'watched', macros: true },
  visualiserLayouts: { load: 'visualiserLayouts', light: 'watched', macros: true },
  activeVisualiserLayoutId: { load: 'visualiserLayouts', light: 'watched', macros: true },
  sceneObjects: { load: 'scene', light: false, macros: true },
  mvrScene: { load: 'scene', light: false, macros: true },
  powerSources: { load: 'basics', light: false, macros: true },
  rigDrawings: { load: 'basics', light: false, macros: true },
  pixelMapperLayouts: { load: 'pixelMapper', light: 'record', macros: true },
  pixelMapperPalettes: { load: 'palettes', light: 'record', macros: true },
  pixelMapper: { load: 'pixelMapper', light: 'value', macros: true },
  grandMaster: { load: 'basics', light: 'value', macros: true },
  blackout: { load: 'basics', light: 'value', macros: true },
  freezeOutput: { load: 'basics', light: 'watched', macros: true },
  timecodeClocks: { load: 'timecodeClocks', light: false, macros: 'untold' },
} as const satisfies Record<keyof Show, ShowField>;

export function fieldsWith(test: (field: ShowField) => boolean): (keyof Show)[] {
  return (Object.keys(showFields) as (keyof typeof showFields)[]).filter((key) => test(showFields[key]));
}
