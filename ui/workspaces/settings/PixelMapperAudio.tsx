/*
 * Renders the settings for the audio input that drives the pixel mapper: which input and channel
 * to use, keys to start and stop it, and its level. Input and channel are settings of the show,
 * written with setShowSetting, whereas status and running state come from the audio state. The
 * level bypasses both and goes from its own store straight to LevelMeter, so this component does
 * not render again for each reading.
 */
import { Mic, RefreshCw, Square } from 'lucide-react';
import { readShowSetting } from '../../../domain/show/settings';
import { useApp } from '../../app/context';
import { pixelMapperAudio } from '../../app/pixel-audio';
import { setShowSetting } from '../../app/show-changes';
import { useSlice } from '../../app/store';
import { refreshAudioInputs } from '../../commands/audio/inputs';
import { startPixelMapperAudioInput, stopPixelMapperAudio } from '../../commands/audio/pixel-mapper';
import { audioState } from '../../commands/audio/state';
import { Key } from '../../shared';
import { AudioInputFields } from './AudioInputFields';
import { LevelMeter } from './LevelMeter';

export function PixelMapperAudio() {
  const app = useApp();
  const userSettings = useSlice(app.show, ({ show }) => show.userSettings);
  const status = useSlice(audioState(app), (state) => state.pixelMapperStatus);
  // Decides which key can be pressed: Start is blocked while the input runs and Stop while it does
  // not, so the two are never open together. Start also needs the primary window; Stop depends on
  // this value alone.
  const runs = useSlice(audioState(app), (state) => state.pixelMapperRuns);
  // The lamps follow what the primary window hears.
  const isPrimary = useSlice(app.window, ({ context }) => context?.isPrimary ?? false);
  return (
    <div className="settings">
      <section aria-labelledby="settings-pixel-audio">
        <div className="settings-heading">
          <h3 id="settings-pixel-audio">Pixel Mapper Audio</h3>
          <Key icon={RefreshCw} onClick={() => refreshAudioInputs(app, { ask: true })}>
            Refresh Inputs
          </Key>
        </div>
        <p className="caption">Layers with the pattern Audio Reactive follow the level of this input.</p>
        <div className="audio-input-fields">
          <AudioInputFields
            inputLabel="Audio input"
            inputId={readShowSetting(userSettings, 'pixelMapperAudioInputId')}
            channel={readShowSetting(userSettings, 'pixelMapperAudioInputChannel')}
            onInput={(inputId) => {
              // A new input starts again at channel 1, because the old choice may not exist on it:
              // channel 6 of an eight-channel interface means nothing on a stereo one. Choosing a
              // channel alone leaves the input as it is.
              setShowSetting(app, 'pixelMapperAudioInputId', inputId);
              setShowSetting(app, 'pixelMapperAudioInputChannel', '1');
            }}
            onChannel={(channel) => setShowSetting(app, 'pixelMapperAudioInputChannel', channel)}
          />
        </div>
        <div className="toolbar">
          <Key icon={Mic} look="primary" disabled={runs || !isPrimary} onClick={() => startPixelMapperAudioInput(app)}>
            Start Input
          </Key>
          <Key icon={Square} disabled={!runs} onClick={() => stopPixelMapperAudio(app)}>
            Stop Input
          </Key>
          <span role="status">
            {isPrimary ? `Status: ${status}` : 'The input is started in the primary output window'}
          </span>
        </div>
        <LevelMeter label="Input level" store={pixelMapperAudio(app)} level={(state) => state.level} />
      </section>
    </div>
  );
}
