// How masters, the handles that drive them and the controllers that follow them read one another's levels.

import { clampNumber } from '../core/numbers';
import { masterOwnLevel } from '../engine/masters';
import { playbackLevel } from '../engine/playbacks';
import type { Master, MasterType, Playback, RuntimeLevels } from '../records/playback';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';
import { createMaster, isMasterType, masterMaximumLevel } from './masters';

/** The part of the master's scale that the handle's fader covers, in percent of the master. */
export function masterHandleRange(handle: Playback, type: MasterType): { min: number; max: number } {
  return { min: handle.masterMin ?? 0, max: handle.masterMax ?? masterMaximumLevel(type) };
}

/** What the handle's fader gives its master. */
function masterHandleLevel(handle: Playback, type: MasterType, runtimeLevels: RuntimeLevels): number {
  const { min, max } = masterHandleRange(handle, type);
  const live = Object.hasOwn(runtimeLevels, handle.id) ? runtimeLevels[handle.id]?.fader : undefined;
  return min + ((live ?? handle.level) / 100) * (max - min);
}

/** What a playback reads wherever it is shown: its own level, or that which it gives to its master. */
export function readLevel({ masters }: Pick<Show, 'masters'>, handle: Playback, runtimeLevels: RuntimeLevels): number {
  const level = playbackLevel(handle, runtimeLevels);
  const master = handle.assignedType === 'master' && byId(masters).get(handle.assignedId ?? '');
  if (!master) return level;
  const { min, max } = masterHandleRange(handle, master.type);
  return min + (level / 100) * (max - min);
}

/** Where the handle's fader stands for a level of its master. */
export function masterLevelToFader(handle: Playback, type: MasterType, level: number): number {
  const { min, max } = masterHandleRange(handle, type);
  return min === max ? 100 : clampNumber(((level - min) / (max - min)) * 100, 0, 100);
}

interface MasterTarget {
  type: MasterType;
  number: number;
}

/** Reads "master:speed:1:level"; nothing for any other target. */
export function parseMasterLevelTarget(target: string): MasterTarget | undefined {
  const [, type, text] = /^master:([^:]+):([^:]+):level$/.exec(target) ?? [];
  const number = text?.trim() ? Number(text) : Number.NaN;
  return isMasterType(type) && Number.isFinite(number) ? { type, number: Math.max(1, Math.round(number)) } : undefined;
}

function findMasterByTarget(masters: readonly Master[], target: string): Master | undefined {
  const wanted = parseMasterLevelTarget(target);
  return wanted && masters.find(({ type, number }) => type === wanted.type && number === wanted.number);
}

export function masterHandles(playbacks: readonly Playback[], masterId: string): Playback[] {
  return playbacks.filter(({ assignedType, assignedId }) => assignedType === 'master' && assignedId === masterId);
}

/** The handle that was touched last. */
function latestMasterHandle(playbacks: readonly Playback[], masterId: string): Playback | undefined {
  return masterHandles(playbacks, masterId).reduce<Playback | undefined>(
    (latest, handle) => (latest && latest.activatedAt > handle.activatedAt ? latest : handle),
    undefined,
  );
}

/** The level that a controller mapped to the master shows; a flash does not move it. */
export function masterControlLevel(
  show: Pick<Show, 'masters' | 'playbacks'>,
  target: string,
  runtimeLevels: RuntimeLevels,
): number | undefined {
  const master = findMasterByTarget(show.masters, target);
  if (!master) return undefined;
  const own = masterOwnLevel(master);
  const handle = latestMasterHandle(show.playbacks, master.id);
  if (handle && (!own || handle.activatedAt >= own.activatedAt)) {
    return masterHandleLevel(handle, master.type, runtimeLevels);
  }
  return own?.value;
}

/** Sets the master's own level, which then counts until one of its handles is touched. Makes the master if need be. */
export function setOwnMasterLevel(
  masters: Master[],
  { type, number }: MasterTarget,
  level: number,
  now: number,
): Master {
  let master = masters.find((candidate) => candidate.type === type && candidate.number === number);
  if (!master) {
    master = createMaster(type, number, now);
    masters.push(master);
  }
  master.level = clampNumber(level, 0, masterMaximumLevel(type));
  master.activatedAt = now;
  master.updatedAt = now;
  return master;
}

/** The tempo after two taps so many milliseconds apart; nothing when they are no pair. */
export function tappedTempo(interval: number | undefined): number | undefined {
  if (interval === undefined || interval < 200 || interval > 3000) return undefined;
  return clampTempo(60_000 / interval);
}

export function clampTempo(bpm: number): number {
  return clampNumber(bpm, 20, 300);
}

/** 120 beats per minute are the normal speed, 240 the double one. */
export function tempoToMasterLevel(bpm: number): number {
  return (bpm / 120) * 100;
}

export function masterLevelToTempo(level: number): number {
  return (level / 100) * 120;
}
