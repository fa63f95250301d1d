import type { MacroRun, MacroRunLogEntry } from '../../../domain/macros/runs';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';

// What macros did in this window. Nobody reads thousands of lines a second, so the log gets them in bundles.

const mostRuns = 30;
const mostLines = 200;
const bundleMs = 50;

const newLines = perApp(() => new Map<string, MacroRunLogEntry[]>());

/** The latest runs, oldest first. */
export function macroRuns(app: App): MacroRun[] {
  bundle(app);
  return app.macros.getState().runs;
}

/** When the list is full, the oldest one that has ended goes: the others can still be stopped. */
export function addMacroRun(app: App, run: MacroRun): void {
  const runs = [...macroRuns(app), run];
  const oldest = runs.findIndex(({ state }) => state !== 'running');
  app.macros.setState({ runs: runs.length > mostRuns ? runs.toSpliced(Math.max(0, oldest), 1) : runs });
}

export function updateMacroRun(app: App, runId: string, fields: Partial<MacroRun>): void {
  app.macros.setState({ runs: macroRuns(app).map((run) => (run.id === runId ? { ...run, ...fields } : run)) });
}

export function appendMacroRunLog(app: App, runId: string, entry: Omit<MacroRunLogEntry, 'at'>): void {
  const lines = newLines(app);
  if (lines.size === 0) app.clock.after(bundleMs, () => bundle(app));
  const ofRun = lines.get(runId) ?? [];
  lines.set(runId, ofRun);
  ofRun.push({ at: app.clock.date(), ...entry });
  if (ofRun.length >= 2 * mostLines) ofRun.splice(0, mostLines);
}

function bundle(app: App): void {
  const lines = newLines(app);
  if (lines.size === 0) return;
  const runs = app.macros.getState().runs.map((run) => {
    const added = lines.get(run.id);
    return added ? { ...run, logs: [...run.logs, ...added].slice(-mostLines) } : run;
  });
  lines.clear();
  app.macros.setState({ runs });
}
