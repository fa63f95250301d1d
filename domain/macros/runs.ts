export interface MacroRunLogEntry {
  at: number;
  level: 'info' | 'warning' | 'error';
  message: string;
  stepId?: string;
  /** Which step it was, for people: "3.1 Select fixtures" is the first one inside the third. */
  step?: string;
}

/** One run of a macro, and what became of it. */
export interface MacroRun {
  id: string;
  macroId: string;
  /** When it was started. */
  macroName: string;
  state: 'running' | 'completed' | 'failed' | 'cancelled';
  startedAt: number;
  finishedAt?: number;
  /** 0 until the run has completed. */
  actionCount: number;
  error?: string;
  logs: MacroRunLogEntry[];
}
