import { createRecord } from '../core/maps';
import type { Programmer } from './records';

export function createEmptyProgrammer(): Programmer {
  return { blind: false, values: createRecord(), undoStack: [], redoStack: [] };
}
