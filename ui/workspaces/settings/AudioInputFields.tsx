/*
 * Offers a choice of audio input and of a channel on it, holding neither: both come from the
 * caller and go back through its callbacks. The list of inputs is followed while the fields are
 * mounted, and the channels depend on the chosen input.
 */
import { useEffect } from 'react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { channelsOf, followAudioInputs } from '../../commands/audio/inputs';
import { audioState } from '../../commands/audio/state';
import { Field, Select } from '../../shared';

interface AudioInputFieldsProps {
  inputLabel: string;
  inputId: string;
  /** Counted from 1; "sum" mixes the first two. */
  channel: string;
  /** What an open input says of its channels. */
  heardChannels?: number | undefined;
  offersSum?: boolean;
  onInput(inputId: string): void;
  onChannel(channel: string): void;
}

export function AudioInputFields(props: AudioInputFieldsProps) {
  const { inputLabel, inputId, channel, heardChannels, offersSum = false, onInput, onChannel } = props;
  const app = useApp();
  // What the call returns is handed to React as the cleanup for unmounting.
  useEffect(() => followAudioInputs(app), [app]);
  const inputs = useSlice(audioState(app), (state) => state.inputs);
  const count = channelsOf(app, inputId, heardChannels);
  // Values are text counted from 1, so a count of 2 gives "1" and "2". A stored "3" would then
  // show as channel 1, without the caller being told of a change.
  const channels = Array.from({ length: count }, (_, index) => ({
    value: String(index + 1),
    label: `Channel ${index + 1}`,
  }));
  // Needs two channels to mix, so an input with one never offers it.
  if (offersSum && count > 1) channels.push({ value: 'sum', label: 'Sum stereo channels (1 + 2)' });
  const known = (inputs ?? []).map(({ id, name }) => ({ value: id, label: name }));
  // One that is not plugged in at present stays chosen.
  const isMissing = inputId !== '' && !known.some(({ value }) => value === inputId);
  // Before any list has arrived, its absence proves nothing, hence the different label.
  if (isMissing) known.push({ value: inputId, label: inputs ? 'Not connected' : 'Looking for it' });
  return (
    <>
      <Field label={inputLabel}>
        <Select value={inputId} options={[{ value: '', label: 'Default audio input' }, ...known]} onChange={onInput} />
      </Field>
      <Field label="Input channel">
        <Select
          value={channels.some(({ value }) => value === channel) ? channel : '1'}
          options={channels}
          onChange={onChannel}
        />
      </Field>
    </>
  );
}
