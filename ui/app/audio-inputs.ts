import type { AudioInputMessage, AudioInputOrder } from '../../domain/audio/input-messages';

/** What the browser says of an audio input. The name is empty until it may be used. */
export interface AudioInputDevice {
  id: string;
  name: string;
}

export interface OpenAudioInput {
  channelCount: number;
  close(): void;
}

export interface AudioListener {
  hear(message: AudioInputMessage): void;
  /** The device was pulled out, or may no longer be used. */
  lost(): void;
}

/** The microphones and line inputs of this computer. */
export interface AudioInputs {
  /** `ask` asks for the permission first, without which they have no names. */
  list(ask: boolean): Promise<AudioInputDevice[]>;
  /** With an empty id the system's standard input. Fails with a sentence for the operator. */
  open(inputId: string, order: AudioInputOrder, listener: AudioListener): Promise<OpenAudioInput>;
  /** Calls back when one is plugged in or pulled out. Answers with the way to stop. */
  onChange(listener: () => void): () => void;
}
