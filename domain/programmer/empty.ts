import { createRecord } from '../core/maps';
import { isEffectOn } from '../effects/run';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';

export function createEmptyProgrammer(): Programmer {
  return { blind: false, values: createRecord(), undoStack: [], redoStack: [] };
}

/** Neither values nor effects nor pixels come from the hand. */
export function isHandEmpty({ effects, pixelMapper }: Show, { values }: Programmer): boolean {
  return Object.keys(values).length === 0 && !effects.some(isEffectOn) && !pixelMapper.enabled;
}

/**
 * Blind for a hand that undo brings back. If it is to stay on, it does so for any; it comes back only with one that it kept
 * off the stage, and goes with it.
 */
export function blindAgain(staysOn: boolean, wasKeptOff: boolean): Pick<Programmer, 'blind' | 'isBlindBack'> {
  return { blind: staysOn || wasKeptOff, isBlindBack: (!staysOn && wasKeptOff) || undefined };
}

/** The programmer with nothing to take back. */
export function withoutStacks(programmer: Programmer): Programmer {
  if (programmer.undoStack.length === 0 && programmer.redoStack.length === 0) return programmer;
  return { ...programmer, undoStack: [], redoStack: [] };
}
