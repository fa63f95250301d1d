/*
 * Turns stored effects, including older forms, into instances that can play. An effect passes only
 * if it has an id and its definition is in the library; its parameters are then laid over the
 * defaults of that definition, and the other fields are limited or given a default. Run mode and
 * run count are looked up on the effect first and then in its older timeline.
 */
import { isRecord } from '../core/maps';
import { clampNumber, isFiniteNumber } from '../core/numbers';
import { asList, asObject, type Fields, finiteOr, textOr } from '../core/read';
import type { EffectInstance, RunMode, TapDivision } from '../records/effects';
import { effectDefinitionById } from './library';
import { normaliseEffectParameters } from './parameters';
import { tapDivisionFactors } from './tempo';

/** Older effects kept the run mode in their timeline, and under other names. */
function normaliseRunMode(stored: Fields): RunMode {
  switch (stored.runMode) {
    case 'single':
    case 'count':
    case 'infinite':
      return stored.runMode;
    case 'once':
      return 'single';
    case 'until-stopped':
      return 'infinite';
  }
  // Reached when the effect itself has no run mode known here. Whatever the timeline holds besides
  // `once` and `count` plays on without end.
  const older = olderTimeline(stored).runMode;
  if (older === 'once') return 'single';
  return older === 'count' ? 'count' : 'infinite';
}

function normaliseRunCount(stored: Fields): number {
  // Number also takes counts stored as text. 2.6 becomes 3, while 0, negative counts and
  // unreadable text become 1.
  const count = Number(stored.runCount ?? olderTimeline(stored).runCount ?? 1);
  return Math.max(1, Number.isFinite(count) ? Math.round(count) : 1);
}

function olderTimeline(stored: Fields): Fields {
  const parameters = asObject(stored.parameters);
  return asObject(parameters.customEffect);
}

/**
 * Field, minimum and maximum. The moments are unbounded, durations can't be negative, and the
 * level lies in 0..1.
 */
const optionalNumbers = [
  ['pausedAt', Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY],
  ['fadeInStartedAt', Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY],
  ['fadeInDuration', 0, Number.POSITIVE_INFINITY],
  ['fadeOutStartedAt', Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY],
  ['fadeOutDuration', 0, Number.POSITIVE_INFINITY],
  ['fadeOutFromLevel', 0, 1],
] as const;

/** The effect as it plays, or nothing when it has no id or names an effect that does not exist. */
export function normaliseEffectInstance(stored: unknown): EffectInstance | undefined {
  if (!isRecord(stored) || typeof stored.id !== 'string' || !stored.id) return undefined;
  // A missing definitionId becomes the text "undefined", which no definition has as its id, so
  // such an effect is dropped too.
  const definition = effectDefinitionById(String(stored.definitionId));
  if (!definition) return undefined;

  const fixtureIds = asList(stored.fixtureIds).filter((id) => typeof id === 'string');
  // Without a stored scope the ids decide: one id with a dot in it makes the effect run over
  // emitters. A stored scope other than `emitter` means fixtures.
  const overCells =
    stored.distributionScope === undefined || stored.distributionScope === null
      ? fixtureIds.some((id) => id.includes('.'))
      : stored.distributionScope === 'emitter';
  // Stored parameters come after the defaults, so they win. An effect without a start begins at
  // the moment it is read, in seconds; reading the same record later gives a later start.
  const effect: EffectInstance = {
    id: stored.id,
    definitionId: definition.id,
    name: textOr(stored.name, definition.name),
    fixtureIds,
    parameters: normaliseEffectParameters({
      ...definition.defaultParameters,
      ...asObject(stored.parameters),
    }),
    syncMode: stored.syncMode === 'bpm' || stored.syncMode === 'tapTempo' ? stored.syncMode : 'free',
    tapDivision: isTapDivision(stored.tapDivision) ? stored.tapDivision : 'beat',
    bpm: clampNumber(finiteOr(stored.bpm, 120), 1, 400),
    runMode: normaliseRunMode(stored),
    runCount: normaliseRunCount(stored),
    distributionScope: overCells ? 'emitter' : 'fixture',
    enabled: stored.enabled === undefined || stored.enabled === null ? true : Boolean(stored.enabled),
    startedAt: finiteOr(stored.startedAt, Date.now() / 1000),
  };
  if (stored.fixtureOrderMode === 'custom') effect.fixtureOrderMode = 'custom';
  if (stored.releaseOnComplete === true) effect.releaseOnComplete = true;
  if (typeof stored.paletteId === 'string' && stored.paletteId) effect.paletteId = stored.paletteId;
  // Fields without a finite number stay absent instead of getting a default, because absence has a
  // meaning: an effect counts as paused once pausedAt is set.
  for (const [field, min, max] of optionalNumbers) {
    if (isFiniteNumber(stored[field])) effect[field] = clampNumber(stored[field], min, max);
  }
  return effect;
}

function isTapDivision(value: unknown): value is TapDivision {
  // Looks at own keys only, so that an inherited name such as `toString` doesn't pass as a
  // division.
  return typeof value === 'string' && Object.hasOwn(tapDivisionFactors, value);
}

/** The effects that can play; the others are dropped. */
export function normaliseEffects(stored: unknown): EffectInstance[] {
  return asList(stored)
    .map((effect) => normaliseEffectInstance(effect))
    .filter((effect) => effect !== undefined);
}
