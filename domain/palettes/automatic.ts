import { createId } from '../core/ids';
import { createRecord, groupBy, ownValue } from '../core/maps';
import { snapshot } from '../core/snapshot';
import { findPersonality } from '../fixtures/built-in-types';
import { allCellTargetIds } from '../patch/attribute-targets';
import { isSameFixtureType, modelNames, shortModelName } from '../patch/fixture-types';
import { allStoredCues } from '../patch/transfer-values';
import { fixtureAttributes } from '../programmer/attribute-banks';
import type { CueValue, CueValues } from '../records/cues';
import type { Personality } from '../records/fixture-types';
import type { Palette } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { baseFixtureId } from '../show/show-index';
import { nextFreeGroupNumber, nextFreePaletteNumber, normaliseGroupName, paletteKey } from './names';
import { type PresetFamily, typePresets } from './presets';
import { isOfPaletteType } from './recording';

interface GeneratedPalette {
  type: PresetFamily;
  name: string;
  values: CueValues;
}

export interface DefaultsCount {
  createdGroups: number;
  updatedGroups: number;
  createdPalettes: number;
  updatedPalettes: number;
}

export const noDefaults: Readonly<DefaultsCount> = {
  createdGroups: 0,
  updatedGroups: 0,
  createdPalettes: 0,
  updatedPalettes: 0,
};

const families: readonly PresetFamily[] = ['colour', 'intensity', 'beam', 'gobo'];

/** The palettes of one kind that the fixtures can do by themselves. */
export function palettePresetsByFamily(
  show: Pick<Show, 'personalities'>,
  type: PresetFamily,
  fixtures: readonly Fixture[],
): GeneratedPalette[] {
  return generatePalettes(show, type, fixtures, () => true);
}

/** `wants` tells which fixtures get values; a palette that gets none is listed all the same. */
function generatePalettes(
  show: Pick<Show, 'personalities'>,
  type: PresetFamily,
  fixtures: readonly Fixture[],
  wants: (key: string, fixtureId: string) => boolean,
): GeneratedPalette[] {
  const palettes = new Map<string, GeneratedPalette>();
  const presetsOf = rememberTypePresets(snapshot(show.personalities), type);
  for (const { id, personalityId } of fixtures) {
    for (const { key, name, values } of presetsOf(personalityId)) {
      let palette = palettes.get(key);
      if (!palette) {
        palette = { type, name, values: createRecord() };
        palettes.set(key, palette);
      }
      if (!wants(key, id)) continue;
      for (const { attribute, value, targets } of values) {
        for (const suffix of targets) {
          const target = id + suffix;
          palette.values[target] ??= createRecord<CueValue>();
          palette.values[target][attribute] = { value };
        }
      }
    }
  }
  return [...palettes.values()];
}

/** Reads a type once, however many fixtures it has. Targets are what follows the fixture's id. */
function rememberTypePresets(personalities: readonly Personality[], family: PresetFamily) {
  const read = (personalityId: string) => {
    const personality = findPersonality(personalityId, personalities);
    const presets = typePresets(personality, family);
    return [...groupBy(presets, ({ name }) => paletteKey(family, name))].map(([key, values]) => ({
      key,
      name: values[0]?.name ?? '',
      values: values.map((preset) => ({
        ...preset,
        targets: allCellTargetIds({ id: '' }, personality, preset.attribute),
      })),
    }));
  };
  const known = new Map<string, ReturnType<typeof read>>();
  return (personalityId: string) => {
    const presets = known.get(personalityId) ?? read(personalityId);
    known.set(personalityId, presets);
    return presets;
  };
}

/**
 * Adds a generated palette to the one that the operator knows by that name, or as a new one. Generated values replace
 * those of the same attributes. Changes the show; true when the palette is new.
 */
export function mergeGeneratedPalette(show: Pick<Show, 'palettes'>, { type, name, values }: GeneratedPalette): boolean {
  const key = paletteKey(type, name);
  const existing = show.palettes.find((palette) => paletteKey(palette.type, palette.name) === key);
  if (!existing) {
    const palette: Palette = {
      id: createId('palette'),
      number: nextFreePaletteNumber(show.palettes, type),
      name,
      type,
      mode: 'individual',
      recallScope: 'global',
      values,
      effects: [],
      updatedAt: Date.now(),
      effectAction: 'start-stop',
    };
    show.palettes.push(palette);
    return true;
  }
  existing.name = name;
  existing.updatedAt = Date.now();
  for (const [target, generated] of Object.entries(values)) {
    const own = Object.hasOwn(existing.values, target) ? existing.values[target] : undefined;
    if (own) Object.assign(own, generated);
    else existing.values[target] = generated;
  }
  return false;
}

export function countPaletteImport(
  show: Pick<Show, 'palettes'>,
  palettes: readonly Pick<GeneratedPalette, 'type' | 'name'>[],
): { created: number; updated: number } {
  const keys = new Set(show.palettes.map((palette) => paletteKey(palette.type, palette.name)));
  const updated = palettes.filter(({ type, name }) => keys.has(paletteKey(type, name))).length;
  return { created: palettes.length - updated, updated };
}

/**
 * Gives freshly patched fixtures their groups and a place in the generated palettes. Fixtures that a palette knows keep
 * their values there: the operator may have adjusted them. Changes the show.
 */
export function createDefaultGroupsAndPalettes(
  show: Pick<Show, 'fixtures' | 'groups' | 'palettes' | 'personalities' | 'cues' | 'chases' | 'cueLists'>,
  personality: Personality,
  newFixtures: readonly Fixture[],
): DefaultsCount {
  const counts = { ...noDefaults };
  if (newFixtures.length === 0) return counts;
  const patched = snapshot(show.fixtures);
  const personalities = snapshot(show.personalities);
  const name = groupedModelName(show, personality, patched, (fixture) =>
    isSameFixtureType(fixture, personalities, personality),
  );
  const fixtures = patched.filter((fixture) => fixture.personalityId === personality.id);
  addToGroup(show, `All ${name}`, fixtures, counts);
  addToGroup(show, `Odd ${name}`, fixtures.filter(isOdd), counts);
  addToGroup(
    show,
    `Even ${name}`,
    fixtures.filter((fixture) => !isOdd(fixture)),
    counts,
  );

  const known = fixturesOfPalettes(snapshot(show.palettes), patched, snapshot(show.personalities));
  const isMissing = (key: string, fixtureId: string) => !known.get(key)?.has(fixtureId);
  const fresh = new Set(newFixtures.map(({ id }) => id));
  let borrowers: Map<string, Set<string>> | undefined;
  for (const family of families) {
    for (const palette of generatePalettes(show, family, patched, isMissing)) {
      const exists = known.has(paletteKey(palette.type, palette.name));
      if (exists) counts.updatedPalettes++;
      else counts.createdPalettes++;
      const older = exists ? Object.keys(palette.values).filter((target) => !fresh.has(baseFixtureId(target))) : [];
      if (older.length > 0) {
        borrowers ??= borrowersOfPalettes(show);
        const own = show.palettes.find(
          (entry) => paletteKey(entry.type, entry.name) === paletteKey(family, palette.name),
        );
        for (const target of older) {
          if (own && !ownValue(own.values, target) && borrowers.get(own.id)?.has(target)) delete palette.values[target];
        }
      }
      if (!exists || Object.keys(palette.values).length > 0) mergeGeneratedPalette(show, palette);
    }
  }
  // The white of a new show has a name of its own, and knows only the lamp that came with it.
  const openWhite = paletteKey('colour', 'Open White');
  if (known.has(openWhite)) {
    const wants = (key: string, id: string) => key === paletteKey('colour', 'White') && isMissing(openWhite, id);
    const white = generatePalettes(show, 'colour', newFixtures, wants).find(({ name }) => name === 'White');
    if (white) mergeGeneratedPalette(show, { ...white, name: 'Open White' });
  }
  return counts;
}

/** As its groups call it already. Where a name would mean several models, or a group of it has another one, it is longer. */
export function groupedModelName(
  show: Pick<Show, 'groups'>,
  { manufacturer, model }: Pick<Fixture, 'manufacturer' | 'model'>,
  fixtures: readonly Fixture[],
  isOfModel: (fixture: Fixture) => boolean,
): string {
  const isOfOthers = (name: string) => {
    const members = new Set(findGroup(show, `All ${name}`)?.fixtureIds);
    return fixtures.some((fixture) => members.has(fixture.id) && !isOfModel(fixture));
  };
  const names = [model, shortModelName(model), `${manufacturer} ${model}`].filter((name) => !isOfOthers(name));
  const wanted = modelNames(fixtures)(model);
  return names.find((name) => findGroup(show, `All ${name}`)) ?? (names.includes(wanted) ? wanted : names[0]) ?? model;
}

/**
 * By palette id, the lamps for which cues have taken something from the palette. Where it holds nothing for such a lamp, the
 * cue plays what it was then: a value of the lamp's own in the palette would change the cue.
 */
function borrowersOfPalettes(show: Pick<Show, 'cues' | 'chases' | 'cueLists'>): Map<string, Set<string>> {
  const [cues, chases, cueLists] = [snapshot(show.cues), snapshot(show.chases), snapshot(show.cueLists)];
  const borrowers = new Map<string, Set<string>>();
  for (const { values } of allStoredCues({ cues, chases, cueLists })) {
    for (const [target, entries] of Object.entries(values)) {
      for (const key in entries) {
        const paletteId = entries[key]?.paletteId;
        if (!paletteId) continue;
        const targets = borrowers.get(paletteId) ?? new Set();
        borrowers.set(paletteId, targets.add(target));
      }
    }
  }
  return borrowers;
}

/**
 * By key, the fixtures that each palette does something to: with a value of its kind, for an attribute that they have. A
 * value that leads nowhere must not keep a lamp out of its colour.
 */
function fixturesOfPalettes(
  palettes: readonly Palette[],
  fixtures: readonly Fixture[],
  personalities: readonly Personality[],
): Map<string, Set<string>> {
  const typeIds = new Map(fixtures.map(({ id, personalityId }) => [id, personalityId]));
  const attributes = new Map(
    [...new Set(typeIds.values())].map((id) => [id, fixtureAttributes(personalities, [{ personalityId: id }])]),
  );
  const known = new Map<string, Set<string>>();
  for (const [type, alike] of groupBy(palettes, (palette) => palette.type)) {
    const keysOfType = new Map(
      [...attributes].map(([id, all]) => [
        id,
        new Set(all.filter((own) => isOfPaletteType(own, type)).map((own) => own.key)),
      ]),
    );
    for (const { name, values } of alike) {
      const key = paletteKey(type, name);
      if (known.has(key)) continue;
      const fixtureIds = new Set<string>();
      for (const [targetId, entries] of Object.entries(values)) {
        const fixtureId = baseFixtureId(targetId);
        const keys = keysOfType.get(typeIds.get(fixtureId) ?? '');
        if (keys && Object.keys(entries).some((own) => keys.has(own))) fixtureIds.add(fixtureId);
      }
      known.set(key, fixtureIds);
    }
  }
  return known;
}

function isOdd({ fixtureNumber }: Fixture): boolean {
  return fixtureNumber % 2 === 1;
}

/** Makes the group when there is none of that name. Changes the show. */
export function addToGroup(
  show: Pick<Show, 'groups'>,
  name: string,
  fixtures: readonly Fixture[],
  counts: DefaultsCount,
): void {
  if (fixtures.length === 0) return;
  const ids = fixtures.map((fixture) => fixture.id);
  const group = findGroup(show, name);
  if (!group) {
    show.groups.push({ id: createId('group'), number: nextFreeGroupNumber(show.groups), name, fixtureIds: ids });
    counts.createdGroups++;
    return;
  }
  const members = new Set(group.fixtureIds);
  const missing = ids.filter((id) => !members.has(id));
  if (missing.length === 0) return;
  group.fixtureIds.push(...missing);
  counts.updatedGroups++;
}

function findGroup(show: Pick<Show, 'groups'>, name: string): Show['groups'][0] | undefined {
  return show.groups.find((entry) => normaliseGroupName(entry.name) === normaliseGroupName(name));
}
