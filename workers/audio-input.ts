import { InputListeners, type ReadChannel } from '../domain/audio/input-listeners';
import type { AudioInputRequest } from '../domain/audio/input-messages';

// Hears one audio input for all who listen to it. The sound comes straight from the device: what the page does meanwhile
// makes no difference to what is heard.

const listeners = new InputListeners((answer, transfer) => postMessage(answer, { transfer }));

/** Who asked before the first sound came, which tells its rate. */
let waiting: AudioInputRequest[] = [];
let sampleRate = 0;

addEventListener('message', ({ data }: MessageEvent<AudioInputRequest | { sound: ReadableStream<AudioData> }>) => {
  if ('sound' in data) void hear(data.sound);
  else if (sampleRate) listeners.take(data, sampleRate);
  else waiting.push(data);
});

async function hear(sound: ReadableStream<AudioData>): Promise<void> {
  const reader = sound.getReader();
  const channels: Float32Array[] = [];
  /** The channels of the present block that somebody has asked for: two who listen to one need no second copy. */
  const copied = new Set<number>();
  for (;;) {
    const { value: block } = await reader.read();
    if (!block) return;
    ({ sampleRate } = block);
    for (const request of waiting) listeners.take(request, sampleRate);
    waiting = [];
    copied.clear();
    const readChannel: ReadChannel = (planeIndex) => {
      if (planeIndex >= block.numberOfChannels) return undefined;
      let samples = channels[planeIndex];
      if (samples && copied.has(planeIndex)) return samples;
      copied.add(planeIndex);
      if (samples?.length !== block.numberOfFrames) samples = new Float32Array(block.numberOfFrames);
      channels[planeIndex] = samples;
      block.copyTo(samples, { planeIndex, format: 'f32-planar' });
      return samples;
    };
    listeners.hear(readChannel);
    block.close();
  }
}
