import audioInputWorkletUrl from '../../workers/audio-input.ts?worker&url';
import type { AudioInputDevice, AudioInputs } from '../app/audio-inputs';

/** Whatever makes speech easier to understand makes timecode unreadable. */
const untouched = { echoCancellation: false, noiseSuppression: false, autoGainControl: false };
const MOST_CHANNELS = 64;

/** Nothing is played, so no output has to be open. The types of the platform do not know it yet. */
const silent: object = { sinkId: { type: 'none' } };
/** So much sound is heard at once: smaller blocks cost more, larger ones come later. */
const BLOCK_SECONDS = 0.01;

const problems: Record<string, string> = {
  NotAllowedError: 'No permission to use the audio input',
  NotFoundError: 'No audio input found',
  OverconstrainedError: 'Audio input not found',
  NotReadableError: 'The audio input does not answer',
};

async function openStream(inputId: string): Promise<MediaStream> {
  const { mediaDevices } = navigator;
  if (!mediaDevices) throw new Error('Audio inputs are unavailable on this system');
  const device = inputId ? { deviceId: { exact: inputId } } : {};
  try {
    return await mediaDevices.getUserMedia({
      audio: { ...untouched, ...device, channelCount: { ideal: MOST_CHANNELS } },
    });
  } catch (error) {
    const name = error instanceof Error ? error.name : '';
    throw new Error(problems[name] ?? 'The audio input could not be opened', { cause: error });
  }
}

const stop = (stream: MediaStream) => {
  for (const track of stream.getTracks()) track.stop();
};

async function listDevices(): Promise<AudioInputDevice[]> {
  const devices = (await navigator.mediaDevices?.enumerateDevices()) ?? [];
  return devices
    .filter(({ kind, deviceId }) => kind === 'audioinput' && deviceId !== '' && deviceId !== 'default')
    .map(({ deviceId, label }) => ({ id: deviceId, name: label }));
}

export const pageAudioInputs: AudioInputs = {
  async list(ask) {
    if (ask) stop(await openStream(''));
    return listDevices();
  },
  async open(inputId, order, { hear, lost }) {
    const stream = await openStream(inputId);
    const [track] = stream.getAudioTracks();
    const context = new AudioContext({ ...silent, latencyHint: order.task === 'music' ? 'playback' : BLOCK_SECONDS });
    const close = () => {
      stop(stream);
      void context.close();
    };
    try {
      await context.audioWorklet.addModule(audioInputWorkletUrl);
      const source = context.createMediaStreamSource(stream);
      const channelCount = track?.getSettings().channelCount ?? source.channelCount;
      const listener = new AudioWorkletNode(context, 'audio-input', {
        numberOfOutputs: 0,
        channelCount: Math.max(1, channelCount),
        channelCountMode: 'explicit',
        channelInterpretation: 'discrete',
        processorOptions: order,
      });
      listener.port.onmessage = ({ data }) => hear(data);
      source.connect(listener);
      track?.addEventListener('ended', lost);
      await context.resume();
      return { channelCount, close };
    } catch (error) {
      close();
      throw error;
    }
  },
  onChange(listener) {
    navigator.mediaDevices?.addEventListener('devicechange', listener);
    return () => navigator.mediaDevices?.removeEventListener('devicechange', listener);
  },
};
