/*
 * Puts the timecode clocks and the tempo detection on one settings page. The tempo part stores its
 * choices in the show's user settings, and reads status, tempo and level from three separate live
 * stores.
 */
import { RefreshCw } from 'lucide-react';
import { readShowSetting } from '../../../domain/show/settings';
import { useApp } from '../../app/context';
import { setShowSetting } from '../../app/show-changes';
import { useSlice } from '../../app/store';
import { refreshAudioInputs } from '../../commands/audio/inputs';
import { audioState, readings, TEMPO_INPUT } from '../../commands/audio/state';
import { CheckBox, Key } from '../../shared';
import { AudioInputFields } from './AudioInputFields';
import { LevelMeter } from './LevelMeter';
import { TimecodeClocks } from './TimecodeClocks';

export function AudioTimecode() {
  return (
    <div className="settings">
      <TimecodeClocks />
      <Tempo />
    </div>
  );
}

/**
 * Choices are saved as soon as they are made; the status and tempo below them are only displayed.
 */
function Tempo() {
  const app = useApp();
  const userSettings = useSlice(app.show, ({ show }) => show.userSettings);
  // Status and tempo are subscribed to here, but the level is not: the meter gets the store and a
  // function to read it, so new readings do not by themselves draw this section again.
  const status = useSlice(audioState(app), (state) => state.tempoStatus);
  // Rounded only for display, so 127.6 reads as 128 BPM.
  const bpm = useSlice(app.timing, (state) => state.effectBpm);
  return (
    <section aria-labelledby="settings-tempo">
      <div className="settings-heading">
        <h3 id="settings-tempo">Tempo</h3>
        <Key icon={RefreshCw} onClick={() => refreshAudioInputs(app, { ask: true })}>
          Refresh
        </Key>
      </div>
      <div className="audio-input-fields">
        <AudioInputFields
          offersSum
          inputLabel="Audio input for tempo detection"
          inputId={readShowSetting(userSettings, 'tempoAudioInputId')}
          channel={readShowSetting(userSettings, 'tempoAudioInputChannel')}
          onInput={(inputId) => {
            setShowSetting(app, 'tempoAudioInputId', inputId);
            // A channel number belongs to the input it was chosen on. Going from channel 4 of one
            // input to an input with two would otherwise leave a channel stored that the new one
            // lacks, so each change of input starts again at 1.
            setShowSetting(app, 'tempoAudioInputChannel', '1');
          }}
          onChannel={(channel) => setShowSetting(app, 'tempoAudioInputChannel', channel)}
        />
      </div>
      <CheckBox
        label="Automatic tempo detection"
        checked={readShowSetting(userSettings, 'automaticTempoDetectionEnabled')}
        onChange={(isOn) => setShowSetting(app, 'automaticTempoDetectionEnabled', isOn)}
      />
      <div className="timecode-monitor">
        <p>
          <span className="caption">Current tempo</span>
          <b>{`${Math.round(bpm)} BPM`}</b>
        </p>
        <p>
          <span className="caption">Status</span>
          <span role="status">{status}</span>
        </p>
        <LevelMeter label="Tempo input level" store={readings(app)} level={(state) => state[TEMPO_INPUT]?.level} />
      </div>
    </section>
  );
}
