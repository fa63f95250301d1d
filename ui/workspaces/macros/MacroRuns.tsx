import { Check, ChevronRight, type LucideIcon, OctagonX, Square, TriangleAlert, X } from 'lucide-react';
import { useState } from 'react';
import { counted } from '../../../domain/core/text';
import type { MacroRun, MacroRunLogEntry } from '../../../domain/macros/runs';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { cancelMacroRun } from '../../commands/macros/run';
import { Badge, classes, EmptyState, Icon, Key } from '../../shared';

const badges = {
  running: <Badge tone="live">running</Badge>,
  completed: <Badge icon={Check}>completed</Badge>,
  failed: (
    <Badge tone="error" icon={X}>
      failed
    </Badge>
  ),
  cancelled: (
    <Badge tone="off" icon={Square}>
      cancelled
    </Badge>
  ),
} satisfies Record<MacroRun['state'], unknown>;

const marks: { [Level in MacroRunLogEntry['level']]?: LucideIcon } = { warning: TriangleAlert, error: OctagonX };

const timeOfDay = (at: number) => new Date(at).toLocaleTimeString();

/** What the macros did, the latest first. */
export function MacroRuns() {
  const app = useApp();
  const runs = useSlice(app.macros, (state) => state.runs);
  return (
    <section className="macro-runs" aria-label="Macro runs">
      {runs.length === 0 && <EmptyState title="No macro runs" body="Run a macro to see its execution log here." />}
      {runs.toReversed().map((run) => (
        <Run key={run.id} run={run} />
      ))}
    </section>
  );
}

function Run({ run }: { run: MacroRun }) {
  const app = useApp();
  const [isOpen, setOpen] = useState(false);
  const { id, macroName, state, startedAt, actionCount, error, logs } = run;
  // The last line tells what has ended the run.
  const where = state === 'running' ? undefined : logs.at(-1)?.step;
  return (
    <article className={classes('macro-run', state)}>
      <div className="line">
        {badges[state]}
        <b title={macroName}>{macroName}</b>
        <time className="figure spare">{timeOfDay(startedAt)}</time>
        <span className="figure">{counted(actionCount, 'action')}</span>
        <Key
          look="quiet"
          className="log-key"
          icon={ChevronRight}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          {counted(logs.length, 'log entry', 'log entries')}
        </Key>
        {state === 'running' && (
          <Key icon={Square} onClick={() => cancelMacroRun(app, id)}>
            Cancel
          </Key>
        )}
      </div>
      {error && (
        <p className="trouble">
          {error}
          {where && <small>{`Step ${where}`}</small>}
        </p>
      )}
      {isOpen && (
        <ol className="log">
          {logs.map((entry, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: lines have no other name
            <LogLine key={place} {...entry} />
          ))}
        </ol>
      )}
    </article>
  );
}

function LogLine({ at, level, message, step }: MacroRunLogEntry) {
  const mark = marks[level];
  return (
    <li className={level}>
      <time>{timeOfDay(at)}</time>
      <span>{mark && <Icon of={mark} small />}</span>
      <span>{message}</span>
      {step && <small>{`Step ${step}`}</small>}
    </li>
  );
}
