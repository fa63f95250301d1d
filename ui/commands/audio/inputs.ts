import { counted, messageOf } from '../../../domain/core/text';
import type { AudioInputDeviceInfo } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { normaliseAudioDeviceLabel } from '../../shared/search';
import { audioState } from './state';

const MOST_CHANNELS = 64;

/** Looks which audio inputs there are. `ask` asks for the permission that gives them their names. */
export async function refreshAudioInputs(app: App, { ask = false } = {}): Promise<void> {
  try {
    const [devices, known] = await Promise.all([app.page.audioInputs.list(ask), inspectChannels(app)]);
    const inputs = devices.map(({ id, name }, index) => {
      const { inputChannels = 0 } = known.find(({ uid }) => uid === id) ?? known.find(isCalled(name)) ?? {};
      return { id, name: name || `Audio Input ${index + 1}`, channelCount: Math.min(MOST_CHANNELS, inputChannels) };
    });
    audioState(app).setState({ inputs });
    if (ask) app.status.say(`${counted(inputs.length, 'audio input')} found`);
  } catch (error) {
    audioState(app).setState(({ inputs = [] }) => ({ inputs }));
    if (ask) app.status.say(`Audio inputs: ${messageOf(error)}`);
  }
}

/** Keeps their list right until it is stopped. The browser starts two more processes for it, so only who chooses asks. */
export function followAudioInputs(app: App): () => void {
  const refresh = () => void refreshAudioInputs(app);
  refresh();
  return app.page.audioInputs.onChange(refresh);
}

/** Only some systems tell; the browser never does before it listens. */
async function inspectChannels(app: App): Promise<AudioInputDeviceInfo[]> {
  // A tablet's host does not know the question.
  const reply = await app.bridge?.inspectAudioInputChannels?.().catch(() => undefined);
  return reply?.ok ? reply.devices : [];
}

const isCalled = (name: string) => (device: AudioInputDeviceInfo) =>
  name !== '' && normaliseAudioDeviceLabel(device.name) === normaliseAudioDeviceLabel(name);

/** How many channels there are to choose from. `heard` is what an open input has said. */
export function channelsOf(app: App, inputId: string, heard = 0): number {
  const { inputs = [] } = audioState(app).getState();
  const input = inputId ? inputs.find(({ id }) => id === inputId) : inputs[0];
  return Math.max(1, input?.channelCount || heard);
}
