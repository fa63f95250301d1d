// Small records for tests of the engine. Whatever a test does not name has its usual value.

import { createCueFromProgrammer, createCueList, createCueListStep } from '../cues/factories';
import { effectDefinitionById } from '../effects/library';
import { createDefaultUniverses } from '../output/universes';
import { createMaster } from '../playback/masters';
import type { Cue, CueList, CueListStep, CueValues } from '../records/cues';
import type { EffectInstance } from '../records/effects';
import type { Attribute, AttributeGroup, Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Master, Playback } from '../records/playback';
import type { Programmer, ProgrammerSource, ProgrammerValues } from '../records/programmer';
import type { Show } from '../records/show';
import { createPlaybackHandle } from '../show-file/defaults';

/**
 * The home value also becomes the default and the locate value, so `attribute('pan', 'position',
 * 1, 50)` has 50 in all three.
 */
export function attribute(
  key: string,
  group: AttributeGroup,
  channel: number,
  homeValue = 0,
  more: Partial<Attribute> = {},
): Attribute {
  const named = { key, name: key, group, channel, homeValue, defaultValue: homeValue, locateValue: homeValue };
  // `more` comes last so that it can replace anything before it, the copied locate value and the
  // range included.
  return { ...named, min: 0, max: 100, ...more };
}

/**
 * Dark at home and full at locate: without the extra field, the locate value would be a copy of
 * the home value 0.
 */
export const dimmer = (channel: number) => attribute('dimmer', 'intensity', channel, 0, { locateValue: 100 });
/**
 * Keys take consecutive channels in the order given: `colours(6, 'red', 'green', 'blue', 'white')`
 * fills 6 to 9.
 */
export const colours = (channel: number, ...keys: string[]) =>
  keys.map((key, place) => attribute(key, 'colour', channel + place, 0, { locateValue: 100 }));

/**
 * An id and attributes are required; the rest can be left to `fixtureType`.
 */
type TypeFields = Partial<Personality> & Pick<Personality, 'id' | 'attributes'>;

export function fixtureType(fields: TypeFields): Personality {
  // Cells count their channels from the start of the fixture too, so the highest channel may
  // belong to a cell.
  const channels = [...fields.attributes, ...(fields.segments ?? []).flatMap((segment) => segment.attributes)];
  // The footprint is the highest main channel, and at least 1, which also covers a type without
  // attributes. Channels 1, 2 and 5 give 5. A footprint in `fields` replaces it.
  return {
    manufacturer: 'Test',
    model: fields.id,
    mode: 'Standard',
    footprint: Math.max(1, ...channels.map(({ channel }) => channel)),
    icon: '',
    colour: '',
    ...fields,
  };
}

/**
 * The fixture number is the first run of digits in the id: `f12` gives 12, and an id without
 * digits gives 1.
 */
export function fixture(id: string, personalityId: string, address: number, more: Partial<Fixture> = {}): Fixture {
  return {
    id,
    fixtureNumber: Number(/\d+/.exec(id)?.[0] ?? 1),
    name: id,
    manufacturer: 'Test',
    model: personalityId,
    mode: 'Standard',
    personalityId,
    universe: 1,
    address,
    typeColour: '',
    typeIcon: '',
    selected: false,
    ...more,
  };
}

/** `{ f1: { pan: 20 } }`. */
export function cueValues(values: Record<string, Record<string, number>>): CueValues {
  // Wraps each number in a record of its own, so the 20 becomes `{ value: 20 }` under the same
  // fixture and key.
  const entries = Object.entries(values).map(([id, inner]) => [
    id,
    Object.fromEntries(Object.entries(inner).map(([key, value]) => [key, { value }])),
  ]);
  return Object.fromEntries(entries);
}

/**
 * The id is the same on each call unless `more` names another, so cues that have to be told apart
 * need their own.
 */
export function cue(values: CueValues, more: Partial<Cue> = {}): Cue {
  return {
    ...createCueFromProgrammer({ values: {} }, 1, 'Cue'),
    id: 'cue',
    values,
    releaseBehaviour: 'timed',
    ...more,
  };
}

/**
 * The factory takes what it needs from the cue; the id and the blank label then replace whatever
 * it chose.
 */
export function step(id: string, stepCue: Cue, more: Partial<CueListStep> = {}): CueListStep {
  return { ...createCueListStep(stepCue), id, label: '', ...more };
}

export function cueList(id: string, steps: CueListStep[], more: Partial<CueList> = {}): CueList {
  return { ...createCueList(1), id, name: id, steps, ...more };
}

/**
 * The level is 100 unless `more` says otherwise, whatever the factory starts with.
 */
export function playback(id: string, more: Partial<Playback> = {}): Playback {
  return { ...createPlaybackHandle('page', 1), id, label: id, level: 100, ...more };
}

export function master(id: string, type: Master['type'], more: Partial<Master> = {}): Master {
  return { ...createMaster(type, 1, 0), id, name: id, ...more };
}

/**
 * Takes its name and parameters from the library, and throws on an unknown definition so that a
 * mistyped id shows at once. The id equals the definition's, so two instances of one effect need
 * different ids through `more`.
 */
export function effect(definitionId: string, fixtureIds: string[], more: Partial<EffectInstance> = {}): EffectInstance {
  const definition = effectDefinitionById(definitionId);
  if (!definition) throw new Error(`There is no effect ${definitionId}`);
  // Parameters are taken out so that `...rest` at the end cannot replace the merged ones. Naming
  // one parameter therefore keeps the defaults of the others.
  const { parameters, ...rest } = more;
  return {
    id: definitionId,
    definitionId,
    name: definition.name,
    fixtureIds,
    parameters: { ...definition.defaultParameters, ...parameters },
    syncMode: 'free',
    tapDivision: 'beat',
    bpm: 120,
    runMode: 'infinite',
    runCount: 1,
    distributionScope: 'fixture',
    enabled: true,
    startedAt: 0,
    ...rest,
  };
}

/**
 * One source and one time go onto all the values. Both are taken out of `more`, so they do not end
 * up as fields of the programmer itself.
 */
export function programmer(
  values: Record<string, Record<string, number>> = {},
  {
    source = 'manual',
    updatedAt = 0,
    ...more
  }: Partial<Programmer> & { source?: ProgrammerSource; updatedAt?: number } = {},
): Programmer {
  const filled: ProgrammerValues = Object.fromEntries(
    Object.entries(values).map(([id, inner]) => [
      id,
      Object.fromEntries(Object.entries(inner).map(([key, value]) => [key, { value, source, updatedAt }])),
    ]),
  );
  return { blind: false, values: filled, undoStack: [], redoStack: [], ...more };
}

/** Only what the engine reads. */
export function show(fields: Partial<Show>): Show {
  const engineFields: Partial<Show> = {
    id: 'show',
    fixtures: [],
    personalities: [],
    groups: [],
    palettes: [],
    cues: [],
    cueLists: [],
    showCues: [],
    effects: [],
    playbacks: [],
    executors: [],
    masters: [],
    dmxUniverses: createDefaultUniverses(2),
    pixelMapperLayouts: [],
    pixelMapperPalettes: [],
    pixelMapper: { enabled: false, layoutId: '', bpm: 120, layers: [], masterOpacity: 1, previewMode: 'full' },
    grandMaster: 100,
    blackout: false,
    ...fields,
  };
  // The cast hides that fields not listed above are undefined unless the caller passes them.
  return engineFields as Show;
}
