/*
 * Renders the list of named timecode clocks, each with its source, the input fields that suit the
 * source and a monitor of what arrives. The clocks are part of the show and are edited through the
 * clock commands, while status, channel count and readings come from the audio state and are
 * looked up by clock id. Slow values such as the status pass through React. Level and received
 * timecode change far more often, so LevelMeter and ReceivedTimecode subscribe to the readings and
 * write into the page themselves.
 */
import { Mic, Plus, RefreshCw, Square, Trash2 } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { TimecodeClock } from '../../../domain/records/cues';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import {
  addTimecodeClock,
  changeTimecodeClock,
  deleteTimecodeClock,
  startTimecodeClock,
  stopTimecodeClock,
} from '../../commands/audio/clocks';
import { refreshAudioInputs } from '../../commands/audio/inputs';
import { audioState, readings } from '../../commands/audio/state';
import { waitingFor } from '../../commands/audio/timecode';
import { controllers } from '../../commands/control/controllers';
import { connectMidi } from '../../commands/control/midi';
import { TextField } from '../../fields';
import { Field, IconKey, Key, Select } from '../../shared';
import { AudioInputFields } from './AudioInputFields';
import { LevelMeter } from './LevelMeter';

/**
 * The value decides which fields InputFields shows and whether Monitor offers a level and the
 * Listen key, which LTC alone has.
 */
const sources = [
  { value: 'ltc', label: 'LTC audio' },
  { value: 'mtc', label: 'MIDI Time Code' },
  { value: 'artnet', label: 'Art-Net TimeCode' },
] as const;

export function TimecodeClocks() {
  const app = useApp();
  // A show without a list of clocks is treated as one with an empty list.
  const clocks = useSlice(app.show, ({ show }) => show.timecodeClocks) ?? [];
  // Covers audio and MIDI together, as clocks of either kind may be listed. Neither call waits for
  // the other.
  const refresh = () => {
    void refreshAudioInputs(app, { ask: true });
    void connectMidi(app, true);
  };
  return (
    <section aria-labelledby="settings-clocks">
      <div className="settings-heading">
        <h3 id="settings-clocks">Timecode Clocks</h3>
        <Key icon={RefreshCw} onClick={refresh}>
          Refresh
        </Key>
        <Key icon={Plus} look="primary" onClick={() => addTimecodeClock(app)}>
          Add Clock
        </Key>
      </div>
      <p className="caption">Create named inputs so each cue list can listen to a specific clock.</p>
      {clocks.map((clock) => (
        <Clock key={clock.id} clock={clock} />
      ))}
      {clocks.length === 0 && (
        <p>No named clocks configured. Cue lists can continue to use their built-in internal clock.</p>
      )}
    </section>
  );
}

function Clock({ clock }: { clock: TimecodeClock }) {
  const app = useApp();
  const { id, name, source } = clock;
  // Binds the clock's id, so the fields below pass just what they change, for instance only a new
  // name.
  const change = (fields: Partial<TimecodeClock>) => changeTimecodeClock(app, id, fields);
  return (
    <fieldset className="timecode-clock" aria-label={name}>
      <div className="timecode-clock-fields">
        <Field label="Name">
          <TextField required value={name} onCommit={(text) => change({ name: text })} />
        </Field>
        <Field label="Source">
          <Select value={source} options={sources} onChange={(next) => change({ source: next })} />
        </Field>
        <InputFields clock={clock} change={change} />
        <IconKey icon={Trash2} look="quiet" label={`Delete ${name}`} onClick={() => deleteTimecodeClock(app, id)} />
      </div>
      <Monitor clock={clock} />
    </fieldset>
  );
}

interface InputFieldsProps {
  clock: TimecodeClock;
  change(fields: Partial<TimecodeClock>): void;
}

function InputFields({ clock, change }: InputFieldsProps) {
  const app = useApp();
  // Fields that a clock lacks get defaults: channel 1, and an empty text for input and sender. For
  // MIDI the empty id matches the option "Any MIDI input".
  const { id, source, inputId = '', inputChannel = 1, senderAddress = '' } = clock;
  const midiInputs = useSlice(controllers(app), (state) => state.midiInputs);
  // Undefined as long as the audio state has no entry for this clock.
  const heardChannels = useSlice(audioState(app), ({ clocks }) => clocks[id]?.channelCount);
  // The clock stores its channel as a number but the field works with text, so 2 goes in as '2'
  // and comes back through Number as 2.
  if (source === 'ltc') {
    return (
      <AudioInputFields
        inputLabel="Audio input"
        inputId={inputId}
        channel={String(inputChannel)}
        heardChannels={heardChannels}
        onInput={(next) => change({ inputId: next })}
        onChannel={(channel) => change({ inputChannel: Number(channel) })}
      />
    );
  }
  // Spaces around the address are trimmed off, and an emptied field is stored as an empty text,
  // for which the placeholder reads "Any sender".
  if (source === 'artnet') {
    return (
      <Field label="Sender IP">
        <TextField
          placeholder="Any sender"
          value={senderAddress}
          onCommit={(address) => change({ senderAddress: address.trim() })}
        />
      </Field>
    );
  }
  // With the other two sources returned above, MIDI Time Code is what remains.
  const known = midiInputs.map((input) => ({ value: input.id, label: input.name }));
  // A chosen input that is unplugged stays in the list. With inputs a and b present and c stored,
  // c is added as "Not connected"; without it the select would have no option for its value. The
  // push is harmless to the store because map has made a new array.
  if (inputId && !midiInputs.some((input) => input.id === inputId)) {
    known.push({ value: inputId, label: 'Not connected' });
  }
  return (
    <Field label="MIDI input">
      <Select
        value={inputId}
        options={[{ value: '', label: 'Any MIDI input' }, ...known]}
        onChange={(next) => change({ inputId: next })}
      />
    </Field>
  );
}

/** What the clock hears. */
function Monitor({ clock: { id, source, listening = false } }: { clock: TimecodeClock }) {
  const app = useApp();
  const reported = useSlice(audioState(app), ({ clocks }) => clocks[id]?.status);
  // The hook has to stand before the &&. The other way round it would be skipped while the clock
  // is not listening, and React does not allow the number of hooks to change. A missing context
  // counts as not being the primary window.
  const isElsewhere = useSlice(app.window, ({ context }) => !context?.isPrimary) && listening;
  // The last resort of three texts: a reported status comes first, then the note that the primary
  // window listens, then this one.
  const silent = source === 'ltc' ? 'Stopped' : waitingFor[source];
  return (
    <div className="timecode-monitor">
      <ReceivedTimecode clockId={id} />
      <p>
        <span className="caption">Status</span>
        <span role="status">{reported ?? (isElsewhere ? 'The primary output window listens' : silent)}</span>
      </p>
      {source === 'ltc' && (
        <>
          <LevelMeter label="Audio level" store={readings(app)} level={(state) => state[id]?.level} />
          {listening ? (
            <Key icon={Square} onClick={() => stopTimecodeClock(app, id)}>
              Stop
            </Key>
          ) : (
            <Key icon={Mic} onClick={() => startTimecodeClock(app, id)}>
              Listen
            </Key>
          )}
        </>
      )}
    </div>
  );
}

/**
 * Takes each new reading from the store and puts its text into the page without rendering React
 * again. The b element has no children in the JSX, so a later render leaves the written text
 * alone.
 */
function ReceivedTimecode({ clockId }: { clockId: string }) {
  const app = useApp();
  const place = useRef<HTMLElement>(null);
  useEffect(() => {
    const show = (state: ReturnType<ReturnType<typeof readings>['getState']>) => {
      const text = state[clockId]?.text;
      // A reading can arrive when the element is not there, and is then ignored.
      if (!place.current) return;
      place.current.textContent = text ?? 'No frame received';
      // The second argument sets the class instead of flipping it, so repeated frames keep it on
      // and the words "No frame received" appear without it.
      place.current.classList.toggle('timecode', text !== undefined);
    };
    // Shows the present reading at once, so the place is not blank until the next change. The
    // subscription's return value goes to React as the cleanup, and another clock id starts both
    // steps afresh.
    show(readings(app).getState());
    return readings(app).subscribe(show);
  }, [app, clockId]);
  return (
    <p>
      <span className="caption">Received timecode</span>
      <b ref={place} />
    </p>
  );
}
