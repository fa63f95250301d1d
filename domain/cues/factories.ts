// New cues, steps and cue lists. Everything that records starts from these.

import { createId } from '../core/ids';
import { createRecord } from '../core/maps';
import { snapshotEffect } from '../effects/snapshots';
import type { Cue, CueList, CueListStep, CueValue, CueValues, RecordMode } from '../records/cues';
import type { EffectInstance } from '../records/effects';
import type { PixelMapperSnapshot } from '../records/pixel-mapper';
import type { Programmer } from '../records/programmer';

/** The programmer is read only when no values are given. */
export function createCueFromProgrammer(
  programmer: Pick<Programmer, 'values'>,
  number: number,
  name = `Cue ${number}`,
  effects: readonly EffectInstance[] = [],
  pixelMapper?: PixelMapperSnapshot,
  recordMode: RecordMode = 'channel',
  values: CueValues = programmerCueValues(programmer),
): Cue {
  return {
    id: createId('cue'),
    number,
    name,
    recordMode,
    values,
    fixtureTimings: createRecord(),
    effects: effects.map(snapshotEffect),
    ...(pixelMapper && { pixelMapper }),
    fadeIn: 0,
    fadeOut: 0,
    delayIn: 0,
    delayOut: 0,
    priority: 'normal',
    faderMode: 'normal',
    releaseBehaviour: 'previous',
    legend: `Cue ${number}`,
    colour: '#6bb7ff',
  };
}

/** Everything that the programmer holds; what `keep` refuses is left out. */
export function programmerCueValues(
  { values }: Pick<Programmer, 'values'>,
  keep: (entry: Programmer['values'][string][string]) => boolean = () => true,
): CueValues {
  const cueValues: CueValues = createRecord();
  for (const [targetId, entries] of Object.entries(values)) {
    const kept = Object.entries(entries).filter(([, entry]) => keep(entry));
    if (kept.length === 0) continue;
    cueValues[targetId] = createRecord(
      kept.map(([key, entry]): [string, CueValue] => [key, createCueValue(entry.value, entry.paletteId)]),
    );
  }
  return cueValues;
}

export function createCueValue(value: number, paletteId: string | undefined): CueValue {
  return paletteId ? { value, paletteId } : { value };
}

export function createCueListStep(cue: Cue): CueListStep {
  return {
    id: createId('cue-list-step'),
    cue,
    label: cue.name,
    notes: '',
    tags: [],
    followMode: 'wait-for-go',
    trackingMode: 'state',
    fadeTime: cue.fadeIn,
    delayTime: cue.delayIn,
    followTime: 0,
    waitTime: 0,
    mark: false,
    release: false,
  };
}

/** What a list is called until somebody gives it a name. */
export const cueListName = (number: number): string => `Cue List ${number}`;

export function createCueList(number: number): CueList {
  return {
    id: createId('cue-list'),
    number,
    name: cueListName(number),
    description: '',
    notes: '',
    tags: [],
    steps: [],
    currentStepIndex: 0,
    moveInDark: 'off',
    mode: 'manual',
    direction: 'forward',
    releaseBehaviour: 'timed',
    priority: 'normal',
    faderMode: 'normal',
    loop: false,
    loopCount: 0,
    autoReset: false,
    autoRelease: false,
    active: false,
    paused: false,
    completedLoops: 0,
    timecodeSource: 'internal',
    timecodeFrameRate: 25,
    timecodeOffset: 0,
    timecodePausedAt: 0,
    timecodeRunning: false,
  };
}
