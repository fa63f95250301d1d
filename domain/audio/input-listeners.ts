import {
  type AudioInputAnswer,
  type AudioInputMessage,
  type AudioInputOrder,
  type AudioInputRequest,
  MUSIC_RATE,
} from './input-messages';
import { AudioLevel } from './level';
import { LtcDecoder } from './ltc';

const LEVELS_PER_SECOND = 30;
/** Patterns move by each level. A meter beside something else is drawn ten times a second, like the rest of the desk. */
const LEVELS_PER_METER = 3;
const SECONDS_OF_MUSIC = 0.5;

/** The samples of a channel, counted from 0, in the block that has just come. They are good until the next one. */
export type ReadChannel = (index: number) => Float32Array | undefined;

/** All who listen to one audio input. */
export class InputListeners {
  private readonly listeners = new Map<number, InputListener>();

  constructor(private readonly say: (answer: AudioInputAnswer, transfer: ArrayBuffer[]) => void) {}

  take({ id, order }: AudioInputRequest, sampleRate: number): void {
    if (order) this.listeners.set(id, new InputListener(order, sampleRate));
    else this.listeners.delete(id);
  }

  hear(readChannel: ReadChannel): void {
    for (const [id, listener] of this.listeners) {
      const message = listener.hear(readChannel);
      if (message) this.say({ id, ...message }, message.music ? [message.music.buffer] : []);
    }
  }
}

class InputListener {
  private readonly level: AudioLevel;
  private levels = 0;
  private readonly levelsPerMessage: number;
  private readonly ltc: LtcDecoder | undefined;
  private readonly channel: AudioInputOrder['channel'];
  private music: Float32Array<ArrayBuffer> | undefined;
  private filled = 0;
  /** Samples that make the next one of the music. */
  private sum = 0;
  private count = 0;
  private phase = 0;

  constructor(
    { channel, task }: AudioInputOrder,
    private readonly sampleRate: number,
  ) {
    this.channel = channel;
    this.level = new AudioLevel(sampleRate / LEVELS_PER_SECOND);
    this.levelsPerMessage = task === 'level' ? 1 : LEVELS_PER_METER;
    if (task === 'timecode') this.ltc = new LtcDecoder(sampleRate);
    if (task === 'music') this.music = new Float32Array(MUSIC_RATE * SECONDS_OF_MUSIC);
  }

  /** Answers when there is something to say. */
  hear(readChannel: ReadChannel): AudioInputMessage | undefined {
    const samples = this.mix(readChannel);
    if (!samples) return undefined;
    const frames = this.ltc?.push(samples);
    const level = this.hearLevel(samples);
    const music = this.music && this.collect(samples, this.music);
    if (!frames?.length && level === undefined && !music) return undefined;
    return { ...(frames?.length && { frames }), ...(level !== undefined && { level }), ...(music && { music }) };
  }

  private hearLevel(samples: Float32Array): number | undefined {
    if (!this.level.push(samples)) return undefined;
    this.levels += 1;
    return this.levels % this.levelsPerMessage === 0 ? this.level.level : undefined;
  }

  private mix(readChannel: ReadChannel): Float32Array | undefined {
    if (this.channel !== 'sum') return readChannel(this.channel - 1);
    const [first, second] = [readChannel(0), readChannel(1)];
    return first && second ? first.map((sample, index) => (sample + (second[index] ?? 0)) / 2) : first;
  }

  /** Answers with a piece that is full. No block is longer than one. */
  private collect(samples: Float32Array, music: Float32Array<ArrayBuffer>): Float32Array<ArrayBuffer> | undefined {
    let full: Float32Array<ArrayBuffer> | undefined;
    let piece = music;
    for (const sample of samples) {
      this.sum += sample;
      this.count += 1;
      this.phase += MUSIC_RATE;
      if (this.phase < this.sampleRate) continue;
      this.phase -= this.sampleRate;
      piece[this.filled] = this.sum / this.count;
      this.sum = 0;
      this.count = 0;
      this.filled += 1;
      if (this.filled < piece.length) continue;
      full = piece;
      piece = new Float32Array(piece.length);
      this.music = piece;
      this.filled = 0;
    }
    return full;
  }
}
