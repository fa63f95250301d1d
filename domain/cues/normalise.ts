// Cues and cue lists as they come from files of any age.

import { normaliseAudioTimeline } from '../audio/timeline';
import { createId } from '../core/ids';
import { createRecord, isRecord } from '../core/maps';
import { clampNumber, isFiniteNumber } from '../core/numbers';
import { normaliseFrameRate } from '../core/timecode';
import { normaliseEffects } from '../effects/instance';
import { normalisePixelMapperSnapshot } from '../pixel-mapper/layouts';
import type { PixelMapperLayout } from '../pixel-mapper/records';
import { normaliseTimecodeSource } from './clock';
import type {
  Cue,
  CueList,
  CueListReleaseState,
  CueListStep,
  CueValue,
  CueValues,
  FrameRate,
  PlaybackReference,
  Priority,
  ShowCuePlayback,
  TimingCurve,
  ValueTiming,
} from './records';

type Fields = Record<string, unknown>;

/** What cues and cue lists refer to in the rest of the show. */
export interface CueReferences {
  pixelMapperLayouts: readonly PixelMapperLayout[];
  /** The layout of the live pixel mapper, for looks whose own layout is gone. */
  pixelMapperLayoutId: string;
  showCues: readonly { id: string }[];
}

const priorities: readonly Priority[] = ['low', 'normal', 'high', 'programmer', 'very-high'];
const curves: readonly TimingCurve[] = ['linear', 'ease-in', 'ease-out', 'ease-in-out', 'step'];
const timingFields = ['fadeTime', 'delayTime', 'fadeOutTime', 'delayOutTime'] as const;

export function normaliseCue(stored: unknown, index: number, references: CueReferences): Cue {
  const { pixelMapper, playbackReferences, ...fields } = isRecord(stored) ? stored : ({} as Fields);
  const number = isFiniteNumber(fields.number) ? fields.number : index + 1;
  const name = text(fields.name) || `Cue ${number}`;
  const fadeIn = seconds(fields.fadeIn, 0);
  const cue: Cue = {
    ...fields,
    id: text(fields.id) || createId('cue'),
    number,
    name,
    recordMode: oneOf(['channel', 'fixture', 'stage'], fields.recordMode, 'channel'),
    values: normaliseCueValues(fields.values),
    fixtureTimings: normaliseFixtureTimings(fields.fixtureTimings),
    effects: normaliseEffects(fields.effects),
    fadeIn,
    fadeOut: seconds(fields.fadeOut, fadeIn),
    delayIn: seconds(fields.delayIn, 0),
    delayOut: seconds(fields.delayOut, 0),
    priority: oneOf(priorities, fields.priority, 'normal'),
    faderMode: oneOf(['normal', 'fade-to-fader'], fields.faderMode, 'normal'),
    releaseBehaviour: text(fields.releaseBehaviour) || 'previous',
    legend: text(fields.legend) || name,
    colour: text(fields.colour) || '#6bb7ff',
  };
  if (isRecord(pixelMapper)) {
    const { pixelMapperLayouts, pixelMapperLayoutId } = references;
    cue.pixelMapper = normalisePixelMapperSnapshot(pixelMapper, pixelMapperLayouts, pixelMapperLayoutId);
  }
  if (Array.isArray(playbackReferences)) cue.playbackReferences = playbackReferences.flatMap(normaliseReference);
  return cue;
}

/** Keeps the entries that hold a number. */
export function normaliseCueValues(stored: unknown): CueValues {
  const values: CueValues = createRecord();
  if (!isRecord(stored)) return values;
  for (const targetId of Object.keys(stored)) {
    const attributes = stored[targetId];
    if (!isRecord(attributes)) continue;
    const target = createRecord<CueValue>();
    for (const key of Object.keys(attributes)) {
      const value = attributes[key];
      if (isRecord(value) && isFiniteNumber(value.value)) target[key] = normaliseCueValue(value, value.value);
    }
    values[targetId] = target;
  }
  return values;
}

function normaliseCueValue(stored: Fields, value: number): CueValue {
  if (isSimpleValue(stored)) return stored;
  const entry: CueValue = { value };
  if (text(stored.paletteId)) entry.paletteId = stored.paletteId as string;
  const timing = normaliseValueTiming(stored.timing);
  if (timing) entry.timing = timing;
  return entry;
}

/** Nearly all of a show's millions of values are; these need no copy. */
function isSimpleValue(stored: Fields | CueValue): stored is CueValue {
  for (const field in stored) {
    if (field !== 'value' && (field !== 'paletteId' || !text(stored.paletteId))) return false;
  }
  return true;
}

/** Nothing when the timing sets nothing. */
export function normaliseValueTiming(stored: unknown): ValueTiming | undefined {
  if (!isRecord(stored)) return undefined;
  const timing: ValueTiming = {};
  for (const field of timingFields) {
    if (isFiniteNumber(stored[field])) timing[field] = Math.max(0, stored[field]);
  }
  const curve = curves.find((known) => known === stored.curve);
  if (curve) timing.curve = curve;
  return Object.keys(timing).length > 0 ? timing : undefined;
}

function normaliseFixtureTimings(stored: unknown): Record<string, ValueTiming> {
  const timings = createRecord<ValueTiming>();
  for (const [targetId, fields] of Object.entries(isRecord(stored) ? stored : {})) {
    const timing = normaliseValueTiming(fields);
    if (timing) timings[targetId] = timing;
  }
  return timings;
}

function normaliseReference(stored: unknown): PlaybackReference[] {
  if (!isRecord(stored)) return [];
  const { playbackId, level, cueListStepId } = stored;
  if (typeof playbackId !== 'string' || !isFiniteNumber(level)) return [];
  const reference = { playbackId, level: clampNumber(level, 0, 100) };
  return [typeof cueListStepId === 'string' ? { ...reference, cueListStepId } : reference];
}

export function normaliseCueListStep(stored: unknown, index: number, references: CueReferences): CueListStep {
  const { linkStepId, timecodeStart, timecodeEnd, ...fields } = isRecord(stored) ? stored : ({} as Fields);
  const cue = normaliseCue(fields.cue, index, references);
  return {
    ...fields,
    id: text(fields.id) || createId('cue-list-step'),
    cue,
    label: text(fields.label) || cue.name,
    notes: text(fields.notes),
    tags: texts(fields.tags),
    followMode: oneOf(
      ['wait-for-go', 'auto-follow', 'with-previous', 'after-previous', 'timecode'],
      fields.followMode,
      'wait-for-go',
    ),
    trackingMode: oneOf(
      ['state', 'track', 'cue-only', 'block', 'solo', 'solo-excluding-shapes'],
      fields.trackingMode,
      'state',
    ),
    fadeTime: seconds(fields.fadeTime, cue.fadeIn),
    delayTime: seconds(fields.delayTime, cue.delayIn),
    followTime: seconds(fields.followTime, 0),
    waitTime: seconds(fields.waitTime, 0),
    mark: Boolean(fields.mark),
    release: Boolean(fields.release),
    ...(text(linkStepId) && { linkStepId: linkStepId as string }),
    ...(isFiniteNumber(timecodeStart) && { timecodeStart: Math.max(0, timecodeStart) }),
    ...(isFiniteNumber(timecodeEnd) && { timecodeEnd }),
  };
}

export function normaliseCueList(stored: unknown, index: number, references: CueReferences): CueList {
  const {
    nextStepIndex,
    stepStartedAt,
    stepStarts,
    timecodeStartedAt,
    timecodeLastReceivedAt,
    timecodeClockId,
    showCuePlayback,
    audioTimeline,
    releaseState,
    ...fields
  } = isRecord(stored) ? stored : ({} as Fields);
  const number = isFiniteNumber(fields.number) ? fields.number : index + 1;
  const steps = (Array.isArray(fields.steps) ? fields.steps : [])
    .filter(isRecord)
    .map((step, place) => normaliseCueListStep(step, place, references));
  const stepIndex = (value: unknown, fallback: number) =>
    Math.min(Math.max(0, steps.length - 1), Math.max(0, isFiniteNumber(value) ? Math.round(value) : fallback));
  const currentStepIndex = stepIndex(fields.currentStepIndex, 0);
  const timecodeOffset = seconds(fields.timecodeOffset, 0);
  const cueList: CueList = {
    ...fields,
    id: text(fields.id) || createId('cue-list'),
    number,
    name: text(fields.name) || `Cue List ${number}`,
    description: text(fields.description),
    notes: text(fields.notes),
    tags: texts(fields.tags),
    steps,
    moveInDark: oneOf(['off', 'disabled', 'early', 'late'], fields.moveInDark, 'off'),
    mode: oneOf(['manual', 'timed', 'timecode', 'chase', 'step'], fields.mode, 'manual'),
    direction: oneOf(['forward', 'reverse', 'bounce'], fields.direction, 'forward'),
    releaseBehaviour: oneOf(releaseBehaviours, fields.releaseBehaviour, 'timed'),
    priority: oneOf(priorities, fields.priority, 'normal'),
    faderMode: oneOf(['normal', 'fade-to-fader'], fields.faderMode, 'normal'),
    loop: Boolean(fields.loop),
    loopCount: seconds(fields.loopCount, 0),
    autoReset: Boolean(fields.autoReset),
    autoRelease: Boolean(fields.autoRelease),
    timecodeSource: normaliseTimecodeSource(fields.timecodeSource),
    timecodeFrameRate: normaliseFrameRate(fields.timecodeFrameRate) as FrameRate,
    timecodeOffset,
    currentStepIndex,
    active: Boolean(fields.active),
    paused: Boolean(fields.paused),
    completedLoops: seconds(fields.completedLoops, 0),
    timecodePausedAt: seconds(fields.timecodePausedAt, timecodeOffset),
    timecodeRunning: Boolean(fields.timecodeRunning),
    manualTimecodeStep: Boolean(fields.manualTimecodeStep),
    showCueDirectOutput: Boolean(fields.showCueDirectOutput),
  };
  if (isFiniteNumber(nextStepIndex)) cueList.nextStepIndex = stepIndex(nextStepIndex, 0);
  if (isFiniteNumber(stepStartedAt)) cueList.stepStartedAt = stepStartedAt;
  if (isFiniteNumber(timecodeStartedAt)) cueList.timecodeStartedAt = timecodeStartedAt;
  if (isFiniteNumber(timecodeLastReceivedAt)) cueList.timecodeLastReceivedAt = timecodeLastReceivedAt;
  if (text(timecodeClockId)) cueList.timecodeClockId = timecodeClockId as string;
  const starts = normaliseStepStarts(stepStarts, steps);
  if (starts) cueList.stepStarts = starts;
  const songClock = normaliseSongClock(showCuePlayback);
  if (songClock && references.showCues.some(({ id }) => id === songClock.showCueId))
    cueList.showCuePlayback = songClock;
  const timeline = normaliseAudioTimeline(audioTimeline);
  if (timeline) cueList.audioTimeline = timeline;
  if (isRecord(releaseState) && isFiniteNumber(releaseState.startedAt)) {
    cueList.releaseState = {
      behaviour: oneOf(releaseBehaviours, releaseState.behaviour, 'timed'),
      stepIndex: stepIndex(releaseState.stepIndex, currentStepIndex),
      startedAt: releaseState.startedAt,
      duration: seconds(releaseState.duration, 0),
    };
  }
  return cueList;
}

const releaseBehaviours: readonly CueListReleaseState['behaviour'][] = [
  'immediate',
  'timed',
  'preserve',
  'restore-previous',
];

function normaliseStepStarts(stored: unknown, steps: readonly CueListStep[]): Record<string, number> | undefined {
  if (!isRecord(stored)) return undefined;
  const starts = createRecord<number>();
  for (const { id } of steps) {
    const start = Object.hasOwn(stored, id) ? stored[id] : undefined;
    if (isFiniteNumber(start)) starts[id] = start;
  }
  return Object.keys(starts).length > 0 ? starts : undefined;
}

function normaliseSongClock(stored: unknown): ShowCuePlayback | undefined {
  if (!isRecord(stored)) return undefined;
  return {
    showCueId: text(stored.showCueId),
    songId: text(stored.songId),
    localTime: seconds(stored.localTime, 0),
    anchoredAt: isFiniteNumber(stored.anchoredAt) ? stored.anchoredAt : 0,
    running: Boolean(stored.running) && isFiniteNumber(stored.anchoredAt),
    source: normaliseTimecodeSource(stored.source),
  };
}

function oneOf<T>(known: readonly T[], value: unknown, fallback: T): T {
  return known.find((entry) => entry === value) ?? fallback;
}

/** A time or count that cannot be negative. */
function seconds(value: unknown, fallback: number): number {
  return isFiniteNumber(value) ? Math.max(0, value) : fallback;
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

function texts(value: unknown): string[] {
  return (Array.isArray(value) ? value : []).filter((entry) => typeof entry === 'string');
}
