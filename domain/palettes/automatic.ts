import { isSameData } from '../core/identity';
import { groupBy, ownValue } from '../core/maps';
import { snapshot } from '../core/snapshot';
import { finish, type Steps } from '../core/steps';
import { findPersonality } from '../fixtures/built-in-types';
import { allStoredCues } from '../patch/transfer-values';
import { fixtureAttributes } from '../programmer/attribute-banks';
import type { CueValues } from '../records/cues';
import type { Personality } from '../records/fixture-types';
import type { Palette } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { baseFixtureId } from '../show/show-index';
import { createTypeGroups, type GroupsCount } from './default-groups';
import { type GeneratedPalette, generatePalettes, mergeGeneratedPalette } from './generated-palettes';
import { paletteKey } from './names';
import type { PresetFamily } from './presets';
import { isOfPaletteType } from './recording';

const families: readonly PresetFamily[] = ['colour', 'intensity', 'beam', 'gobo'];

export interface DefaultsCount extends GroupsCount {
  createdPalettes: number;
  updatedPalettes: number;
}

export const noDefaults: Readonly<DefaultsCount> = {
  createdGroups: 0,
  updatedGroups: 0,
  createdPalettes: 0,
  updatedPalettes: 0,
};

type PatchedShow = Pick<
  Show,
  'fixtures' | 'groups' | 'palettes' | 'patchLocations' | 'personalities' | 'cues' | 'chases' | 'cueLists'
>;

/**
 * Gives freshly patched fixtures their groups and a place in the generated palettes. Fixtures that a palette knows keep
 * their values there: the operator may have adjusted them. Changes the show.
 */
export function createDefaultGroupsAndPalettes(
  show: PatchedShow,
  personality: Personality,
  newFixtures: readonly Fixture[],
): DefaultsCount {
  const counts = { ...noDefaults };
  if (newFixtures.length === 0) return counts;
  createTypeGroups(show, personality, counts);
  finish(fillGeneratedPalettes(show, newFixtures, counts));
  return counts;
}

/** The same for fixtures of many types. Groups that are there take in only these: somebody may have left others out. */
export function* createDefaultsOfPlan(show: PatchedShow, newFixtures: readonly Fixture[]): Steps<void> {
  if (newFixtures.length === 0) return;
  const counts = { ...noDefaults };
  const personalities = snapshot(show.personalities);
  for (const [id, alike] of groupBy(newFixtures, ({ personalityId }) => personalityId)) {
    const { manufacturer, model } = alike[0] as Fixture;
    // The type itself may be missing.
    createTypeGroups(show, { ...findPersonality(id, personalities), id, manufacturer, model }, counts, alike);
    yield;
  }
  yield* fillGeneratedPalettes(show, newFixtures, counts);
}

/** The palettes of a show in which these fixtures have become what they are. Those that don't change stay the same objects. */
export function palettesWithFixtures(show: PatchedShow, fixtures: readonly Fixture[]): Palette[] {
  const palettes = show.palettes.map((palette) => ({ ...palette }));
  finish(fillGeneratedPalettes({ ...show, palettes }, fixtures, { ...noDefaults }));
  return palettes.map((palette, index) => {
    const own = show.palettes[index];
    return own?.values === palette.values ? own : palette;
  });
}

function* fillGeneratedPalettes(
  show: PatchedShow,
  newFixtures: readonly Fixture[],
  counts: DefaultsCount,
): Steps<void> {
  const patched = snapshot(show.fixtures);
  const known = fixturesOfPalettes(snapshot(show.palettes), patched, snapshot(show.personalities));
  const isMissing = (key: string, fixtureId: string) => !known.get(key)?.has(fixtureId);
  const fresh = new Set(newFixtures.map(({ id }) => id));
  const typeIds = new Map(patched.map(({ id, personalityId }) => [id, personalityId]));
  const before = new Map(
    snapshot(show.palettes)
      .toReversed()
      .map((palette) => [paletteKey(palette.type, palette.name), palette]),
  );
  let borrowers: Map<string, Set<string>> | undefined;
  const leaveOutBorrowers = ({ type, name, values }: GeneratedPalette) => {
    const older = Object.keys(values).filter((target) => !fresh.has(baseFixtureId(target)));
    if (older.length === 0) return;
    borrowers ??= borrowersOfPalettes(show);
    const own = show.palettes.find((palette) => paletteKey(palette.type, palette.name) === paletteKey(type, name));
    for (const target of older) {
      if (own && !ownValue(own.values, target) && borrowers.get(own.id)?.has(target)) delete values[target];
    }
  };
  for (const family of families) {
    for (const palette of generatePalettes(show, family, patched, isMissing)) {
      yield;
      if (!known.has(paletteKey(family, palette.name))) {
        counts.createdPalettes++;
        mergeGeneratedPalette(show, palette);
        continue;
      }
      counts.updatedPalettes++;
      leaveOutBorrowers(palette);
      followKin(palette.values, before.get(paletteKey(family, palette.name))?.values ?? {}, typeIds);
      if (Object.keys(palette.values).length > 0) mergeGeneratedPalette(show, palette);
    }
  }
  // The white of a new show has a name of its own, and knows only the lamp that came with it.
  const openWhite = paletteKey('colour', 'Open White');
  if (!known.has(openWhite)) return;
  const wants = (key: string, id: string) => key === paletteKey('colour', 'White') && isMissing(openWhite, id);
  const white = generatePalettes(show, 'colour', newFixtures, wants).find(({ name }) => name === 'White');
  if (white) mergeGeneratedPalette(show, { ...white, name: 'Open White' });
}

/**
 * Where all lamps of a type hold the same in a palette, one more gets that as well: whether somebody has chosen it or an
 * earlier release, no lamp of a row should do something else.
 */
function followKin(values: CueValues, known: CueValues, typeIds: ReadonlyMap<string, string>): void {
  const placeOf = (target: string) => {
    const id = baseFixtureId(target);
    return `${typeIds.get(id)}${target.slice(id.length)}`;
  };
  const wanted = new Set(Object.keys(values).map(placeOf));
  const shared = new Map<string, CueValues[string] | undefined>();
  for (const [target, own] of wanted.size > 0 ? Object.entries(known) : []) {
    const place = placeOf(target);
    if (!wanted.has(place)) continue;
    const first = shared.has(place) ? shared.get(place) : own;
    shared.set(place, first && isSameData(first, own) ? first : undefined);
  }
  for (const [target, generated] of Object.entries(values)) {
    const own = shared.get(placeOf(target));
    if (own && Object.keys(generated).every((key) => ownValue(own, key))) values[target] = structuredClone(own);
  }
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
