import { CircleDot, Play, Plus, Sparkles, Square, Trash2 } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { actionCatalog } from '../../../domain/macros/catalogue';
import { createMacroStep, type StepKind } from '../../../domain/macros/steps';
import { toggleIds } from '../../../domain/programmer/selection';
import type { Macro, MacroStep } from '../../../domain/records/macros';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { startMacroRecording, stopMacroRecording } from '../../commands/actions/recording';
import { changeMacroSteps, deleteMacro, startMacro } from '../../commands/macros/edit';
import { EmptyState, Icon, Key } from '../../shared';
import { MacroProperties } from './MacroProperties';
import { MacroStepEditor, stepKinds } from './MacroStepEditor';
import { Script } from './Script';
import { StepsJson } from './StepsJson';

interface MacroEditorProps {
  macro: Macro;
  /** Goes on from the words that the macro was drafted from. */
  onEditPrompt(): void;
}

export function MacroEditor({ macro, onEditPrompt }: MacroEditorProps) {
  const app = useApp();
  const isRecording = useSlice(app.macros, ({ recordingMacroId }) => recordingMacroId === macro.id);
  return (
    <section className="macro-editor" aria-label={macro.name}>
      <div className="toolbar macro-toolbar">
        <Key look="go" icon={Play} onClick={() => startMacro(app, macro.id)}>
          Run
        </Key>
        {macro.aiPrompt && (
          <Key icon={Sparkles} onClick={onEditPrompt}>
            Edit Prompt
          </Key>
        )}
        {isRecording ? (
          <Key className="recording" icon={Square} onClick={() => stopMacroRecording(app)}>
            Stop Recording
          </Key>
        ) : (
          <Key className="record-key" icon={CircleDot} onClick={() => startMacroRecording(app, macro.id)}>
            Record Actions
          </Key>
        )}
        <Key look="quiet" icon={Trash2} onClick={() => deleteMacro(app, macro)}>
          Delete
        </Key>
      </div>
      {macro.mode === 'javascript' ? <Script macro={macro} /> : <Steps macro={macro} />}
      <MacroProperties macro={macro} />
    </section>
  );
}

function Steps({ macro }: { macro: Macro }) {
  const app = useApp();
  const { id: macroId, steps } = macro;
  const macros = useSlice(app.show, ({ show }) => show.macros);
  const otherMacros = macros.filter(({ id }) => id !== macroId);
  const [open, setOpen] = useState<readonly string[]>([]);
  const toggle = (stepId: string) => setOpen((ids) => toggleIds(ids, [stepId], !ids.includes(stepId)));
  const change = (next: (steps: readonly MacroStep[]) => MacroStep[]) => void changeMacroSteps(app, macroId, next);

  const add = (kind: StepKind) => {
    const step = createMacroStep(kind, actionCatalog, otherMacros);
    toggle(step.id);
    change((present) => [...present, step]);
  };
  const replace = (old: MacroStep, step: MacroStep) => {
    // Another kind of step is another step, in the same place.
    if (step.id !== old.id) toggle(step.id);
    change((present) => present.with(placeOf(present, old), step));
  };
  const move = (step: MacroStep, way: 1 | -1) =>
    change((present) => {
      const from = placeOf(present, step);
      const neighbour = present[from + way];
      const moved = present[from];
      return neighbour && moved ? present.with(from, neighbour).with(from + way, moved) : [...present];
    });

  return (
    <>
      <StepList count={steps.length}>
        {steps.map((step, index) => (
          <MacroStepEditor
            // Two steps may have one id until the operator corrects it.
            key={steps.findIndex(({ id }) => id === step.id) === index ? step.id : `${step.id} ${index}`}
            step={step}
            number={index + 1}
            isOpen={open.includes(step.id)}
            catalogue={actionCatalog}
            otherMacros={otherMacros}
            onToggle={() => toggle(step.id)}
            onChange={(changed) => replace(step, changed)}
            onDelete={() => change((present) => present.toSpliced(placeOf(present, step), 1))}
            onMove={(way) => move(step, way)}
          />
        ))}
        {steps.length === 0 && (
          <li>
            <EmptyState title="No steps" body="Add one below, or record what you do at the desk." />
          </li>
        )}
        <li>
          <StepsJson macro={macro} />
        </li>
      </StepList>
      {/* biome-ignore lint/a11y/useSemanticElements: a row of keys is no set of fields */}
      <div className="add-keys" role="group" aria-label="Add step">
        <Icon of={Plus} />
        {stepKinds.map(({ kind, icon }) => (
          <Key key={kind} icon={icon} onClick={() => add(kind)}>
            {kind}
          </Key>
        ))}
      </div>
    </>
  );
}

/** Where the step is now. One that was recorded anew is another record with the same id. */
function placeOf(steps: readonly MacroStep[], step: MacroStep): number {
  const place = steps.indexOf(step);
  return place < 0 ? steps.findIndex(({ id }) => id === step.id) : place;
}

/** Goes on to a step that was added, by hand or by recording. */
function StepList({ count, children }: { count: number; children: ReactNode }) {
  const list = useRef<HTMLOListElement>(null);
  const before = useRef(count);
  useEffect(() => {
    if (count > before.current) list.current?.children[count - 1]?.scrollIntoView({ block: 'nearest' });
    before.current = count;
  }, [count]);
  return (
    <ol ref={list} className="steps goes-on">
      {children}
    </ol>
  );
}
