// Small cue lists for tests.

import type { Cue, CueList, CueListStep } from '../records/cues';
import { createCueFromProgrammer, createCueList, createCueListStep } from './factories';

const empty = { values: {} };

export function makeStep(number: number, fields: Partial<CueListStep> = {}, cue: Partial<Cue> = {}): CueListStep {
  const step = createCueListStep({ ...createCueFromProgrammer(empty, number), ...cue });
  return { ...step, id: `step-${number}`, ...fields };
}

/** A list with steps of these settings, "step-1" and up. */
export function makeList(steps: Partial<CueListStep>[], fields: Partial<CueList> = {}): CueList {
  return { ...createCueList(1), steps: steps.map((step, index) => makeStep(index + 1, step)), ...fields };
}
