/*
 * Cuts the show down before it is sent to the worker. Each level is memoised by itself, from the
 * list down to the single step, so an edit to one cue rebuilds that step and its list while the
 * others keep their slim objects. Required fields are emptied rather than removed, which lets the
 * result still pass as a `Show`. Fixture types are the exception to the level-by-level scheme,
 * since which pictures stay depends on the types together.
 */
import { memoised } from '../../core/identity';
import type { SentFields } from '../../engine-worker/show-sender';
import type { CueList, CueListStep, CueValues } from '../../records/cues';
import type { AttributePreset, ChannelSet, Personality } from '../../records/fixture-types';
import type { Macro } from '../../records/macros';
import type { Show } from '../../records/show';
import { animatedSlots } from './attributes';

/** What the worker that makes the picture of the show reads of it. */
export const remoteShowFields: SentFields = {
  id: 'value',
  name: 'value',
  fixtures: 'record',
  fixtureSelectionOrder: 'value',
  personalities: 'record',
  groups: 'record',
  effects: 'effect',
  cueLists: 'cueList',
  showCues: 'record',
  macros: 'record',
  playbackPages: 'record',
  playbacks: 'record',
  masters: 'record',
  dmxUniverses: 'record',
  patchLocations: 'record',
  grandMaster: 'value',
  blackout: 'value',
  freezeOutput: 'value',
  timecodeClocks: 'value',
};

/** The show without what phones never see: the contents of cues, music, scripts, models and most pictures. */
export function slimShowForRemote(show: Show): Show {
  return {
    ...show,
    personalities: slimPersonalities(show.personalities),
    cueLists: slimCueLists(show.cueLists),
    macros: slimMacros(show.macros),
  };
}

/**
 * One object shared by the slim steps, so it must not be written to.
 */
const noValues: CueValues = {};

const slimSteps = memoised((steps: CueListStep[]): CueListStep[] => steps.map(slimStep));

const slimStep = memoised((step: CueListStep): CueListStep => {
  // These two are named just to keep them out of `cue`; the spread below would otherwise bring
  // them back.
  const { pixelMapper: _, playbackReferences: __, ...cue } = step.cue;
  return { ...step, cue: { ...cue, values: noValues, effects: [], fixtureTimings: {} } };
});

const slimCueList = memoised((cueList: CueList): CueList => {
  const { steps, audioTimeline, ...rest } = cueList;
  if (!audioTimeline) return { ...rest, steps: slimSteps(steps) };
  // The asset may be missing, but the analysis is taken apart without a fallback, so a timeline
  // must have one.
  const { asset, settings, analysis } = audioTimeline;
  const { name, duration, missing } = asset ?? {};
  const { bpm, beatsPerBar } = analysis;
  return {
    ...rest,
    steps: slimSteps(steps),
    audioTimeline: {
      ...(asset && { asset: { name, duration, missing } }),
      settings,
      analysis: { bpm, beatsPerBar, beats: [], sections: [] },
      markers: [],
    },
  };
});

const slimCueLists = memoised((cueLists: CueList[]): CueList[] => cueLists.map(slimCueList));

const slimMacro = memoised((macro: Macro): Macro => ({ ...macro, steps: [], parameters: [], script: '' }));

const slimMacros = memoised((macros: Macro[]): Macro[] => macros.map(slimMacro));

const slimPersonalities = memoised((personalities: Personality[]): Personality[] => {
  // Gathered over the whole list: a preset of one type keeps its picture if a wheel of another
  // type turns the same one. With such pictures about, a change to the list slims each type anew.
  // With none, `withoutPictures` remembers each type separately.
  const animated = new Set(personalities.flatMap(animatedSlots).map(({ imageUrl }) => imageUrl));
  return animated.size === 0
    ? personalities.map(withoutPictures)
    : personalities.map((personality) => slimPersonality(personality, animated));
});

const nothing: ReadonlySet<string> = new Set();

const withoutPictures = memoised((personality: Personality) => slimPersonality(personality, nothing));

/**
 * Fields are picked by name, so one that the worker starts to read must be added here as well.
 */
function slimPersonality(personality: Personality, animated: ReadonlySet<string>): Personality {
  const { id, manufacturer, model, mode, footprint, icon, colour, attributes, segments, metadata } = personality;
  // The picture's address is taken out and put back only for an item that turns or shares a
  // picture with a turning slot. The file name does not come back.
  const slim = <Item extends AttributePreset | ChannelSet>({ imageUrl, imageFileName: _, ...item }: Item) =>
    imageUrl && (item.animationSystem || animated.has(imageUrl)) ? { ...item, imageUrl } : item;
  // Serves the type's own attributes and those of its cells. The channel sets directly under
  // `gdtf` are blanked; those inside the channel functions stay, as the phone's lists are made
  // from them.
  const slimAttributes = (list: Personality['attributes']): Personality['attributes'] =>
    list.map(({ presets, gdtf, ...attribute }) => ({
      ...attribute,
      ...(presets && { presets: presets.map(slim) }),
      ...(gdtf && {
        gdtf: {
          ...gdtf,
          channelSets: undefined,
          channelFunctions: gdtf.channelFunctions?.map((one) => ({ ...one, channelSets: one.channelSets?.map(slim) })),
        },
      }),
    }));
  const { fixtureMacros, gdtfBreakFootprints } = metadata ?? {};
  // The turning slots are put together on one nameless wheel, enough for `animatedSlots` to find
  // them again in the worker.
  return {
    id,
    manufacturer,
    model,
    mode,
    footprint,
    icon,
    colour,
    attributes: slimAttributes(attributes),
    segments: segments?.map((segment) => ({ ...segment, attributes: slimAttributes(segment.attributes) })),
    metadata: {
      fixtureMacros: fixtureMacros?.map((macro) => ({ ...macro, steps: [] })),
      gdtfBreakFootprints,
      wheels: animated.size > 0 ? [{ name: '', slots: animatedSlots(personality) }] : undefined,
    },
  };
}
