import { normalisePowerPhase } from '../../../../domain/power/sources';
import type { PowerSource } from '../../../../domain/records/power';
import { CommitSelect, CommitTextArea, NumberField, OptionalNumberField, TextField } from '../../../fields';
import { CheckBox, Field } from '../../../shared';

const phases = ['', '1', '2', '3'].map((value) => ({ value, label: value || '—' }));

interface SourceFieldsProps {
  source: PowerSource;
  /** All that may feed it. */
  parents: readonly PowerSource[];
  onChange(fields: Partial<PowerSource>): void;
}

export function SourceFields({ source, parents, onChange }: SourceFieldsProps) {
  const { circuitNumber } = source;
  const text = (key: 'name' | 'type' | 'connector' | 'location', label: string, more = {}, width = 'power-wide') => (
    <Field label={label} className={width}>
      <TextField {...more} value={source[key] ?? ''} onCommit={(typed) => onChange({ [key]: typed })} />
    </Field>
  );
  return (
    <div className="power-fields">
      {text('name', 'Name')}
      {text('type', 'Type', { placeholder: 'Distro, Socapex, outlet…' })}
      {text('connector', 'Connector', { list: 'power-connector-options' })}
      <Field label="Parent distribution" className="power-wide">
        <CommitSelect<string>
          isOneOfMany
          value={source.parentSourceId ?? ''}
          options={[{ value: '', label: '—' }, ...parents.map(({ id, name }) => ({ value: id, label: name }))]}
          onCommit={(id) => onChange({ parentSourceId: id || undefined })}
        />
      </Field>
      <Field label="Voltage">
        <NumberField min={1} value={source.voltage} onCommit={(voltage) => onChange({ voltage })} />
      </Field>
      <Field label="Phase">
        <CommitSelect<string>
          value={String(source.phase ?? '')}
          options={phases}
          onCommit={(phase) => onChange({ phase: normalisePowerPhase(phase) })}
        />
      </Field>
      <Field label="Rating A">
        <NumberField
          min={0.1}
          step={0.1}
          value={source.ratingAmps}
          onCommit={(ratingAmps) => onChange({ ratingAmps })}
        />
      </Field>
      <Field label="Cable length m">
        <OptionalNumberField
          min={0}
          step={0.5}
          placeholder="Not specified"
          value={source.cableLengthMetres}
          onCommit={(cableLengthMetres) => onChange({ cableLengthMetres })}
        />
      </Field>
      {circuitNumber !== undefined && (
        <Field label="Circuit number">
          <NumberField
            integer
            min={1}
            value={circuitNumber}
            onCommit={(number) => onChange({ circuitNumber: number })}
          />
        </Field>
      )}
      {text('location', 'Location', {}, circuitNumber === undefined ? 'power-wider' : '')}
      <CheckBox
        label="Fixtures can connect directly"
        checked={source.assignable !== false}
        onChange={(assignable) => onChange({ assignable })}
      />
      <Field label="Notes" className="power-notes">
        <CommitTextArea rows={1} value={source.notes ?? ''} onCommit={(notes) => onChange({ notes })} />
      </Field>
    </div>
  );
}
