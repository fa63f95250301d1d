import { createRecord } from '../core/maps';
import type { Programmer } from '../records/programmer';

export function createEmptyProgrammer(): Programmer {
  return { blind: false, values: createRecord(), undoStack: [], redoStack: [] };
}

/** The programmer with nothing to take back. */
export function withoutStacks(programmer: Programmer): Programmer {
  if (programmer.undoStack.length === 0 && programmer.redoStack.length === 0) return programmer;
  return { ...programmer, undoStack: [], redoStack: [] };
}
