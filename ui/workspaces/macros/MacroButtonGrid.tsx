import { Play, Square } from 'lucide-react';
import { counted } from '../../../domain/core/text';
import { resolveWindowGridSettings } from '../../../domain/layout/grids';
import type { ControlWindow } from '../../../domain/records/layout';
import type { Macro } from '../../../domain/records/macros';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { startMacro } from '../../commands/macros/edit';
import { cancelMacroRun } from '../../commands/macros/run';
import { control, EmptyState, Icon, Tile } from '../../shared';
import { SlotGrid } from '../tiles/SlotGrid';
import '../tiles/slots.css';

const ROW_HEIGHT = 60;

/** One key for each macro: a press runs it, the next one stops it. */
export function MacroButtonGrid({ panel }: { panel: ControlWindow }) {
  const app = useApp();
  const stored = useSlice(app.show, ({ show }) => show.macros);
  const macros = stored.toSorted((a, b) => a.number - b.number || a.name.localeCompare(b.name));
  const { rows, columns } = resolveWindowGridSettings(panel);
  if (macros.length === 0) {
    return <EmptyState title="No macros" body="Create macros in the full Macros workspace, then run them here." />;
  }
  return (
    <section className="macro-buttons" aria-label="Macro execution buttons">
      <SlotGrid
        rows={rows}
        columns={columns}
        count={macros.length}
        rowHeight={ROW_HEIGHT}
        fill
        isKey={(place) => place < macros.length}
      >
        {(place) => {
          const macro = macros[place];
          return macro && <MacroButton key={macro.id} macro={macro} />;
        }}
      </SlotGrid>
    </section>
  );
}

function MacroButton({ macro }: { macro: Macro }) {
  const app = useApp();
  const { id, number, name, mode, steps } = macro;
  const runId = useSlice(
    app.macros,
    ({ runs }) => runs.find((run) => run.macroId === id && run.state === 'running')?.id,
  );
  const isRunning = runId !== undefined;
  return (
    <Tile
      kind="macro"
      number={number}
      name={name}
      active={isRunning}
      aria-pressed={isRunning}
      title={`${isRunning ? 'Stop' : 'Run'} macro ${number} ${name}`}
      {...control(`Run macro ${number} ${name}`, 'macro:<id>:run', { id })}
      onClick={() => (isRunning ? cancelMacroRun(app, runId) : startMacro(app, id))}
    >
      <Icon of={isRunning ? Square : Play} />
      <span className="count">{isRunning ? 'Running · press to stop' : contentsOf(mode, steps.length)}</span>
    </Tile>
  );
}

export const contentsOf = (mode: Macro['mode'], steps: number) =>
  mode === 'javascript' ? 'JavaScript' : counted(steps, 'step');
