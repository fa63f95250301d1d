// Masters: what types there are, how their levels read on faders, what stored ones may hold.

import { createId } from '../core/ids';
import { isRecord } from '../core/maps';
import { clampInteger, clampNumber, isFiniteNumber } from '../core/numbers';
import { asList, asObject, finiteOr, idOr, textOr } from '../core/read';
import type { Master, MasterType } from '../records/playback';

/**
 * `isMasterType` goes by this list, so a type left out here would be loaded as intensity by
 * `normaliseMaster`.
 */
export const masterTypes: readonly MasterType[] = ['intensity', 'speed', 'size', 'colour', 'grand'];

export const masterTypeNames: Readonly<Record<MasterType, string>> = {
  intensity: 'Intensity Master',
  speed: 'Speed Master',
  size: 'Size Master',
  colour: 'Colour Master',
  grand: 'Grand Master',
};

export const masterTypeColours: Readonly<Record<MasterType, string>> = {
  intensity: '#43b8a6',
  speed: '#e4b94f',
  size: '#9b8cff',
  colour: '#e06f8b',
  grand: '#e5865e',
};

export function isMasterType(value: unknown): value is MasterType {
  return masterTypes.some((type) => type === value);
}

/** A speed master runs effects at up to twice their speed. */
export function masterMaximumLevel(type: MasterType): number {
  return type === 'speed' ? 200 : 100;
}

export function masterDisplayName(type: MasterType, number: number): string {
  return `${masterTypeNames[type]} ${number}`;
}

/** One that has nothing in hand yet. */
export function createMaster(type: MasterType, number: number, now: number): Master {
  // There is no `level` here, which is not the same as level 0: `normaliseMaster` keeps that
  // difference when it loads a master.
  return {
    id: createId('master'),
    number,
    name: masterDisplayName(type, number),
    type,
    fixtureIds: [],
    groupIds: [],
    pixelLayerIds: [],
    excludedFixtureIds: [],
    excludedGroupIds: [],
    bpm: 120,
    updatedAt: now,
  };
}

/** What a master may refer to. */
interface MasterReferences {
  /**
   * Checked for the excluded fixtures too, as `groupIds` is for the excluded groups.
   */
  fixtureIds: ReadonlySet<string>;
  groupIds: ReadonlySet<string>;
  pixelLayerIds: ReadonlySet<string>;
  paletteIds: ReadonlySet<string>;
}

/**
 * Builds a valid master from whatever was stored. `index` is the zero-based place in the list and
 * gives a master without a usable number the number `index + 1`.
 */
export function normaliseMaster(stored: unknown, index: number, references: MasterReferences): Master {
  // These four may be absent from a master. They are taken out of `fields` so that a bad value
  // cannot slip back in through the spread below; each returns only once it has passed its check.
  const { level, activatedAt, colourPaletteId, colourTransition, ...fields } = asObject(stored);
  // Settled before the rest, because the default name and the highest level both depend on it.
  const type = isMasterType(fields.type) ? fields.type : 'intensity';
  const number = clampInteger(fields.number, index + 1);
  // The spread comes first: fields not named here are carried over as they are, while the checked
  // values below it win over the stored ones.
  const master: Master = {
    ...fields,
    id: idOr(fields.id, 'master'),
    number,
    name: textOr(fields.name, masterDisplayName(type, number)),
    type,
    fixtureIds: existing(fields.fixtureIds, references.fixtureIds),
    groupIds: existing(fields.groupIds, references.groupIds),
    pixelLayerIds: existing(fields.pixelLayerIds, references.pixelLayerIds),
    excludedFixtureIds: existing(fields.excludedFixtureIds, references.fixtureIds),
    excludedGroupIds: existing(fields.excludedGroupIds, references.groupIds),
    bpm: isFiniteNumber(fields.bpm) ? clampNumber(fields.bpm, 20, 300) : 120,
    updatedAt: finiteOr(fields.updatedAt, Date.now()),
  };
  // The limit goes by the type: 150 stays on a speed master and becomes 100 on the others. A level
  // that is no finite number is left out, not set to 0.
  if (isFiniteNumber(level)) master.level = clampNumber(level, 0, masterMaximumLevel(type));
  if (isFiniteNumber(activatedAt)) master.activatedAt = activatedAt;
  // A reference to a palette that is gone is dropped, and the master itself stays.
  if (isIn(colourPaletteId, references.paletteIds)) master.colourPaletteId = colourPaletteId;
  const transition = normaliseTransition(colourTransition, references.paletteIds);
  if (transition) master.colourTransition = transition;
  return master;
}

/**
 * Gives nothing unless there is a start and a duration above zero. A palette that is gone costs
 * only its own end of the transition.
 */
function normaliseTransition(stored: unknown, paletteIds: ReadonlySet<string>): Master['colourTransition'] {
  if (!isRecord(stored)) return undefined;
  const { fromPaletteId, toPaletteId, startedAt, duration } = stored;
  if (!isFiniteNumber(startedAt) || !isFiniteNumber(duration) || duration <= 0) return undefined;
  // Spreading `false` adds nothing, so an unknown palette leaves no key behind, not even one that
  // holds `undefined`.
  return {
    startedAt,
    duration,
    ...(isIn(fromPaletteId, paletteIds) && { fromPaletteId }),
    ...(isIn(toPaletteId, paletteIds) && { toPaletteId }),
  };
}

/**
 * Keeps the stored order, and duplicates as well.
 */
function existing(stored: unknown, ids: ReadonlySet<string>): string[] {
  return asList(stored).filter((id) => isIn(id, ids));
}

function isIn(id: unknown, ids: ReadonlySet<string>): id is string {
  return typeof id === 'string' && ids.has(id);
}
