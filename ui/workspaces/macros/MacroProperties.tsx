import type { Macro } from '../../../domain/records/macros';
import { useApp } from '../../app/context';
import { updateMacro } from '../../commands/macros/edit';
import { CommitTextArea, NumberDial, TextField } from '../../fields';
import { Dial, Field, Select } from '../../shared';

const modes = [
  { value: 'steps', label: 'Step based' },
  { value: 'javascript', label: 'JavaScript' },
] as const;

const errorPolicies = [
  { value: 'stop', label: 'Stop on error' },
  { value: 'continue', label: 'Continue with warning' },
] as const;

export function MacroProperties({ macro }: { macro: Macro }) {
  const app = useApp();
  const { id, number, name, mode, errorPolicy, timeoutMs, description } = macro;
  const change = (patch: Partial<Macro>) => void updateMacro(app, id, patch);
  return (
    <div className="macro-properties">
      <div className="pair">
        <NumberDial label="Number" integer min={1} value={number} onCommit={(number) => change({ number })} />
        <Dial label="Name">
          <TextField required className="" value={name} onCommit={(name) => change({ name })} />
        </Dial>
      </div>
      <Dial label="Mode">
        <Select value={mode} options={modes} onChange={(mode) => change({ mode })} />
      </Dial>
      <Dial label="Error handling">
        <Select value={errorPolicy} options={errorPolicies} onChange={(errorPolicy) => change({ errorPolicy })} />
      </Dial>
      <NumberDial
        label="Timeout (ms)"
        integer
        min={100}
        max={300_000}
        value={timeoutMs}
        onCommit={(timeoutMs) => change({ timeoutMs })}
      />
      <Field label="Description">
        <CommitTextArea
          rows={2}
          placeholder="Description"
          value={description}
          onCommit={(description) => change({ description })}
        />
      </Field>
    </div>
  );
}
