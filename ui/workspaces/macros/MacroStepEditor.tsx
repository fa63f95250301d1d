import {
  ArrowDown,
  ArrowUp,
  type LucideIcon,
  Repeat,
  Split,
  Timer,
  Trash2,
  Variable,
  Workflow,
  Zap,
} from 'lucide-react';
import type { ActionDefinition } from '../../../domain/macros/catalogue';
import {
  createMacroStep,
  macroStepSummary,
  macroStepTitle,
  nestedSteps,
  type StepKind,
} from '../../../domain/macros/steps';
import type { Macro, MacroStep } from '../../../domain/records/macros';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { NumberDial, TextField } from '../../fields';
import { CheckBox, classes, Dial, Icon, IconKey, MacroSyntaxHelp, Select } from '../../shared';
import { macroCalculationHelp } from '../../shared/tables/macros';
import { InputJson } from './InputJson';

export const stepKinds: readonly { kind: StepKind; label: string; icon: LucideIcon }[] = [
  { kind: 'action', label: 'Action', icon: Zap },
  { kind: 'wait', label: 'Wait', icon: Timer },
  { kind: 'if', label: 'If / else', icon: Split },
  { kind: 'loop', label: 'Loop', icon: Repeat },
  { kind: 'variable', label: 'Variable', icon: Variable },
  { kind: 'macro', label: 'Macro', icon: Workflow },
];

const kindOptions = stepKinds.map(({ kind, label }) => ({ value: kind, label }));

interface MacroStepEditorProps {
  step: MacroStep;
  /** From 1. */
  number: number;
  isOpen: boolean;
  catalogue: readonly ActionDefinition[];
  otherMacros: readonly Macro[];
  onToggle(): void;
  onChange(step: MacroStep): void;
  onDelete(): void;
  onMove(way: 1 | -1): void;
}

/** Closed, a step is one line that says what it does. */
export function MacroStepEditor(props: MacroStepEditorProps) {
  const { step, number, isOpen, catalogue, otherMacros, onToggle, onChange, onDelete, onMove } = props;
  const icon = stepKinds.find(({ kind }) => kind === step.kind)?.icon ?? Zap;
  return (
    <li className={classes('step', isOpen && 'open', step.disabled && 'disabled')}>
      <header>
        <button type="button" className="step-line" aria-expanded={isOpen} onClick={onToggle}>
          <span className="number">{number}</span>
          <Icon of={icon} />
          <b>{macroStepTitle(step)}</b>
          {!isOpen && <Summary step={step} />}
        </button>
        <CheckBox
          aria-label="Enabled"
          title="Enabled"
          checked={!step.disabled}
          onChange={(enabled) => onChange({ ...step, disabled: !enabled })}
        />
        <IconKey look="quiet" icon={ArrowUp} label="Move step up" onClick={() => onMove(-1)} />
        <IconKey look="quiet" icon={ArrowDown} label="Move step down" onClick={() => onMove(1)} />
        <IconKey look="quiet" icon={Trash2} label="Delete step" onClick={onDelete} />
      </header>
      {isOpen && (
        <div className="step-fields">
          <Dial label="Step">
            <Select
              value={step.kind}
              options={kindOptions}
              onChange={(kind) => onChange(createMacroStep(kind, catalogue, otherMacros))}
            />
          </Dial>
          <StepFields {...{ step, catalogue, otherMacros, onChange }} />
        </div>
      )}
    </li>
  );
}

function Summary({ step }: { step: MacroStep }) {
  const summary = useSlice(useApp().show, ({ show }) => macroStepSummary(step, show));
  return <small title={summary}>{summary}</small>;
}

type StepFieldsProps = Pick<MacroStepEditorProps, 'step' | 'catalogue' | 'otherMacros' | 'onChange'>;

function StepFields({ step, catalogue, otherMacros, onChange }: StepFieldsProps) {
  switch (step.kind) {
    case 'action':
      return (
        <>
          <Dial label="Kestrane action">
            <Select
              value={step.actionId}
              options={actionOptions(catalogue, step.actionId)}
              onChange={(actionId) => {
                const example = catalogue.find(({ id }) => id === actionId)?.example;
                onChange({ ...step, actionId, input: structuredClone(example ?? {}) });
              }}
            />
          </Dial>
          <InputJson key={step.actionId} value={step.input} onCommit={(input) => onChange({ ...step, input })} />
        </>
      );
    case 'wait':
      return (
        <NumberDial
          label="Duration (ms)"
          min={0}
          value={typeof step.durationMs === 'number' ? step.durationMs : 0}
          onCommit={(durationMs) => onChange({ ...step, durationMs })}
        />
      );
    case 'if':
      return (
        <>
          <Calculation
            label="Condition"
            value={step.condition}
            onCommit={(condition) => onChange({ ...step, condition })}
          />
          <Nested step={step} />
        </>
      );
    case 'loop':
      return (
        <>
          <NumberDial
            label="Iterations"
            integer
            min={0}
            max={10_000}
            value={typeof step.count === 'number' ? step.count : 0}
            onCommit={(count) => onChange({ ...step, count })}
          />
          <Nested step={step} />
        </>
      );
    case 'variable':
      return (
        <div className="two">
          <Dial label="Name">
            <TextField className="" value={step.name} onCommit={(name) => onChange({ ...step, name })} />
          </Dial>
          <Calculation
            label="Value / calculation"
            value={textOfValue(step)}
            onCommit={(expression) => onChange({ ...step, value: { mode: 'calculated', expression } })}
          />
        </div>
      );
    case 'macro':
      return (
        <Dial label="Nested macro">
          <Select
            value={step.macroId}
            options={withPresent(
              otherMacros.map(({ id, number, name }) => ({ value: id, label: `${number} ${name}` })),
              step.macroId,
            )}
            onChange={(macroId) => onChange({ ...step, macroId })}
          />
        </Dial>
      );
  }
}

function Calculation({ label, ...field }: { label: string; value: string; onCommit(value: string): void }) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the field is the control
    <label className="dial">
      <span>
        {label} <MacroSyntaxHelp text={macroCalculationHelp} />
      </span>
      <TextField className="" aria-label={label} spellCheck={false} {...field} />
    </label>
  );
}

function Nested({ step }: { step: Extract<MacroStep, { kind: 'if' | 'loop' }> }) {
  return (
    <p className="note">
      {nestedSteps(step).join(' · ')}
      <br />
      Edit nested structures in the Advanced JSON view below.
    </p>
  );
}

/** As a calculation: what is changed here becomes one, and a text without quotes would be a name. */
function textOfValue({ value }: Extract<MacroStep, { kind: 'variable' }>): string {
  if (value.mode === 'calculated') return value.expression;
  return value.mode === 'relative' ? '0' : (JSON.stringify(value.value) ?? '');
}

const actionOptions = (catalogue: readonly ActionDefinition[], present: string) =>
  withPresent(
    catalogue
      .filter(({ id }) => id === 'macro.run' || !id.startsWith('macro.'))
      .map(({ id, title }) => ({ value: id as string, label: `${title} · ${id}` })),
    present,
  );

/** A step may name something that is not on offer: it must not look like the first of those that are. */
function withPresent(options: { value: string; label: string }[], present: string) {
  return options.some(({ value }) => value === present) ? options : [{ value: present, label: present }, ...options];
}
