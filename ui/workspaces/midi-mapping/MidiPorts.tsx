/*
 * Shows the MIDI half of the controller ports as a section that folds: connection, last message
 * and mapping count in the summary, inputs and outputs in the body. Connection and ports come from
 * the controllers store, the mappings from the show. The key beside a port hands the port's id and
 * direction to one assigning command. Incoming messages are read in a small component of their
 * own, so that a stream of them does not redraw the port lists.
 */
import { ChevronDown } from 'lucide-react';
import { counted } from '../../../domain/core/text';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { controllers, type MidiPortRecord } from '../../commands/control/controllers';
import { midiLearn } from '../../commands/control/learn';
import { assignAllMappingsToDevice } from '../../commands/control/mappings';
import { connectMidi } from '../../commands/control/midi';
import { classes, Dot, Icon, Key } from '../../shared';
import './ports.css';

/**
 * With 12 mappings and 3 hits the summary says 3 of 12. No search is undefined, not 0, because a
 * search without hits has to read as 0 of 12.
 */
interface MidiPortsProps {
  /** Of mappings. */
  count: number;
  /** Those that a search has found. */
  found: number | undefined;
}

export function MidiPorts({ count, found }: MidiPortsProps) {
  const app = useApp();
  // The fields are selected one by one. The last message lives in the same store, and selecting
  // the whole state here would redraw the lists with it.
  const isConnected = useSlice(controllers(app), (state) => state.midiConnected);
  const status = useSlice(controllers(app), (state) => state.midiStatus);
  const inputs = useSlice(controllers(app), (state) => state.midiInputs);
  const outputs = useSlice(controllers(app), (state) => state.midiOutputs);
  // Whatever is not marked as OSC counts as MIDI, a mapping without a source included. With none,
  // the assigning keys are disabled.
  const hasMidi = useSlice(app.show, ({ show }) => show.midiMappings.some(({ source }) => source !== 'osc'));
  const isLearning = useSlice(midiLearn(app), ({ active }) => active);
  // The OSC section has the same details name, which makes the browser close one when the other
  // opens.
  return (
    <details name="controller-ports" className={classes(isLearning && 'active')}>
      <summary>
        <Dot state={isConnected ? 'live' : 'off'} />
        <b>MIDI</b>
        <span>{status}</span>
        <LastHeard />
        <small>{found === undefined ? counted(count, 'mapping') : `${found} of ${counted(count, 'mapping')}`}</small>
        <Icon of={ChevronDown} small />
      </summary>
      <div className="port-lists">
        <section>
          <header>
            <h3>
              MIDI inputs <b>{inputs.length}</b>
            </h3>
            <Key onClick={() => connectMidi(app)}>{isConnected ? 'Reconnect' : 'Connect MIDI'}</Key>
          </header>
          {inputs.map(({ id, name }) => (
            <Port
              key={id}
              name={name}
              disabled={!hasMidi}
              aria-label={`Assign all MIDI mappings to ${name}`}
              title="Assign every MIDI mapping in this show to this input, including feedback when one output has the same name."
              onAssign={() => assignAllMappingsToDevice(app, id, 'input')}
            >
              Assign all mappings
            </Port>
          ))}
          {inputs.length === 0 && <p className="caption">No MIDI input devices connected.</p>}
        </section>
        <section>
          <header>
            <h3>
              MIDI outputs <b>{outputs.length}</b>
            </h3>
          </header>
          {outputs.map(({ id, name }) => (
            <Port
              key={id}
              name={name}
              disabled={!hasMidi}
              aria-label={`Assign all MIDI feedback to ${name}`}
              title="Route every MIDI mapping's feedback to this output. Existing feedback enable settings are preserved."
              onAssign={() => assignAllMappingsToDevice(app, id, 'output')}
            >
              Assign all feedback
            </Port>
          ))}
          {outputs.length === 0 && <p className="caption">No MIDI output devices connected.</p>}
        </section>
      </div>
    </details>
  );
}

interface PortProps extends Pick<MidiPortRecord, 'name'> {
  disabled: boolean;
  'aria-label': string;
  title: string;
  onAssign(): void;
  children: string;
}

/**
 * Takes out what the paragraph and the click need; the rest, children included, passes straight to
 * the key.
 */
function Port({ name, onAssign, ...key }: PortProps) {
  return (
    <p>
      {name}
      <Key look="quiet" {...key} onClick={onAssign} />
    </p>
  );
}

/** Draws itself alone: a moving fader says much. */
function LastHeard() {
  const app = useApp();
  const message = useSlice(controllers(app), (state) => state.lastMessage);
  const selected = useSlice(controllers(app), (state) => state.selectedControl?.label);
  const { active, queue } = useSlice(midiLearn(app), (state) => state);
  // The head of the queue is the target being asked for. With an empty queue the prompt asks for a
  // control to be selected instead.
  const [target] = queue;
  const wanted = target ? `${target.label} selected; send MIDI now` : 'Select any control in the interface';
  return (
    <>
      {!active && selected && <small className="touched">{`Selected: ${selected}`}</small>}
      <output>{active ? wanted : message}</output>
    </>
  );
}
