import { Plus } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { Macro } from '../../../domain/records/macros';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { addMacro } from '../../commands/macros/edit';
import { classes, EmptyState, Key, type Tab, Tabs } from '../../shared';
import { AiBuilder, type MacroPrompt } from './AiBuilder';
import { FixtureMacroPanel } from './FixtureMacroPanel';
import { LocalApi } from './LocalApi';
import { contentsOf } from './MacroButtonGrid';
import { MacroEditor } from './MacroEditor';
import { MacroRuns } from './MacroRuns';

type MacroTab = 'edit' | 'ai' | 'api' | 'runs';

const tabs: readonly Tab<MacroTab>[] = [
  { id: 'edit', label: 'Edit' },
  { id: 'ai', label: 'AI Builder' },
  { id: 'api', label: 'Local API' },
  { id: 'runs', label: 'Runs' },
];

/** Where macros are written and recorded, and where one sees what became of them. */
export default function MacrosWorkspace() {
  const app = useApp();
  const [tab, setTab] = useState<MacroTab>('edit');
  const [prompt, setPrompt] = useState<MacroPrompt>({ text: '' });
  const macros = useSlice(app.show, ({ show }) => show.macros);
  const selectedId = useSlice(app.macros, (state) => state.selectedMacroId);
  const selected = macros.find(({ id }) => id === selectedId) ?? macros[0];
  return (
    <div className="macros">
      <div className="macros-workspace">
        <div className="tab-bar">
          <Tabs<MacroTab> label="Macros workspace" tabs={tabs} active={tab} onSelect={setTab} />
          <div className="workspace-actions">
            <Key look="primary" icon={Plus} onClick={() => addMacro(app)}>
              New Macro
            </Key>
          </div>
        </div>
        <FixtureMacroPanel />
        {macros.length === 0 ? (
          <EmptyState title="No macros" body="Create a macro, record actions, or ask AI to draft one." />
        ) : (
          <MacroList macros={macros} selected={selected} />
        )}
        {tab === 'api' && <LocalApi />}
        {tab === 'runs' && <MacroRuns />}
        {tab === 'ai' && (
          <AiBuilder prompt={prompt} onPrompt={setPrompt} onDone={() => setTab('edit')} onRun={() => setTab('runs')} />
        )}
        {tab === 'edit' && selected && (
          <MacroEditor
            key={selected.id}
            macro={selected}
            onEditPrompt={() => {
              setPrompt({ text: selected.aiPrompt ?? '', macroId: selected.id });
              setTab('ai');
            }}
          />
        )}
        {tab === 'edit' && !selected && <EmptyState title="No macro selected" body="Create a macro to begin." />}
      </div>
    </div>
  );
}

function MacroList({ macros, selected }: { macros: readonly Macro[]; selected: Macro | undefined }) {
  const app = useApp();
  const recordingId = useSlice(app.macros, (state) => state.recordingMacroId);
  const list = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a macro comes into sight when it is chosen
  useEffect(() => {
    list.current?.querySelector('.selected')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [selected?.id]);
  return (
    <nav ref={list} className="macro-list" aria-label="Macros">
      {macros.map(({ id, number, name, mode, steps }) => (
        <button
          key={id}
          type="button"
          aria-current={id === selected?.id}
          className={classes('macro-item', id === selected?.id && 'selected', id === recordingId && 'recording')}
          onClick={() => app.macros.setState({ selectedMacroId: id })}
        >
          <span className="number">{number}</span>
          <b title={name}>{name}</b>
          <small>{`${id === recordingId ? 'Recording · ' : ''}${contentsOf(mode, steps.length)}`}</small>
        </button>
      ))}
    </nav>
  );
}
