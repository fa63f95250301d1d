import { useEffect, useRef, useState } from 'react';
import { powerSourceRoot } from '../../../../domain/power/edit-sources';
import type { PowerPhase, PowerSource } from '../../../../domain/power/records';
import { flattenPowerSourceTree, powerSourceDescendants } from '../../../../domain/power/sources';
import { useApp } from '../../../app/context';
import { savePowerSources } from '../../../commands/rig-drawings/power';
import { CommitSelect, CommitTextArea, NumberField, OptionalNumberField, TextField } from '../../../fields';
import { CheckBox, Dialog, Field, Key } from '../../../shared';
import { useWayOut } from '../scene/use-way-out';

const nothingCollapsed: ReadonlySet<string> = new Set();
const phases = ['', '1', '2', '3'].map((value) => ({ value, label: value || '—' }));

/** One distribution with all that it feeds, on a copy. Every way out keeps what was changed. */
export function PowerSourceEditor({ sourceId, onClose }: { sourceId: string; onClose(): void }) {
  const app = useApp();
  const [edited] = useState(() => {
    const { powerSources } = app.show.getState().show;
    return powerSourceDescendants(powerSourceRoot(sourceId, powerSources), powerSources);
  });
  const [sources, setSources] = useState(() =>
    app.show.getState().show.powerSources.filter(({ id }) => edited.has(id)),
  );
  // A field that is still being edited says so only while the dialog closes.
  const latest = useRef(sources);
  const isSaved = useRef(false);
  const change = (next: PowerSource[]) => {
    latest.current = next;
    setSources(next);
  };
  const finish = () => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    if (isSaved.current) return;
    isSaved.current = true;
    savePowerSources(app, edited, latest.current);
    onClose();
  };
  useWayOut(finish, false);
  const close = useRef(finish);
  close.current = finish;
  useEffect(() => {
    // Before the fields hear of it: to them Escape means the old text.
    const leave = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      close.current();
    };
    document.addEventListener('keydown', leave, { capture: true });
    return () => document.removeEventListener('keydown', leave, { capture: true });
  }, []);

  const remove = (id: string) => {
    const gone = powerSourceDescendants(id, latest.current);
    change(latest.current.filter((source) => !gone.has(source.id)));
    if (latest.current.length === 0) finish();
  };
  return (
    <Dialog
      className="power-editor"
      title="Edit Power Sources"
      subtitle="Modify the parent distribution and each connected child source."
      closeLabel="Close power source editor"
      onClose={finish}
      actions={
        <Key look="primary" onClick={finish}>
          Done
        </Key>
      }
    >
      {flattenPowerSourceTree(sources, nothingCollapsed).map(({ source, depth }) => (
        <SourceCard
          key={source.id}
          source={source}
          depth={depth}
          sources={sources}
          edited={edited}
          onChange={(fields) =>
            change(latest.current.map((entry) => (entry.id === source.id ? { ...entry, ...fields } : entry)))
          }
          onDelete={() => remove(source.id)}
        />
      ))}
    </Dialog>
  );
}

interface SourceCardProps {
  source: PowerSource;
  depth: number;
  sources: readonly PowerSource[];
  edited: ReadonlySet<string>;
  onChange(fields: Partial<PowerSource>): void;
  onDelete(): void;
}

function SourceCard({ source, depth, sources, edited, onChange, onDelete }: SourceCardProps) {
  const app = useApp();
  const { id, name, circuitNumber, parentSourceId = '', phase } = source;
  const below = powerSourceDescendants(id, sources);
  const parents = [
    ...app.show.getState().show.powerSources.filter((other) => !edited.has(other.id)),
    ...sources.filter((other) => !below.has(other.id)),
  ].map((other) => ({ value: other.id, label: other.name }));
  const text = (key: 'name' | 'type' | 'connector' | 'location', label: string, more = {}) => (
    <Field label={label}>
      <TextField {...more} value={source[key] ?? ''} onCommit={(value) => onChange({ [key]: value })} />
    </Field>
  );
  const kind = `Child source${circuitNumber === undefined ? '' : ` · Circuit ${circuitNumber}`}`;
  return (
    <section className="power-card" aria-label={name} style={{ marginLeft: 18 * Math.min(2, depth) }}>
      <header>
        <h3>
          {name}
          <small>{depth === 0 ? 'Parent distribution' : kind}</small>
        </h3>
        <Key look="danger" onClick={onDelete}>
          Delete
        </Key>
      </header>
      <div className="power-card-fields">
        {text('name', 'Name')}
        {text('type', 'Type', { placeholder: 'Distro, Socapex, outlet…' })}
        {text('connector', 'Connector', { list: 'power-connector-options' })}
        <Field label="Parent distribution">
          <CommitSelect
            value={parentSourceId}
            options={[{ value: '', label: '—' }, ...parents]}
            onCommit={(parent) => onChange({ parentSourceId: parent || undefined })}
          />
        </Field>
        <Field label="Voltage">
          <NumberField min={1} value={source.voltage ?? 230} onCommit={(voltage) => onChange({ voltage })} />
        </Field>
        <Field label="Phase">
          <CommitSelect
            value={phase === undefined ? '' : String(phase)}
            options={phases}
            onCommit={(value) => onChange({ phase: value ? (Number(value) as PowerPhase) : undefined })}
          />
        </Field>
        <Field label="Rating A">
          <NumberField
            min={0.1}
            step={0.1}
            value={source.ratingAmps ?? 16}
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
        {text('location', 'Location')}
      </div>
      <CheckBox
        label="Fixtures can connect directly"
        checked={source.assignable !== false}
        onChange={(assignable) => onChange({ assignable })}
      />
      <Field label="Notes">
        <CommitTextArea rows={2} value={source.notes ?? ''} onCommit={(notes) => onChange({ notes })} />
      </Field>
    </section>
  );
}
