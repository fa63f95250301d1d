/*
 * Turns a parsed file into a complete show by running a fixed table of steps over one growing
 * object. It begins as the defaults overlaid with the raw input, and what each step returns is
 * written over it, so later steps read finished fields where earlier ones have run and raw ones
 * elsewhere. Three linking passes then change the finished show in place, as they need several of
 * its parts together. The work is a generator that pauses between steps and within long lists, and
 * normaliseShow runs it through in one go.
 */
import { normaliseButtonDrawings } from '../button-drawings/drawings';
import { normaliseMidiMapping } from '../control/mappings';
import { migrateLegacyUiTarget, migrateMappingTarget } from '../control/targets';
import { mapUnchanged } from '../core/identity';
import { createRecord, isRecord } from '../core/maps';
import { clampInteger, clampNumber, isFiniteNumber, toNumber } from '../core/numbers';
import { asList, asObject, type Fields, idOr, textOr } from '../core/read';
import { finish, type Steps } from '../core/steps';
import { type CueReferences, normaliseCue, normaliseCueList, normaliseCueValues } from '../cues/normalise';
import { normaliseShowCues } from '../cues/show-cue-timeline';
import { linkTimecodeClocks, normaliseTimecodeClocks } from '../cues/timecode-clocks';
import { normaliseEffects } from '../effects/instance';
import { builtInPersonalities } from '../fixtures/built-in-types';
import { mergeFixtureLibraries } from '../fixtures/library-merge';
import { repairPersonality } from '../fixtures/repair';
import { migrateLegacyGdtfImport } from '../gdtf/upkeep';
import { normaliseSavedViews } from '../layout/views';
import { normaliseMacro } from '../macros/normalise';
import { repairHidden } from '../mvr/hidden';
import { repairPositions } from '../mvr/positions';
import { normaliseNetworkInterfaces, normaliseOutputDevices } from '../output/devices';
import { normaliseUniverses } from '../output/universes';
import { withoutRaisedLasers } from '../palettes/generated-palettes';
import { shortenAutoGroupNames } from '../palettes/group-names';
import { highestOf } from '../patch/addresses';
import { followMovedKeys } from '../patch/moved-keys';
import { resolveShowPersonalities, resolveUsedPersonalities } from '../patch/used-types';
import { normalisePixelMapperLayouts, normalisePixelMapperSettings } from '../pixel-mapper/layouts';
import { normaliseMaster } from '../playback/masters';
import { normalisePowerSources } from '../power/sources';
import type { Chase, Cue, CueList } from '../records/cues';
import type { Personality } from '../records/fixture-types';
import type { Group } from '../records/palettes';
import type { MvrScene } from '../records/scene';
import type { Show, UserSetting } from '../records/show';
import { normaliseRigDrawings } from '../rig-drawings/drawings';
import type { showFields } from '../show/fields';
import { normaliseExecutor } from '../show/items';
import { readShowSetting } from '../show/settings';
import { syncLocationsWithSceneObjects } from '../stage/location-objects';
import { normalisePatchLocations } from '../stage/locations';
import { syncLayoutShowObjects } from '../stage/trusses';
import { createDefaultShow, defaultShowName } from './defaults';
import {
  normaliseFixtureExchanges,
  normaliseFixtures,
  normalisePersonalityReferences,
  readFixtureExchanges,
} from './normalise-fixtures';
import { normaliseVisualiserLayouts, readSceneObjects } from './normalise-layouts';
import { normalisePalettes, normalisePixelMapperPalettes } from './normalise-palettes';
import { normalisePlaybackPages, normalisePlaybacks } from './normalise-playbacks';
import { unpackInSteps } from './storage';

/** What a show is loaded from. */
interface Source {
  /**
   * The file after unpacking, otherwise raw. Nothing in it has been checked beyond its being a
   * record.
   */
  input: Fields;
  /**
   * A new show that already bears the name from the file.
   */
  defaults: Show;
  /** Every fixture type that the desk or the file knows. */
  library: readonly Personality[];
  /** Those that came with the file. */
  ownTypes: Personality[];
}

type FieldRows = typeof showFields;
/**
 * The names come from the field table, so a field there that asks for an unknown step makes the
 * table of steps below fail to compile.
 */
type StepName = FieldRows[keyof FieldRows]['load'];

/**
 * Each field maps to its own name if its row asks for the step, and to never otherwise. Indexing
 * with all the keys then leaves the union of the matching names.
 */
type FieldOf<Name extends StepName> = {
  [Field in keyof FieldRows]: FieldRows[Field]['load'] extends Name ? Field : never;
}[keyof FieldRows];

/** The fields that `showFields` asks of a step, and those of others that it brings up to date. */
type Loaded<Name extends StepName> = { [Field in FieldOf<Name>]: Show[Field] } & Partial<Show>;

/**
 * A step returns its fields at once or, if its lists can be long, as a generator that pauses on
 * the way.
 */
type Loader<Name extends StepName> = (show: Show, source: Source) => Loaded<Name> | Steps<Loaded<Name>>;

/** In the order in which they need each other: each step trusts the fields of those before it, and only those. */
const steps: { readonly [Name in StepName]: Loader<Name> } = {
  basics: loadBasics,
  views: loadViews,
  patchLocations: loadPatchLocations,
  fixtureTypes: loadFixtureTypes,
  fixtures: loadFixtures,
  groups: loadGroups,
  visualiserLayouts: loadVisualiserLayouts,
  scene: loadScene,
  pixelMapper: loadPixelMapper,
  palettes: loadPalettes,
  masters: loadMasters,
  showCues: loadShowCues,
  cues: loadCues,
  cueLists: loadCueLists,
  timecodeClocks: loadTimecodeClocks,
  outputDevices: loadOutputDevices,
  playbacks: loadPlaybacks,
  universes: loadUniverses,
  fixtureExchanges: loadFixtureExchanges,
  controls: loadControls,
  buttonDrawings: loadButtonDrawings,
};

/**
 * Any parsed show, of whatever age and in whatever state, as the rest of the desk trusts it. What is missing or damaged
 * takes its default, and what names a missing item loses the name. Only a packed show that does not fit together fails.
 */
export function normaliseShow(value: unknown, knownTypes: readonly Personality[] = builtInPersonalities): Show {
  // The same work as normaliseInSteps, for callers that can wait for the result without a break.
  return finish(normaliseInSteps(value, knownTypes));
}

export function* normaliseInSteps(value: unknown, knownTypes: readonly Personality[]): Steps<Show> {
  // The mark of the packed form must not stay, since the show is now unpacked. Input that is not a
  // record counts as an empty file and gives a default show.
  const { storageEncoding: _, ...input } = yield* unpackInSteps(isRecord(value) ? value : {});
  const defaults = createDefaultShow(textOr(input.name, defaultShowName));
  const source: Source = { input, defaults, library: knownTypes, ownTypes: [] };
  // Fields of the file that no step knows survive through this spread. Until its step has run, a
  // field here is raw despite the type.
  const show = { ...defaults, ...input } as Show;
  // Object keys of this kind come back in the order in which they are written, so moving a row in
  // the table changes the order of loading.
  for (const step of Object.values(steps)) {
    const loaded = step(show, source);
    // A generator has an iterator and a plain record has none. Delegating passes its pauses on and
    // yields its final value. A field returned as undefined also overwrites the raw one.
    Object.assign(show, Symbol.iterator in loaded ? yield* loaded : loaded);
    yield;
  }
  // The order counts here too: followTypes compares with the types that resolveFixtureTypes has
  // just settled.
  for (const link of [linkScene, resolveFixtureTypes, followTypes]) {
    link(show, source);
    yield;
  }
  return show;
}

/** The records of a list; those of a new show when the file has no such list, but none for an empty one. */
function storedList({ input, defaults }: Source, field: keyof Show): Fields[] {
  // Thus a file without fixtures gets the default lamp, while one with an empty list keeps an
  // empty patch. Entries that are not records are dropped in both cases.
  return asList(Array.isArray(input[field]) ? input[field] : defaults[field]).filter(isRecord);
}

/** What needs no other field. */
function loadBasics(_: Show, source: Source): Loaded<'basics'> {
  const { input, defaults } = source;
  // The name was settled when the defaults were made. The version is set to the current one
  // whatever the file says, so later code must ask the raw input for the old one.
  return {
    id: textOr(input.id, defaults.id),
    name: defaults.name,
    version: 5,
    createdAt: textOr(input.createdAt, defaults.createdAt),
    updatedAt: textOr(input.updatedAt, defaults.updatedAt),
    fixturePersonalityMode: 'references',
    displayWindowCount: clampInteger(input.displayWindowCount, defaults.displayWindowCount, 1, 16),
    externalTriggers: asList(input.externalTriggers),
    userSettings: storedList(source, 'userSettings').filter(isUserSetting),
    grandMaster: isFiniteNumber(input.grandMaster) ? clampNumber(input.grandMaster) : 100,
    blackout: Boolean(input.blackout),
    freezeOutput: Boolean(input.freezeOutput),
    powerSources: normalisePowerSources(storedList(source, 'powerSources')),
    rigDrawings: normaliseRigDrawings(input.rigDrawings),
  };
}

function isUserSetting(setting: Fields): setting is Fields & UserSetting {
  // Just the key is checked. The value may still be of any kind.
  return typeof setting.key === 'string';
}

function loadViews(_: Show, { input, defaults }: Source): Loaded<'views'> {
  const stored = asList(input.views).filter(isRecord);
  // The comparison is negated so that NaN counts as old as well. A file without a version is taken
  // as 0 and is old too.
  const isLegacy = !(toNumber(input.version ?? 0) >= 4);
  // Unlike the lists read by storedList, an empty list of views also takes the defaults.
  const views = normaliseSavedViews(stored.length > 0 ? stored : defaults.views, isLegacy);
  return { views, activeViewId: existingId(input.activeViewId, views) };
}

function loadPatchLocations(_: Show, source: Source): Loaded<'patchLocations'> {
  const patchLocations = normalisePatchLocations(storedList(source, 'patchLocations'));
  return { patchLocations, defaultPatchLocationId: existingId(source.input.defaultPatchLocationId, patchLocations) };
}

/** The named item, else the first one. */
function existingId(id: unknown, items: readonly { id: string }[]): string {
  // An empty list gives an empty string, so callers get text in any case.
  return (items.find((item) => item.id === id) ?? items[0])?.id ?? '';
}

/** Which types are in use is known from the fixtures and their exchanges, as the file has them. */
function loadFixtureTypes(_: Show, source: Source): Loaded<'fixtureTypes'> {
  const { input } = source;
  // A type without a text id could not be named by a fixture, so it is dropped before the repair.
  const ownTypes = asList(input.personalities)
    .filter((type): type is Personality => isRecord(type) && typeof type.id === 'string')
    .map(repairPersonality);
  // Both are written back to the source because the linking passes at the end read them again.
  source.ownTypes = ownTypes;
  source.library = mergeFixtureLibraries(source.library, ownTypes);
  // These are still the raw records. Their types must be known before loadFixtures can check
  // addresses and cells, so here they serve only to find out what is in use.
  const fixtures = storedList(source, 'fixtures') as unknown as Show['fixtures'];
  const patched = { fixtures, fixtureExchanges: readFixtureExchanges(input.fixtureExchanges) };
  const personalityReferences = normalisePersonalityReferences(
    input.personalityReferences,
    patched,
    ownTypes,
    source.library,
  );
  const types = resolveUsedPersonalities(
    { ...patched, personalityReferences, personalities: ownTypes },
    source.library,
  );
  // Fixtures and exchanges go back into the show unchecked. Their own steps replace them later.
  return { ...patched, personalityReferences, personalities: types.map(migrateLegacyGdtfImport) };
}

function loadFixtures(show: Show, { input }: Source): Loaded<'fixtures'> {
  const locationIds = new Set(show.patchLocations.map((location) => location.id));
  // The fixtures come from the show and not from the input, so a default lamp for a missing list
  // is included.
  const fixtures = normaliseFixtures(show.fixtures as unknown as Fields[], show.personalities, locationIds);
  const selected = new Set(fixtures.filter((fixture) => fixture.selected).map((fixture) => fixture.id));
  // A stored order b, gone, a with a and b selected becomes b, a. Without a stored order the order
  // of the patch serves.
  const fixtureSelectionOrder = Array.isArray(input.fixtureSelectionOrder)
    ? input.fixtureSelectionOrder.filter((id) => selected.has(id))
    : [...selected];
  return { fixtures, fixtureSelectionOrder };
}

function loadGroups(show: Show, source: Source): Loaded<'groups'> {
  const groups = storedList(source, 'groups').map((group, index): Group => {
    // The third group without a number gets 3, and without a name it becomes Group 3.
    const number = clampInteger(group.number, index + 1);
    // Ids are checked for being text and not against the patch.
    const fixtureIds = asList(group.fixtureIds).filter((id) => typeof id === 'string');
    return { ...group, id: idOr(group.id, 'group'), number, name: textOr(group.name, `Group ${number}`), fixtureIds };
  });
  // Shortening looks at the fixtures and their types, which is why groups load after both.
  return { groups: shortenAutoGroupNames(groups, show.fixtures, show.personalities) };
}

function loadVisualiserLayouts(show: Show, { input }: Source): Loaded<'visualiserLayouts'> {
  // The second argument is the single map of older shows, which counts only if there are no
  // layouts.
  const visualiserLayouts = normaliseVisualiserLayouts(input.visualiserLayouts, input.visualiserLayout, show);
  const activeVisualiserLayoutId = existingId(input.activeVisualiserLayoutId, visualiserLayouts);
  const active = visualiserLayouts.find(({ id }) => id === activeVisualiserLayoutId);
  // The older field shares its object with the active layout, so a change to a placement shows in
  // both.
  return { visualiserLayouts, activeVisualiserLayoutId, visualiserLayout: active?.fixtures ?? createRecord() };
}

/**
 * The id of the active layout must be settled by now, since older scenes are taken from that
 * layout.
 */
function loadScene(show: Show, { input }: Source): Loaded<'scene'> {
  return {
    sceneObjects: readSceneObjects(input, show.activeVisualiserLayoutId),
    mvrScene: readMvrScene(input.mvrScene),
  };
}

function readMvrScene(stored: unknown): MvrScene | undefined {
  if (!isRecord(stored)) return undefined;
  // Readers can rely on these five being lists of records, empty if the file lacks them. Other
  // fields pass through as they are.
  const lists = ['layers', 'classes', 'positions', 'nodes', 'assets'].map((field) => [
    field,
    asList(stored[field]).filter(isRecord),
  ]);
  return { ...stored, ...Object.fromEntries(lists) } as unknown as MvrScene;
}

function loadPixelMapper(_: Show, { input, defaults }: Source): Loaded<'pixelMapper'> {
  const pixelMapperLayouts = normalisePixelMapperLayouts(input.pixelMapperLayouts ?? defaults.pixelMapperLayouts);
  // Settings are completed field by field, so a file that stores just its layers still gets the
  // other defaults. The layouts come first because the settings are checked against them.
  const settings = { ...defaults.pixelMapper, ...asObject(input.pixelMapper) };
  return { pixelMapperLayouts, pixelMapper: normalisePixelMapperSettings(settings, pixelMapperLayouts) };
}

function loadPalettes(show: Show, source: Source): Loaded<'palettes'> {
  const layouts = { layouts: show.pixelMapperLayouts, liveLayoutId: show.pixelMapper.layoutId };
  // These must be finished before the common list, which takes its pixel-map entries from them.
  const pixelMapperPalettes = normalisePixelMapperPalettes(source.input.pixelMapperPalettes, layouts);
  const palettes = normalisePalettes(storedList(source, 'palettes'), pixelMapperPalettes, layouts);
  // The new palettes are passed in beside the show, because the show itself receives them only
  // after this step has returned.
  return { pixelMapperPalettes, palettes: withoutRaisedLasers({ ...show, palettes }) };
}

function loadMasters(show: Show, source: Source): Loaded<'masters'> {
  // A master may steer a layer of the live look or of a saved one, so the ids of both are
  // gathered. This is why palettes load before masters.
  const layers = [show.pixelMapper, ...show.pixelMapperPalettes].flatMap((look) => look.layers);
  const references = {
    fixtureIds: new Set(show.fixtures.map((fixture) => fixture.id)),
    groupIds: new Set(show.groups.map((group) => group.id)),
    pixelLayerIds: new Set(layers.map((layer) => layer.id)),
    paletteIds: new Set(show.palettes.map((palette) => palette.id)),
  };
  return {
    masters: storedList(source, 'masters').map((master, index) => normaliseMaster(master, index, references)),
  };
}

function loadShowCues(_: Show, { input }: Source): Loaded<'showCues'> {
  return { showCues: normaliseShowCues(input.showCues) };
}

function cueReferences(show: Show): CueReferences {
  // Cues and cue lists are checked against the same three things, all of which are loaded by then.
  const { pixelMapperLayouts, pixelMapper, showCues } = show;
  return { pixelMapperLayouts, pixelMapperLayoutId: pixelMapper.layoutId, showCues };
}

function* loadCues(show: Show, source: Source): Steps<Loaded<'cues'>> {
  const references = cueReferences(show);
  const cues: Cue[] = [];
  for (const [index, cue] of storedList(source, 'cues').entries()) {
    cues.push(normaliseCue(cue, index, references));
    // A pause after each cue lets the caller do other work during a long list. The show gets the
    // cues all at once, when the step ends.
    yield;
  }
  return { cues, chases: storedList(source, 'chases').map(readChase) };
}

/** Chases of older shows stay as they are, as far as others may read them. */
function readChase(stored: Fields): Chase {
  // Only the values within each step's cue are normalised. Steps that are not records are read as
  // empty ones.
  const steps = asList(stored.steps).map((step) => {
    const cue = asObject(asObject(step).cue);
    return { ...asObject(step), cue: { ...cue, values: normaliseCueValues(cue.values) } };
  });
  return { ...stored, steps } as unknown as Chase;
}

function* loadCueLists(show: Show, source: Source): Steps<Loaded<'cueLists'>> {
  const references = cueReferences(show);
  const cueLists: CueList[] = [];
  for (const [index, cueList] of storedList(source, 'cueLists').entries()) {
    // The index goes along so that a list without a number or name of its own can be told from its
    // neighbours.
    cueLists.push(normaliseCueList(cueList, index, references));
    yield;
  }
  return { cueLists };
}

function loadTimecodeClocks(show: Show, { input }: Source): Loaded<'timecodeClocks'> {
  const clocks = normaliseTimecodeClocks(input.timecodeClocks);
  // Linking can create clocks for cue lists that name a source but have none, so the result is
  // normalised once more. The cue lists come back too and replace those of the step before.
  const linked = linkTimecodeClocks(show.cueLists, clocks, readShowSetting(show.userSettings, 'ltcAudioInputId'));
  return { cueLists: linked.cueLists, timecodeClocks: normaliseTimecodeClocks(linked.timecodeClocks) };
}

function loadOutputDevices(_: Show, { input }: Source): Loaded<'outputDevices'> {
  return {
    outputDevices: normaliseOutputDevices(input.outputDevices),
    networkInterfaces: normaliseNetworkInterfaces(input.networkInterfaces),
  };
}

function loadPlaybacks(show: Show, { input }: Source): Loaded<'playbacks'> {
  const playbackPages = normalisePlaybackPages(input.playbackPages);
  // The views decide how many handles a page needs and the masters which handles still have
  // something to steer, so both must be loaded.
  return { playbackPages, playbacks: normalisePlaybacks(input.playbacks, playbackPages, show.views, show.masters) };
}

function loadUniverses(show: Show, source: Source): Loaded<'universes'> {
  const stored = storedList(source, 'dmxUniverses');
  // The stored count and the universes of the fixtures both shape the list, so the fixtures must
  // have their final universes by now.
  const dmxUniverses = normaliseUniverses(stored, source.input.dmxUniverseCount, show.fixtures);
  // The count is taken from the finished list, so an absurd number in the file cannot survive.
  return { dmxUniverses, dmxUniverseCount: highestOf(dmxUniverses) };
}

function loadFixtureExchanges(show: Show): Loaded<'fixtureExchanges'> {
  // This runs late because it needs the finished fixtures and types. The exchanges in the show are
  // still those from loadFixtureTypes.
  return { fixtureExchanges: normaliseFixtureExchanges(show) };
}

function loadControls(show: Show, source: Source): Loaded<'controls'> {
  const effects = normaliseEffects(storedList(source, 'effects'));
  // The palettes are read a second time in their raw form, because an old mapping names the old
  // type and number. With palette:focus:3 the raw list tells which palette was meant, and the
  // loaded show tells that it is now beam 4.
  const storedPalettes = storedList(source, 'palettes');
  return {
    macros: storedList(source, 'macros').map(normaliseMacro),
    executors: storedList(source, 'executors').map(normaliseExecutor),
    effects,
    midiMappings: storedList(source, 'midiMappings')
      .map(normaliseMidiMapping)
      .filter((mapping) => mapping !== undefined)
      .map((mapping) => migrateMappingTarget(migrateLegacyUiTarget(mapping, show.personalities), show, storedPalettes)),
  };
}

function loadButtonDrawings(show: Show, { input }: Source): Loaded<'buttonDrawings'> {
  // The loaded show goes in with the raw drawings laid over it. Whatever comes back beside the
  // drawings replaces the same fields in the show.
  const { drawings, ...users } = normaliseButtonDrawings({ ...show, buttonDrawings: input.buttonDrawings });
  return { ...users, buttonDrawings: drawings };
}

function linkScene(show: Show): void {
  // The repairs and the syncing work on the show in place, so they come before the ids are
  // gathered.
  repairPositions(show);
  repairHidden(show);
  syncLayoutShowObjects(show);
  const ids = new Set(show.sceneObjects.map((object) => object.id));
  for (const location of show.patchLocations) {
    // Links to objects that are gone are cleared before the locations are synced, so that the sync
    // does not meet an id without an object.
    if (!ids.has(location.sceneObjectId ?? '')) location.sceneObjectId = undefined;
  }
  syncLocationsWithSceneObjects(show);
}

/** The types may be of a later import than those with which the show was saved. */
function followTypes(show: Show, { ownTypes }: Source): void {
  // The file's own types are the old side of the comparison and the show's settled types the new
  // one.
  Object.assign(show, followMovedKeys({ ...show, personalities: ownTypes }, show.personalities));
}

function resolveFixtureTypes(show: Show, { library }: Source): void {
  const resolved = resolveShowPersonalities(show, library);
  show.fixtures = resolved.fixtures;
  // The library holds the types before this upkeep, and resolving may fetch some from there, so it
  // is done again.
  show.personalities = mapUnchanged(resolved.personalities, migrateLegacyGdtfImport);
}
