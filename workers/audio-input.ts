import type { AudioInputMessage, AudioInputOrder } from '../domain/audio/input-messages';
import { MUSIC_RATE } from '../domain/audio/input-messages';
import { AudioLevel } from '../domain/audio/level';
import { LtcDecoder } from '../domain/audio/ltc';

// Hears one channel of an audio input, in the thread in which the browser mixes sound: what the page does meanwhile makes no
// difference to what is heard.

declare const sampleRate: number;
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(
  name: string,
  processor: new (options: { processorOptions: AudioInputOrder }) => AudioWorkletProcessor,
): void;

const LEVELS_PER_SECOND = 30;
const SECONDS_OF_MUSIC = 0.5;

registerProcessor(
  'audio-input',
  class extends AudioWorkletProcessor {
    private readonly level = new AudioLevel(sampleRate / LEVELS_PER_SECOND);
    private readonly ltc: LtcDecoder | undefined;
    private readonly channel: AudioInputOrder['channel'];
    private music: Float32Array<ArrayBuffer> | undefined;
    private filled = 0;
    /** Samples that make the next one of the music. */
    private sum = 0;
    private count = 0;
    private phase = 0;

    constructor({ processorOptions: { channel, task } }: { processorOptions: AudioInputOrder }) {
      super();
      this.channel = channel;
      if (task === 'timecode') this.ltc = new LtcDecoder(sampleRate);
      if (task === 'music') this.music = new Float32Array(MUSIC_RATE * SECONDS_OF_MUSIC);
    }

    process([channels = []]: Float32Array[][]): boolean {
      const samples = this.mix(channels);
      if (!samples) return true;
      const frames = this.ltc?.push(samples);
      if (frames && frames.length > 0) this.say({ frames });
      if (this.level.push(samples)) this.say({ level: this.level.level });
      if (this.music) this.collect(samples);
      return true;
    }

    private mix(channels: readonly Float32Array[]): Float32Array | undefined {
      const [first, second] = channels;
      if (this.channel !== 'sum') return channels[this.channel - 1];
      return first && second ? first.map((sample, index) => (sample + (second[index] ?? 0)) / 2) : first;
    }

    private collect(samples: Float32Array): void {
      for (const sample of samples) {
        this.sum += sample;
        this.count += 1;
        this.phase += MUSIC_RATE;
        if (this.phase < sampleRate) continue;
        this.phase -= sampleRate;
        if (this.music) this.music[this.filled] = this.sum / this.count;
        this.sum = 0;
        this.count = 0;
        this.filled += 1;
        if (!this.music || this.filled < this.music.length) continue;
        const { music } = this;
        this.music = new Float32Array(music.length);
        this.filled = 0;
        this.say({ music }, [music.buffer]);
      }
    }

    private say(message: AudioInputMessage, transfer: Transferable[] = []): void {
      this.port.postMessage(message, transfer);
    }
  },
);
