import type { AudioInputAnswer, AudioInputRequest } from '../../domain/audio/input-messages';
import audioInputWorkletUrl from '../../workers/audio-input-worklet.ts?worker&url';
import type { AudioInputDevice, AudioInputs, AudioListener } from '../app/audio-inputs';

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

/** An input with all who listen to it: each device is taken in once. */
interface Input {
  channelCount: number;
  tell(request: AudioInputRequest): void;
  close(): void;
}

interface SharedInput {
  opened: Promise<Input>;
  listeners: Map<number, AudioListener>;
}

const inputs = new Map<string, SharedInput>();
let lastListener = 0;

function shareInput(inputId: string): SharedInput {
  const known = inputs.get(inputId);
  if (known) return known;
  const listeners: SharedInput['listeners'] = new Map();
  const hear = ({ data: { id, ...message } }: MessageEvent<AudioInputAnswer>) => listeners.get(id)?.hear(message);
  const lose = () => {
    forget(inputId, shared);
    for (const listener of [...listeners.values()]) listener.lost();
  };
  const shared = { opened: openInput(inputId, hear, lose), listeners };
  inputs.set(inputId, shared);
  return shared;
}

/** Whoever listens next opens it anew. */
function forget(inputId: string, shared: SharedInput): void {
  if (inputs.get(inputId) === shared) inputs.delete(inputId);
}

async function openInput(
  inputId: string,
  hear: (event: MessageEvent<AudioInputAnswer>) => void,
  lose: () => void,
): Promise<Input> {
  const stream = await openStream(inputId);
  const [track] = stream.getAudioTracks();
  if (!track) throw new Error('The audio input could not be opened');
  try {
    const listen = typeof MediaStreamTrackProcessor === 'undefined' ? hearMixed : hearDirectly;
    const { close, ...input } = await listen(stream, track, hear);
    track.addEventListener('ended', lose);
    return {
      ...input,
      close() {
        stop(stream);
        close();
      },
    };
  } catch (error) {
    stop(stream);
    throw error;
  }
}

type Listen = (
  stream: MediaStream,
  track: MediaStreamTrack,
  hear: (event: MessageEvent<AudioInputAnswer>) => void,
) => Promise<Input>;

/** The types of the platform do not know it yet. */
declare const MediaStreamTrackProcessor: new (options: {
  track: MediaStreamTrack;
  maxBufferSize: number;
}) => { readable: ReadableStream };

/** So many blocks of 10 ms wait for a thread that is late. */
const MOST_WAITING = 100;

const hearDirectly: Listen = async (_, track, hear) => {
  const worker = new Worker(new URL('../../workers/audio-input.ts', import.meta.url), { type: 'module' });
  worker.addEventListener('message', hear);
  const { readable: sound } = new MediaStreamTrackProcessor({ track, maxBufferSize: MOST_WAITING });
  worker.postMessage({ sound }, [sound]);
  return {
    channelCount: track.getSettings().channelCount ?? 1,
    tell: (request) => worker.postMessage(request),
    close: () => worker.terminate(),
  };
};

const hearMixed: Listen = async (stream, track, hear) => {
  const context = new AudioContext({ ...silent, latencyHint: BLOCK_SECONDS });
  const close = () => void context.close();
  try {
    await context.audioWorklet.addModule(audioInputWorkletUrl);
    const source = context.createMediaStreamSource(stream);
    const channelCount = Math.max(1, track.getSettings().channelCount ?? source.channelCount);
    const shape = { channelCount, channelCountMode: 'explicit', channelInterpretation: 'discrete' } as const;
    const listener = new AudioWorkletNode(context, 'audio-input', { numberOfOutputs: 0, ...shape });
    listener.port.onmessage = hear;
    source.connect(listener);
    await context.resume();
    return { channelCount, tell: (request) => listener.port.postMessage(request), close };
  } catch (error) {
    close();
    throw error;
  }
};

export const pageAudioInputs: AudioInputs = {
  async list(ask) {
    if (ask) stop(await openStream(''));
    return listDevices();
  },
  async open(inputId, order, listener) {
    const shared = shareInput(inputId);
    lastListener += 1;
    const id = lastListener;
    shared.listeners.set(id, listener);
    try {
      const { channelCount, tell, close } = await shared.opened;
      tell({ id, order });
      return {
        channelCount,
        close() {
          if (!shared.listeners.delete(id)) return;
          tell({ id });
          if (shared.listeners.size > 0) return;
          forget(inputId, shared);
          close();
        },
      };
    } catch (error) {
      forget(inputId, shared);
      throw error;
    }
  },
  onChange(listener) {
    navigator.mediaDevices?.addEventListener('devicechange', listener);
    return () => navigator.mediaDevices?.removeEventListener('devicechange', listener);
  },
};
