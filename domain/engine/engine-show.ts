/*
 * Cuts a show down for the output engine without changing the given show. slimShowForEngine makes
 * a shallow copy and swaps in trimmed parts from the other functions. These hold on to earlier
 * results by the identity of their inputs, so an unchanged part can come out as the same reference
 * again. That relies on records being replaced and not edited in place: an array changed in place
 * would still find the result worked out before the change.
 */
import { memoised, remember } from '../core/identity';
import { patchedUniverses } from '../fixtures/break-address';
import type { CueList } from '../records/cues';
import type { Attribute, AttributePreset, ChannelSet, Personality } from '../records/fixture-types';
import type { DmxUniverse } from '../records/output';
import type { Fixture } from '../records/patch';
import type { PowerSource } from '../records/power';
import type { RigDrawings } from '../records/rig-drawings';
import type { SceneObject } from '../records/scene';
import type { Show } from '../records/show';

/**
 * Shared empty arrays: two slimmed shows hold the same reference here, where a literal [] would
 * differ on each call.
 */
const noSceneObjects: SceneObject[] = [];
const noPowerSources: PowerSource[] = [];
const noShowCues: Show['showCues'] = [];

/** The show without pictures, scenery, drawings and music: what the output engine needs and no more. */
export function slimShowForEngine(show: Show): Show {
  return {
    ...show,
    personalities: enginePersonalities(show.personalities, show.fixtures),
    sceneObjects: noSceneObjects,
    mvrScene: undefined,
    powerSources: noPowerSources,
    showCues: noShowCues,
    rigDrawings: engineRigDrawings(show.rigDrawings),
    cueLists: engineCueLists(show.cueLists),
    dmxUniverses: engineUniverses(show.dmxUniverses, show.fixtures),
  };
}

/**
 * First level of a cache with two keys: the personalities array leads to a WeakMap, which is then
 * keyed by the fixtures array.
 */
const personalitiesOf = memoised((_personalities: Personality[]) => new WeakMap<Fixture[], Personality[]>());

/** Only the fixture types in use. */
export function enginePersonalities(personalities: Personality[], fixtures: Fixture[]): Personality[] {
  const byFixtures = personalitiesOf(personalities);
  let used = byFixtures.get(fixtures);
  if (!used) {
    const ids = new Set(fixtures.map(({ personalityId }) => personalityId));
    // Each personality is trimmed through its own memoised function, so a new fixtures array makes
    // a new list without trimming the same personality again.
    used = personalities.filter(({ id }) => ids.has(id)).map(slimPersonalityForEngine);
    byFixtures.set(fixtures, used);
  }
  return used;
}

export const slimPersonalityForEngine = memoised((personality: Personality): Personality => {
  // Fields are picked by name, so one newly added to Personality does not reach the engine until
  // it is listed here.
  const { id, manufacturer, model, mode, footprint, icon, colour, metadata, attributes, segments } = personality;
  const footprints = metadata?.gdtfBreakFootprints;
  return {
    id,
    manufacturer,
    model,
    mode,
    footprint,
    icon,
    colour,
    ...(footprints && { metadata: { gdtfBreakFootprints: footprints } }),
    attributes: attributes.map(slimAttributeForEngine),
    ...(segments && {
      segments: segments.map((segment) => ({
        id: segment.id,
        name: segment.name,
        masterDimmerChannel: segment.masterDimmerChannel,
        attributes: segment.attributes.map(slimAttributeForEngine),
      })),
    }),
  };
});

/** The name of a picture still tells which gobo is meant. */
function withoutImage<T extends AttributePreset | ChannelSet>({ imageUrl, ...rest }: T) {
  return rest;
}

export function slimAttributeForEngine(attribute: Attribute): Attribute {
  const { presets, gdtf } = attribute;
  // The spread is shallow, so gdtf is copied again below before its lists are replaced; otherwise
  // the show's own attribute would lose its images.
  const slim = { ...attribute };
  if (presets) slim.presets = presets.map(withoutImage);
  if (gdtf) {
    slim.gdtf = { ...gdtf };
    if (gdtf.channelSets) slim.gdtf.channelSets = gdtf.channelSets.map(withoutImage);
    if (gdtf.channelFunctions) {
      slim.gdtf.channelFunctions = gdtf.channelFunctions.map((channelFunction) => ({
        ...channelFunction,
        ...(channelFunction.channelSets && { channelSets: channelFunction.channelSets.map(withoutImage) }),
      }));
    }
  }
  return slim;
}

export const engineRigDrawings = memoised((drawings: RigDrawings): RigDrawings => ({ ...drawings, sheets: [] }));

const withoutAudioTimeline = memoised(({ audioTimeline, ...cueList }: CueList): CueList => cueList);

export const engineCueLists = memoised((cueLists: CueList[]): CueList[] =>
  cueLists.map((cueList) => (cueList.audioTimeline ? withoutAudioTimeline(cueList) : cueList)),
);

/**
 * Holds one entry for each universes array, for the latest fixtures only.
 */
const lastUniverses = new WeakMap<DmxUniverse[], { fixtures: Fixture[]; used: DmxUniverse[] }>();

/** Only those with fixtures or routes: each one costs a frame. */
export function engineUniverses(universes: DmxUniverse[], fixtures: Fixture[]): DmxUniverse[] {
  const last = lastUniverses.get(universes);
  if (last?.fixtures === fixtures) return last.used;
  const patched = patchedUniverses(fixtures);
  let used = universes.filter(({ universe, outputRoutes }) => outputRoutes.length > 0 || patched.has(universe));
  if (used.length === universes.length) used = universes;
  else if (last?.used.length === used.length && last.used.every((entry, place) => entry === used[place]))
    used = last.used;
  // With fixtures in universe 1 and a route on 3, universes 1, 2, 3 give [1, 3]. A new fixtures
  // array that still gives these two entries gets the earlier array back, so its reference stays
  // stable.
  return remember(lastUniverses, universes, { fixtures, used }).used;
}
