import { createId } from '../core/ids';
import { copyRecord, createRecord, groupBy } from '../core/maps';
import { snapshot } from '../core/snapshot';
import { findPersonality } from '../fixtures/built-in-types';
import { lasersBeside } from '../fixtures/lasers';
import { allCellTargetIds } from '../patch/attribute-targets';
import type { CueValue, CueValues } from '../records/cues';
import type { Personality } from '../records/fixture-types';
import type { Palette } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { baseFixtureId, byId } from '../show/show-index';
import { gobosFirst } from './gobo-presets';
import { nextFreePaletteNumber, paletteKey } from './names';
import { type PresetFamily, typePresets } from './presets';

export interface GeneratedPalette {
  type: PresetFamily;
  name: string;
  values: CueValues;
}

/** The palettes of one kind that the fixtures can do by themselves. */
export function palettePresetsByFamily(
  show: Pick<Show, 'personalities'>,
  type: PresetFamily,
  fixtures: readonly Fixture[],
): GeneratedPalette[] {
  return generatePalettes(show, type, fixtures, () => true);
}

/** `wants` tells which fixtures get values; a palette that gets none is listed all the same. */
export function generatePalettes(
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
  const all = [...palettes.values()];
  return type === 'gobo' ? gobosFirst(all) : all;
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
  // A change of all stored values leaves them frozen.
  const merged = copyRecord(snapshot(existing.values));
  for (const [target, generated] of Object.entries(values)) {
    merged[target] = Object.assign(copyRecord(merged[target] ?? {}), generated);
  }
  existing.values = merged;
  return false;
}

/**
 * "Dimmer 75%" as the desk once made it also brings up the laser beside a lamp. A laser for which somebody has chosen another
 * level there stays in it.
 */
export function withoutRaisedLasers({
  palettes,
  fixtures,
  personalities,
}: Pick<Show, 'palettes' | 'fixtures' | 'personalities'>): Palette[] {
  const types = byId(personalities);
  const lasers = new Map(
    fixtures.flatMap(({ id, personalityId }) => {
      const type = types.get(personalityId);
      const keys = type ? [...lasersBeside(type)].map(({ key }) => key) : [];
      return keys.length > 0 ? [[id, keys] as const] : [];
    }),
  );
  if (lasers.size === 0) return palettes;
  return palettes.map((palette) => {
    const level = palette.type === 'intensity' ? Number(/^Dimmer (\d+)%$/.exec(palette.name)?.[1]) : 0;
    if (!(level > 0)) return palette;
    const values = Object.entries(palette.values).flatMap(([target, entries]) => {
      const keys = lasers.get(baseFixtureId(target)) ?? [];
      const left = Object.entries(entries).filter(([key, { value }]) => value !== level || !keys.includes(key));
      return left.length > 0 ? [[target, createRecord(left)] as const] : [];
    });
    return { ...palette, values: createRecord(values) };
  });
}

export function countPaletteImport(
  show: Pick<Show, 'palettes'>,
  palettes: readonly Pick<GeneratedPalette, 'type' | 'name'>[],
): { created: number; updated: number } {
  const keys = new Set(show.palettes.map((palette) => paletteKey(palette.type, palette.name)));
  const updated = palettes.filter(({ type, name }) => keys.has(paletteKey(type, name))).length;
  return { created: palettes.length - updated, updated };
}
