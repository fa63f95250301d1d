import { parseButtonSvgCached } from '../button-drawings/parse';
import { clampTenths, isFiniteNumber } from '../core/numbers';
import type { OverlapDirection, Palette, PaletteType } from '../palettes/records';
import type { Executor, Playback, PlaybackAssignment } from '../playback/records';
import { asList, asObject, idOr, isMissing, roundOr, textOr } from './read';
import { UniqueNumbers } from './unique-numbers';

/** In the order in which the desk lists them. */
export const paletteTypes: readonly PaletteType[] = [
  'colour',
  'position',
  'beam',
  'gobo',
  'intensity',
  'effects',
  'pixel-map',
  'all',
];
const overlapDirections = new Set<unknown>(['normal', 'reverse', 'inward', 'outward', 'random']);
const playbackAssignments = new Set<unknown>(['empty', 'cue', 'chase', 'cue-list', 'macro', 'master']);

/** Focus palettes of older shows are beam palettes. */
export function normalisePaletteType(type: unknown): PaletteType {
  if (type === 'focus') return 'beam';
  return paletteTypes.includes(type as PaletteType) ? (type as PaletteType) : 'colour';
}

/** Older palettes have one fade time for both ways and their artwork within themselves. */
type StoredPalette = Partial<Palette> & { fadeTime?: unknown };

export function normalisePalette(stored: StoredPalette): Palette {
  const { fadeTime, fadeInTime, fadeOutTime, overlapTime, overlapDirection, buttonSvg, ...palette } = stored;
  const bothWays = optionalTenths(fadeTime, 60);
  const fadeIn = optionalTenths(fadeInTime, 60) ?? bothWays;
  const fadeOut = optionalTenths(fadeOutTime, 60) ?? bothWays;
  const overlap = optionalTenths(overlapTime, 10);
  const svg = typeof buttonSvg === 'string' ? parseButtonSvgCached(buttonSvg) : undefined;
  return {
    ...(palette as Palette),
    type: normalisePaletteType(palette.type),
    recallScope: palette.recallScope === 'fixture' ? 'fixture' : 'global',
    effectAction: palette.effectAction === 'retrigger' ? 'retrigger' : 'start-stop',
    effects: asList(palette.effects) as Palette['effects'],
    ...(fadeIn !== undefined && { fadeInTime: fadeIn }),
    ...(fadeOut !== undefined && { fadeOutTime: fadeOut }),
    ...(overlap !== undefined && { overlapTime: overlap }),
    ...(overlapDirections.has(overlapDirection) && { overlapDirection: overlapDirection as OverlapDirection }),
    ...(svg && { buttonSvg: svg }),
  };
}

function optionalTenths(value: unknown, max: number): number | undefined {
  return isMissing(value) ? undefined : clampTenths(value, max);
}

/** Each type of palette counts for itself. */
export function uniquePaletteNumbers(palettes: Palette[]): Palette[] {
  const numbers = new Map<PaletteType, UniqueNumbers>();
  return palettes.map((palette) => {
    const taken = numbers.get(palette.type) ?? new UniqueNumbers();
    numbers.set(palette.type, taken);
    const number = taken.take(roundOr(palette.number, 1));
    return number === palette.number ? palette : { ...palette, number };
  });
}

export function normalisePlaybackHandle(stored: Playback): Playback {
  const { masterMin, masterMax, ...handle } = stored;
  const faderMode: unknown = handle.faderMode;
  return {
    ...handle,
    assignedType: playbackAssignments.has(handle.assignedType) ? (handle.assignedType as PlaybackAssignment) : 'empty',
    ...(isFiniteNumber(masterMin) && { masterMin }),
    ...(isFiniteNumber(masterMax) && { masterMax }),
    faderMode: faderMode === 'fade-to-fader' || faderMode === 'follow' ? 'fade-to-fader' : 'normal',
    colourMode: handle.colourMode === 'replace' ? 'replace' : 'add',
    faderFadeIn: secondsOr(handle.faderFadeIn, 0),
    faderFadeOut: secondsOr(handle.faderFadeOut, 0),
    flashFadeIn: secondsOr(handle.flashFadeIn, 0),
    flashFadeOut: secondsOr(handle.flashFadeOut, 0),
    timedFlashFadeIn: secondsOr(handle.timedFlashFadeIn, 0),
    timedFlashFadeOut: secondsOr(handle.timedFlashFadeOut, 0.5),
    timedFlashDuration: secondsOr(handle.timedFlashDuration, 0.6),
    releaseCueListOnFaderZero: Boolean(handle.releaseCueListOnFaderZero),
  };
}

function secondsOr(value: unknown, fallback: number): number {
  return isFiniteNumber(value) ? Math.max(0, value) : fallback;
}

export function normaliseExecutor(stored: unknown, index: number): Executor {
  const executor = asObject(stored);
  const number = Math.max(1, roundOr(executor.number, index + 1));
  const { action, buttonDrawingId } = executor;
  return {
    id: idOr(executor.id, 'executor'),
    number,
    name: textOr(executor.name, `Executor ${number}`),
    playbackId: textOr(executor.playbackId, ''),
    clearOtherExecutors: Boolean(executor.clearOtherExecutors),
    action: action === 'timed-flash' || action === 'toggle' ? action : 'flash',
    fadeIn: clampTenths(executor.fadeIn ?? 0, 60),
    fadeOut: clampTenths(executor.fadeOut ?? 0, 60),
    timedDuration: clampTenths(executor.timedDuration ?? 0.6, 60),
    ...(typeof buttonDrawingId === 'string' && { buttonDrawingId }),
    updatedAt: isFiniteNumber(executor.updatedAt) ? executor.updatedAt : Date.now(),
  };
}
