/*
 * Builds a show out of nothing but a size and a point in time, with its cue lists already under
 * way. The heads are made first because the steps and the circle refer to them. The cue lists
 * follow because the playbacks take their ids. Looks come from arithmetic on the places of step,
 * head and attribute, not from chance, so equal sizes give equal values. The time comes in as
 * milliseconds, and the effect gets it in seconds.
 */
import { createCueFromProgrammer, createCueList, createCueListStep } from '../cues/factories';
import { goCueList } from '../cues/transport';
import { normaliseEffects } from '../effects/instance';
import { createAttributeDefinition } from '../fixtures/attributes';
import type { CueListStep, CueValues } from '../records/cues';
import type { EffectInstance } from '../records/effects';
import type { Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Playback } from '../records/playback';
import type { Show } from '../records/show';
import { mutateLiveShowState } from './live-show';

/** A head of 16 attributes on 16 channels: 32 of them fill a universe. */
const head: Personality = {
  id: 'head',
  manufacturer: 'Kestrane',
  model: 'Head',
  mode: '16 channels',
  footprint: 16,
  icon: 'moving-head',
  colour: '#6bb7ff',
  attributes: [
    { ...createAttributeDefinition('pan', 'Pan', 'position', 1, 50), fineChannel: 2, resolution: 16 },
    { ...createAttributeDefinition('tilt', 'Tilt', 'position', 3, 50), fineChannel: 4, resolution: 16 },
    createAttributeDefinition('dimmer', 'Dimmer', 'intensity', 5, 0, 100),
    createAttributeDefinition('red', 'Red', 'colour', 6, 0, 100),
    createAttributeDefinition('green', 'Green', 'colour', 7, 0, 100),
    createAttributeDefinition('blue', 'Blue', 'colour', 8, 0, 100),
    createAttributeDefinition('white', 'White', 'colour', 9),
    createAttributeDefinition('shutter', 'Shutter', 'shutter', 10, 100),
    createAttributeDefinition('strobe', 'Strobe', 'shutter', 10),
    createAttributeDefinition('gobo', 'Gobo', 'gobo', 11),
    createAttributeDefinition('goboRotate', 'Gobo rotation', 'gobo', 12, 50),
    createAttributeDefinition('prism', 'Prism', 'prism', 13),
    createAttributeDefinition('prismRotate', 'Prism rotation', 'prism', 13, 50),
    createAttributeDefinition('zoom', 'Zoom', 'beam', 14, 50),
    createAttributeDefinition('focus', 'Focus', 'focus', 15, 50),
    createAttributeDefinition('iris', 'Iris', 'beam', 16),
  ],
};

export interface SampleRigSize {
  /**
   * 32 heads go into a universe and the show lists 64 universes, so those hold up to 2048 heads.
   */
  heads: number;
  /**
   * Lists after the sixtieth get no playback, as there are 60 of these.
   */
  cueLists: number;
  steps: number;
  /** Seconds. */
  fade: number;
}

/**
 * A show in which everything moves: each cue list holds looks of all heads, a playback plays it, and a pan/tilt circle runs
 * over everything. The worker warms up on a small one, and measurements run on a large one.
 */
export function createSampleRig(size: SampleRigSize, now: number): Show {
  // Heads lie end to end: place 31 gets universe 1, address 497 and ends on channel 512, and place
  // 32 starts universe 2 at address 1.
  const fixtures = Array.from(
    { length: size.heads },
    (_, place): Fixture => ({
      id: `head-${place + 1}`,
      fixtureNumber: place + 1,
      name: `Head ${place + 1}`,
      manufacturer: head.manufacturer,
      model: head.model,
      mode: head.mode,
      personalityId: head.id,
      universe: 1 + Math.floor(place / 32),
      address: 1 + (place % 32) * 16,
      typeColour: head.colour,
      typeIcon: head.icon,
      selected: false,
    }),
  );
  const cueLists = Array.from({ length: size.cueLists }, (_, list) => {
    // The seed counts on through all lists, so no two steps share one: with 4 steps to a list,
    // step 2 of list 1 gets 1 * 4 + 2 = 6.
    const steps = Array.from({ length: size.steps }, (_, step) => sampleStep(fixtures, list * size.steps + step, size));
    const cueList = { ...createCueList(list + 1), steps, loop: true };
    // GO changes the list in place, so it has to come after the steps are in and before the list
    // goes into the show.
    goCueList(cueList, now);
    return cueList;
  });
  // Places beyond the last cue list find no id there and become empty handles.
  const playbacks = Array.from({ length: 60 }, (_, place) => samplePlayback(place, cueLists[place]?.id, now));
  const fields: Partial<Show> = {
    id: 'sample-rig',
    fixtures,
    personalities: [head],
    groups: [],
    palettes: [],
    cues: [],
    cueLists,
    showCues: [],
    effects: sampleCircle(fixtures, now),
    playbacks,
    masters: [],
    dmxUniverses: Array.from({ length: 64 }, (_, place) => ({ universe: place + 1 }) as Show['dmxUniverses'][number]),
    pixelMapperLayouts: [],
    pixelMapperPalettes: [],
    pixelMapper: { enabled: false, layoutId: '', bpm: 120, layers: [], masterOpacity: 1, previewMode: 'full' },
    grandMaster: 100,
    blackout: false,
  };
  // The cast hides the absent fields from the compiler. Code that begins to read another field of
  // the show finds undefined here until it is added above.
  return fields as Show;
}

/** Only what the engine reads. */
function samplePlayback(place: number, cueListId: string | undefined, now: number): Playback {
  // The id alone decides whether a handle is in use. Activation times lie a millisecond apart, so
  // no two handles share one and later places are newer.
  const fields: Partial<Playback> = {
    id: `handle-${place + 1}`,
    label: `Handle ${place + 1}`,
    level: cueListId ? 100 - 10 * place : 0,
    priority: 'normal',
    faderMode: 'normal',
    colourMode: 'add',
    assignedType: cueListId ? 'cue-list' : 'empty',
    assignedId: cueListId,
    activatedAt: now + place,
  };
  return fields as Playback;
}

function sampleStep(fixtures: readonly Fixture[], seed: number, { fade }: SampleRigSize): CueListStep {
  const values: CueValues = {};
  for (const [place, { id }] of fixtures.entries()) {
    // Gives 0 to 100 in tenths: seed 1, place 2, column 3 make 31 + 34 + 39 = 104, thus 10.4. As
    // 31 and 1001 have no common factor, an attribute of a head gets the same value again only
    // after 1001 steps.
    const value = (column: number) => ({ value: ((seed * 31 + place * 17 + column * 13) % 1001) / 10 });
    values[id] = Object.fromEntries(head.attributes.map(({ key }, column) => [key, value(column)]));
  }
  // The later fields win over those of the factory, so the values and fades must stay behind the
  // spread.
  const cue = { ...createCueFromProgrammer({ values: {} }, seed + 1), values, fadeIn: fade, fadeOut: fade };
  return { ...createCueListStep(cue), id: `step-${seed}`, fadeTime: fade };
}

function sampleCircle(fixtures: readonly Fixture[], now: number): EffectInstance[] {
  return normaliseEffects([
    {
      id: 'circle',
      definitionId: 'pan-tilt-circle',
      fixtureIds: fixtures.map(({ id }) => id),
      parameters: { baseValues: {} },
      startedAt: now / 1000,
    },
  ]);
}

/** GO on one cue list, as the console does it. */
export function goOnSampleRig(show: Show, list: number, now: number): Show {
  return mutateLiveShowState(
    show,
    ({ cueLists }) => {
      // The number wraps around: with 4 lists, 5 means list 1. Without lists the remainder is NaN,
      // which finds nothing, and the show gets no GO.
      const cueList = cueLists[list % cueLists.length];
      if (cueList) goCueList(cueList, now);
    },
    '',
  );
}
