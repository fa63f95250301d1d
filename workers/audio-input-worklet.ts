import { InputListeners } from '../domain/audio/input-listeners';
import type { AudioInputRequest } from '../domain/audio/input-messages';

// Does the same as `audio-input.ts` in the thread in which the browser mixes sound, for browsers that give it to no other.

declare const sampleRate: number;
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void;

registerProcessor(
  'audio-input',
  class extends AudioWorkletProcessor {
    private readonly listeners = new InputListeners((answer, transfer) => this.port.postMessage(answer, transfer));

    constructor() {
      super();
      this.port.onmessage = ({ data }: MessageEvent<AudioInputRequest>) => this.listeners.take(data, sampleRate);
    }

    process([channels = []]: Float32Array[][]): boolean {
      this.listeners.hear((index) => channels[index]);
      return true;
    }
  },
);
