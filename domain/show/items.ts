import { parseButtonSvgCached } from '../button-drawings/parse';
import { clampTenths } from '../core/numbers';
import { isOverlapDirection } from '../core/order';
import { asList, asObject, finiteOr, idOr, isMissing, notNegativeOr, roundOr, textOr } from '../core/read';
import type { Palette, PaletteType } from '../records/palettes';
import type { Executor, Playback, PlaybackAssignment } from '../records/playback';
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
const playbackAssignments = new Set<unknown>(['empty', 'cue', 'chase', 'cue-list', 'macro', 'master']);

/** Focus palettes of older shows are beam palettes. */
export function normalisePaletteType(type: unknown): PaletteType {
  if (type === 'focus') return 'beam';
  return paletteTypes.includes(type as PaletteType) ? (type as PaletteType) : 'colour';
}

/** Older palettes have one fade time for both ways and their artwork within themselves. */
type StoredPalette = Partial<Palette> & { fadeTime?: unknown };

export function normalisePalette(stored: StoredPalette): Palette {
  const { fadeTime, buttonSvg, ...palette } = stored;
  const bothWays = optionalTenths(fadeTime, 60);
  const svg = typeof buttonSvg === 'string' ? parseButtonSvgCached(buttonSvg) : undefined;
  return {
    ...(palette as Palette),
    type: normalisePaletteType(palette.type),
    recallScope: palette.recallScope === 'fixture' ? 'fixture' : 'global',
    effectAction: palette.effectAction === 'retrigger' ? 'retrigger' : 'start-stop',
    effects: asList(palette.effects) as Palette['effects'],
    fadeInTime: optionalTenths(palette.fadeInTime, 60) ?? bothWays,
    fadeOutTime: optionalTenths(palette.fadeOutTime, 60) ?? bothWays,
    overlapTime: optionalTenths(palette.overlapTime, 10),
    overlapDirection: isOverlapDirection(palette.overlapDirection) ? palette.overlapDirection : undefined,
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
  const faderMode: unknown = stored.faderMode;
  return {
    ...stored,
    assignedType: playbackAssignments.has(stored.assignedType) ? (stored.assignedType as PlaybackAssignment) : 'empty',
    masterMin: finiteOr(stored.masterMin, undefined),
    masterMax: finiteOr(stored.masterMax, undefined),
    faderMode: faderMode === 'fade-to-fader' || faderMode === 'follow' ? 'fade-to-fader' : 'normal',
    colourMode: stored.colourMode === 'replace' ? 'replace' : 'add',
    faderFadeIn: notNegativeOr(stored.faderFadeIn, 0),
    faderFadeOut: notNegativeOr(stored.faderFadeOut, 0),
    flashFadeIn: notNegativeOr(stored.flashFadeIn, 0),
    flashFadeOut: notNegativeOr(stored.flashFadeOut, 0),
    timedFlashFadeIn: notNegativeOr(stored.timedFlashFadeIn, 0),
    timedFlashFadeOut: notNegativeOr(stored.timedFlashFadeOut, 0.5),
    timedFlashDuration: notNegativeOr(stored.timedFlashDuration, 0.6),
    releaseCueListOnFaderZero: Boolean(stored.releaseCueListOnFaderZero),
  };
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
    updatedAt: finiteOr(executor.updatedAt, Date.now()),
  };
}
