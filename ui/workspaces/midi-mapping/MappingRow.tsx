import { Copy, Radio, Trash2 } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { mappingInput } from '../../../domain/control/mapping-list';
import { SELECTED_CONTROL } from '../../../domain/control/targets';
import type { MidiMapping } from '../../../domain/records/control';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { controllers, type MidiPortRecord } from '../../commands/control/controllers';
import { startMidiRelearn } from '../../commands/control/learn';
import { deleteMidiMapping, duplicateMidiMapping, updateMidiMapping } from '../../commands/control/mappings';
import { markForDelete } from '../../commands/modes/delete/marks';
import { useModeMarks } from '../../commands/modes/use-marks';
import { NumberField, TextField } from '../../fields';
import { CheckBox, classes, Field, IconKey, Key, Select } from '../../shared';
import './mapping-row.css';

interface MappingRowProps {
  mapping: MidiMapping;
  /** Of its target. */
  label: string;
  onEditTarget(): void;
}

export function MappingRow({ mapping, label, onEditTarget }: MappingRowProps) {
  const app = useApp();
  const isDeleting = useSlice(app.modes, ({ globalMode }) => globalMode === 'delete');
  const { deleteMarked } = useModeMarks('midi-mapping')(mapping.id);
  const { id, source, inputName, targetId } = mapping;
  const isOsc = source === 'osc';
  const mark = () => markForDelete(app, 'midi-mapping', [id]);
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    mark();
  };
  // In Delete mode the whole row is one key, and nothing in it can be reached.
  const asKey = isDeleting && { role: 'button', tabIndex: 0, onClick: mark, onKeyDown: press };
  return (
    <article
      aria-label={mappingInput(mapping)}
      {...asKey}
      className={classes('mapping', isDeleting && 'global-target', deleteMarked && 'delete-marked')}
    >
      <div inert={isDeleting}>
        <header>
          <b>{mappingInput(mapping)}</b>
          <span className="caption">{isOsc ? 'OSC input' : inputName}</span>
          <div>
            {!isOsc && (
              <Key
                look="quiet"
                icon={Radio}
                title="Replace this mapping's MIDI input"
                onClick={() => startMidiRelearn(app, id)}
              >
                Re-learn
              </Key>
            )}
            <IconKey icon={Copy} look="quiet" label="Duplicate mapping" onClick={() => duplicateMidiMapping(app, id)} />
            <IconKey icon={Trash2} look="quiet" label="Delete mapping" onClick={() => deleteMidiMapping(app, id)} />
          </div>
        </header>
        <div className="mapping-fields">
          <div className="field mapping-goal">
            <span>Target</span>
            <div className="input">
              <b title={label}>{label}</b>
              <small title={targetId}>{targetId}</small>
              <Key look="quiet" onClick={onEditTarget}>
                Edit
              </Key>
            </div>
          </div>
          <SourceField mapping={mapping} />
          {isOsc ? <OscFields mapping={mapping} /> : <MidiFields mapping={mapping} />}
        </div>
      </div>
    </article>
  );
}

interface FieldsProps {
  mapping: MidiMapping;
}

function SourceField({ mapping: { id, source } }: FieldsProps) {
  const app = useApp();
  // Each kind of messages has a range of its own.
  const fields = {
    midi: { source: 'midi', inputMin: 0, inputMax: 127 },
    osc: { source: 'osc', inputMin: 0, inputMax: 1, feedbackEnabled: false },
  } as const;
  return (
    <Field label="Source">
      <Select
        value={source}
        options={[
          { value: 'midi', label: 'MIDI' },
          { value: 'osc', label: 'OSC' },
        ]}
        onChange={(chosen) => updateMidiMapping(app, id, fields[chosen])}
      />
    </Field>
  );
}

type NumberName = {
  [Name in keyof MidiMapping]: MidiMapping[Name] extends number ? Name : never;
}[keyof MidiMapping];

interface NumberProps extends FieldsProps {
  label: string;
  name: NumberName;
  min?: number;
  max?: number;
  integer?: boolean;
}

function NumberOf({ mapping, label, name, ...rules }: NumberProps) {
  const app = useApp();
  return (
    <Field label={label}>
      <NumberField
        step="any"
        {...rules}
        value={mapping[name]}
        onCommit={(value) => updateMidiMapping(app, mapping.id, { [name]: value })}
      />
    </Field>
  );
}

function OscFields({ mapping }: FieldsProps) {
  const app = useApp();
  const { id, oscAddress } = mapping;
  return (
    <>
      <Field label="OSC address" className="wide">
        <TextField
          value={oscAddress}
          onCommit={(text) => updateMidiMapping(app, id, { oscAddress: text.startsWith('/') ? text : `/${text}` })}
        />
      </Field>
      <NumberOf mapping={mapping} label="Input min" name="inputMin" />
      <NumberOf mapping={mapping} label="Input max" name="inputMax" />
      <NumberOf mapping={mapping} label="Control min" name="controlMin" />
      <NumberOf mapping={mapping} label="Control max" name="controlMax" />
    </>
  );
}

const MIDI_VALUE = { integer: true, min: 0, max: 127 };

function MidiFields({ mapping }: FieldsProps) {
  const app = useApp();
  const inputs = useSlice(controllers(app), (state) => state.midiInputs);
  const outputs = useSlice(controllers(app), (state) => state.midiOutputs);
  const { id, inputId, inputName, outputId, outputName, messageType, feedbackEnabled } = mapping;
  const change = (fields: Partial<MidiMapping>) => updateMidiMapping(app, id, fields);
  const isNote = messageType === 'note';
  const choosesOption = mapping.targetKind === 'select' || mapping.targetId === SELECTED_CONTROL;
  const nameOf = (ports: readonly MidiPortRecord[], portId: string, known: string, any: string) =>
    portId === '*' ? any : (ports.find((port) => port.id === portId)?.name ?? known);
  return (
    <>
      <Field label="Input" className="wide">
        <Select
          value={inputId}
          options={portOptions('Any input', inputs, { id: inputId, name: inputName })}
          onChange={(portId) =>
            change({ inputId: portId, inputName: nameOf(inputs, portId, inputName, 'Any MIDI input') })
          }
        />
      </Field>
      <Field label="Message" className="wide">
        <Select
          value={messageType}
          options={[
            { value: 'note', label: 'Note' },
            { value: 'control-change', label: 'Control Change' },
          ]}
          onChange={(messageType) => change({ messageType })}
        />
      </Field>
      <NumberOf mapping={mapping} label="Channel" name="channel" integer min={1} max={16} />
      <NumberOf mapping={mapping} label={isNote ? 'Note' : 'CC'} name="number" {...MIDI_VALUE} />
      <Field label="Feedback output" className="wide">
        <Select
          value={outputId}
          options={portOptions('All outputs', outputs, { id: outputId, name: outputName })}
          onChange={(portId) =>
            change({ outputId: portId, outputName: nameOf(outputs, portId, outputName, 'All MIDI outputs') })
          }
        />
      </Field>
      <CheckBox
        label="Feedback"
        checked={feedbackEnabled}
        onChange={(feedbackEnabled) => change({ feedbackEnabled })}
      />
      {isNote && choosesOption && <OptionFields mapping={mapping} />}
      <NumberOf mapping={mapping} label="Note on value" name="noteOnValue" />
      <NumberOf mapping={mapping} label="Note off value" name="noteOffValue" />
      <NumberOf mapping={mapping} label="Input min" name="inputMin" {...MIDI_VALUE} />
      <NumberOf mapping={mapping} label="Input max" name="inputMax" {...MIDI_VALUE} />
      <NumberOf mapping={mapping} label="Control min" name="controlMin" />
      <NumberOf mapping={mapping} label="Control max" name="controlMax" />
    </>
  );
}

/** What a key does with a list of options. */
function OptionFields({ mapping }: FieldsProps) {
  const app = useApp();
  const { id, selectNoteAction } = mapping;
  return (
    <>
      <Field label="Dropdown action" className="wide">
        <Select
          value={selectNoteAction}
          options={[
            { value: 'forward', label: 'Cycle forward' },
            { value: 'backward', label: 'Cycle backward' },
            { value: 'value', label: 'Specific option number' },
          ]}
          onChange={(selectNoteAction) => updateMidiMapping(app, id, { selectNoteAction })}
        />
      </Field>
      {selectNoteAction === 'value' && (
        <NumberOf mapping={mapping} label="Option number (1 = first)" name="selectOptionNumber" integer min={1} />
      )}
    </>
  );
}

/** The device of the mapping stays in the list while it is unplugged. */
function portOptions(any: string, ports: readonly MidiPortRecord[], own: MidiPortRecord) {
  const isKnown = own.id === '*' || ports.some(({ id }) => id === own.id);
  const all = isKnown ? ports : [...ports, own];
  return [{ value: '*', label: any }, ...all.map(({ id, name }) => ({ value: id, label: name }))];
}
