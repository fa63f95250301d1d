import type { MacroRun } from '../../../domain/macros/runs';

/** What this window does with the macros of the show. */
export interface MacrosState {
  /** The one that the workspace shows; the first when it is not there. */
  selectedMacroId: string | null;
  /** What the operator does becomes a step of this macro. */
  recordingMacroId: string | null;
  /** The latest ones, oldest first. */
  runs: MacroRun[];
}
