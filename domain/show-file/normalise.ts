import { normaliseButtonDrawings } from '../button-drawings/drawings';
import { normaliseMidiMapping } from '../control/mappings';
import { migrateLegacyUiTarget, migrateMappingTarget } from '../control/targets';
import { mapUnchanged } from '../core/identity';
import { isRecord } from '../core/maps';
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
import { normaliseNetworkInterfaces, normaliseOutputDevices } from '../output/devices';
import { normaliseUniverses } from '../output/universes';
import { shortenAutoGroupNames } from '../palettes/group-names';
import { highestOf } from '../patch/addresses';
import { followMovedKeys } from '../patch/moved-keys';
import { resolveShowPersonalities, resolveUsedPersonalities } from '../patch/used-types';
import { normalisePixelMapperLayouts, normalisePixelMapperSettings } from '../pixel-mapper/layouts';
import { normaliseMaster } from '../playback/masters';
import { normalisePowerSources } from '../power/sources';
import type { Chase } from '../records/cues';
import type { Personality } from '../records/fixture-types';
import type { Group } from '../records/palettes';
import type { MvrScene } from '../records/scene';
import type { Show, UserSetting } from '../records/show';
import { normaliseRigDrawings } from '../rig-drawings/drawings';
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
  input: Fields;
  defaults: Show;
  /** Every fixture type that the desk or the file knows. */
  library: readonly Personality[];
  /** Those that came with the file. */
  ownTypes: Personality[];
}

type Step = (show: Show, source: Source) => void | Steps<void>;

/** In the order in which they need each other: each step trusts the fields of those before it, and only those. */
const steps: readonly Step[] = [
  loadHead,
  loadViews,
  loadPatchLocations,
  loadFixtureTypes,
  loadFixtures,
  loadGroups,
  loadVisualiserLayouts,
  loadSceneObjects,
  loadPixelMapper,
  loadPalettes,
  loadMasters,
  loadShowCues,
  loadCues,
  loadCueLists,
  loadTimecodeClocks,
  loadOutputDevices,
  loadPlaybacks,
  loadUniverses,
  loadFixtureExchanges,
  loadControls,
  loadButtonDrawings,
  linkScene,
  resolveFixtureTypes,
  followTypes,
];

/**
 * Any parsed show, of whatever age and in whatever state, as the rest of the desk trusts it. What is missing or damaged
 * takes its default, and what names a missing item loses the name. Only a packed show that does not fit together fails.
 */
export function normaliseShow(value: unknown, knownTypes: readonly Personality[] = builtInPersonalities): Show {
  return finish(normaliseInSteps(value, knownTypes));
}

export function* normaliseInSteps(value: unknown, knownTypes: readonly Personality[]): Steps<Show> {
  const { storageEncoding: _, ...input } = yield* unpackInSteps(isRecord(value) ? value : {});
  const defaults = createDefaultShow(textOr(input.name, defaultShowName));
  const source: Source = { input, defaults, library: knownTypes, ownTypes: [] };
  const show = { ...defaults, ...input } as Show;
  for (const step of steps) {
    yield* step(show, source) ?? [];
    yield;
  }
  return show;
}

/** The records of a list; those of a new show when the file has no such list, but none for an empty one. */
function storedList({ input, defaults }: Source, field: keyof Show): Fields[] {
  return asList(Array.isArray(input[field]) ? input[field] : defaults[field]).filter(isRecord);
}

function loadHead(show: Show, source: Source): void {
  const { input, defaults } = source;
  show.id = textOr(input.id, defaults.id);
  show.name = defaults.name;
  show.version = 5;
  show.createdAt = textOr(input.createdAt, defaults.createdAt);
  show.updatedAt = textOr(input.updatedAt, defaults.updatedAt);
  show.fixturePersonalityMode = 'references';
  show.displayWindowCount = clampInteger(input.displayWindowCount, defaults.displayWindowCount, 1, 16);
  show.externalTriggers = asList(input.externalTriggers);
  show.userSettings = storedList(source, 'userSettings').filter(isUserSetting);
  show.grandMaster = isFiniteNumber(input.grandMaster) ? clampNumber(input.grandMaster) : 100;
  show.blackout = Boolean(input.blackout);
  show.freezeOutput = Boolean(input.freezeOutput);
  show.powerSources = normalisePowerSources(storedList(source, 'powerSources'));
  show.rigDrawings = normaliseRigDrawings(input.rigDrawings);
}

function isUserSetting(setting: Fields): setting is Fields & UserSetting {
  return typeof setting.key === 'string';
}

function loadViews(show: Show, { input, defaults }: Source): void {
  const stored = asList(input.views).filter(isRecord);
  const isLegacy = !(toNumber(input.version ?? 0) >= 4);
  show.views = normaliseSavedViews(stored.length > 0 ? stored : defaults.views, isLegacy);
  show.activeViewId = existingId(input.activeViewId, show.views);
}

function loadPatchLocations(show: Show, source: Source): void {
  show.patchLocations = normalisePatchLocations(storedList(source, 'patchLocations'));
  show.defaultPatchLocationId = existingId(source.input.defaultPatchLocationId, show.patchLocations);
}

/** The named item, else the first one. */
function existingId(id: unknown, items: readonly { id: string }[]): string {
  return (items.find((item) => item.id === id) ?? items[0])?.id ?? '';
}

function loadFixtureTypes(show: Show, source: Source): void {
  const { input } = source;
  const ownTypes = asList(input.personalities)
    .filter((type): type is Personality => isRecord(type) && typeof type.id === 'string')
    .map(repairPersonality);
  source.ownTypes = ownTypes;
  source.library = mergeFixtureLibraries(source.library, ownTypes);
  show.fixtures = storedList(source, 'fixtures') as unknown as Show['fixtures'];
  show.fixtureExchanges = readFixtureExchanges(input.fixtureExchanges);
  show.personalityReferences = normalisePersonalityReferences(
    input.personalityReferences,
    show,
    ownTypes,
    source.library,
  );
  const types = resolveUsedPersonalities({ ...show, personalities: ownTypes }, source.library);
  show.personalities = types.map(migrateLegacyGdtfImport);
}

function loadFixtures(show: Show, { input }: Source): void {
  const locationIds = new Set(show.patchLocations.map((location) => location.id));
  show.fixtures = normaliseFixtures(show.fixtures as unknown as Fields[], show.personalities, locationIds);
  const selected = new Set(show.fixtures.filter((fixture) => fixture.selected).map((fixture) => fixture.id));
  show.fixtureSelectionOrder = Array.isArray(input.fixtureSelectionOrder)
    ? input.fixtureSelectionOrder.filter((id) => selected.has(id))
    : [...selected];
}

function loadGroups(show: Show, source: Source): void {
  const groups = storedList(source, 'groups').map((group, index): Group => {
    const number = clampInteger(group.number, index + 1);
    const fixtureIds = asList(group.fixtureIds).filter((id) => typeof id === 'string');
    return { ...group, id: idOr(group.id, 'group'), number, name: textOr(group.name, `Group ${number}`), fixtureIds };
  });
  show.groups = shortenAutoGroupNames(groups, show.fixtures, show.personalities);
}

function loadVisualiserLayouts(show: Show, { input }: Source): void {
  show.visualiserLayouts = normaliseVisualiserLayouts(input.visualiserLayouts, input.visualiserLayout, show);
  show.activeVisualiserLayoutId = existingId(input.activeVisualiserLayoutId, show.visualiserLayouts);
}

function loadSceneObjects(show: Show, { input }: Source): void {
  show.sceneObjects = readSceneObjects(input, show.activeVisualiserLayoutId);
  syncLayoutShowObjects(show);
  const ids = new Set(show.sceneObjects.map((object) => object.id));
  for (const location of show.patchLocations) {
    if (!ids.has(location.sceneObjectId ?? '')) location.sceneObjectId = undefined;
  }
  show.mvrScene = readMvrScene(input.mvrScene);
}

function readMvrScene(stored: unknown): MvrScene | undefined {
  if (!isRecord(stored)) return undefined;
  const lists = ['layers', 'classes', 'positions', 'nodes', 'assets'].map((field) => [
    field,
    asList(stored[field]).filter(isRecord),
  ]);
  return { ...stored, ...Object.fromEntries(lists) } as unknown as MvrScene;
}

function loadPixelMapper(show: Show, { input, defaults }: Source): void {
  show.pixelMapperLayouts = normalisePixelMapperLayouts(input.pixelMapperLayouts ?? defaults.pixelMapperLayouts);
  const settings = { ...defaults.pixelMapper, ...asObject(input.pixelMapper) };
  show.pixelMapper = normalisePixelMapperSettings(settings, show.pixelMapperLayouts);
}

function loadPalettes(show: Show, source: Source): void {
  const layouts = { layouts: show.pixelMapperLayouts, liveLayoutId: show.pixelMapper.layoutId };
  show.pixelMapperPalettes = normalisePixelMapperPalettes(source.input.pixelMapperPalettes, layouts);
  show.palettes = normalisePalettes(storedList(source, 'palettes'), show.pixelMapperPalettes, layouts);
}

function loadMasters(show: Show, source: Source): void {
  const layers = [show.pixelMapper, ...show.pixelMapperPalettes].flatMap((look) => look.layers);
  const references = {
    fixtureIds: new Set(show.fixtures.map((fixture) => fixture.id)),
    groupIds: new Set(show.groups.map((group) => group.id)),
    pixelLayerIds: new Set(layers.map((layer) => layer.id)),
    paletteIds: new Set(show.palettes.map((palette) => palette.id)),
  };
  show.masters = storedList(source, 'masters').map((master, index) => normaliseMaster(master, index, references));
}

function loadShowCues(show: Show, { input }: Source): void {
  show.showCues = normaliseShowCues(input.showCues);
}

function cueReferences(show: Show): CueReferences {
  const { pixelMapperLayouts, pixelMapper, showCues } = show;
  return { pixelMapperLayouts, pixelMapperLayoutId: pixelMapper.layoutId, showCues };
}

function* loadCues(show: Show, source: Source): Steps<void> {
  const references = cueReferences(show);
  show.cues = [];
  for (const [index, cue] of storedList(source, 'cues').entries()) {
    show.cues.push(normaliseCue(cue, index, references));
    yield;
  }
  show.chases = storedList(source, 'chases').map(readChase);
}

/** Chases of older shows stay as they are, as far as others may read them. */
function readChase(stored: Fields): Chase {
  const steps = asList(stored.steps).map((step) => {
    const cue = asObject(asObject(step).cue);
    return { ...asObject(step), cue: { ...cue, values: normaliseCueValues(cue.values) } };
  });
  return { ...stored, steps } as unknown as Chase;
}

function* loadCueLists(show: Show, source: Source): Steps<void> {
  const references = cueReferences(show);
  show.cueLists = [];
  for (const [index, cueList] of storedList(source, 'cueLists').entries()) {
    show.cueLists.push(normaliseCueList(cueList, index, references));
    yield;
  }
}

function loadTimecodeClocks(show: Show, { input }: Source): void {
  const clocks = normaliseTimecodeClocks(input.timecodeClocks);
  const linked = linkTimecodeClocks(show.cueLists, clocks, readShowSetting(show.userSettings, 'ltcAudioInputId'));
  show.cueLists = linked.cueLists;
  show.timecodeClocks = normaliseTimecodeClocks(linked.timecodeClocks);
}

function loadOutputDevices(show: Show, { input }: Source): void {
  show.outputDevices = normaliseOutputDevices(input.outputDevices);
  show.networkInterfaces = normaliseNetworkInterfaces(input.networkInterfaces);
}

function loadPlaybacks(show: Show, { input }: Source): void {
  show.playbackPages = normalisePlaybackPages(input.playbackPages);
  show.playbacks = normalisePlaybacks(input.playbacks, show.playbackPages, show.views, show.masters);
}

function loadUniverses(show: Show, source: Source): void {
  const { input } = source;
  show.dmxUniverses = normaliseUniverses(storedList(source, 'dmxUniverses'), input.dmxUniverseCount, show.fixtures);
  show.dmxUniverseCount = highestOf(show.dmxUniverses);
}

function loadFixtureExchanges(show: Show): void {
  show.fixtureExchanges = normaliseFixtureExchanges(show);
}

function loadControls(show: Show, source: Source): void {
  show.macros = storedList(source, 'macros').map(normaliseMacro);
  show.executors = storedList(source, 'executors').map(normaliseExecutor);
  show.effects = normaliseEffects(storedList(source, 'effects'));
  const storedPalettes = storedList(source, 'palettes');
  show.midiMappings = storedList(source, 'midiMappings')
    .map(normaliseMidiMapping)
    .filter((mapping) => mapping !== undefined)
    .map((mapping) => migrateMappingTarget(migrateLegacyUiTarget(mapping, show.personalities), show, storedPalettes));
}

function loadButtonDrawings(show: Show, { input }: Source): void {
  const { drawings, ...users } = normaliseButtonDrawings({ ...show, buttonDrawings: input.buttonDrawings });
  Object.assign(show, users, { buttonDrawings: drawings });
}

function linkScene(show: Show): void {
  syncLocationsWithSceneObjects(show);
}

/** The types may be of a later import than those with which the show was saved. */
function followTypes(show: Show, { ownTypes }: Source): void {
  Object.assign(show, followMovedKeys({ ...show, personalities: ownTypes }, show.personalities));
}

function resolveFixtureTypes(show: Show, { library }: Source): void {
  const resolved = resolveShowPersonalities(show, library);
  show.fixtures = resolved.fixtures;
  show.personalities = mapUnchanged(resolved.personalities, migrateLegacyGdtfImport);
}
