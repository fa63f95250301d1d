/*
 * Holds one audio input open until the caller stops it and passes on what it hears. A failed
 * opening or a lost input is reported and tried again after three seconds, or sooner when the
 * inputs change.
 */
import type { AudioInputMessage, AudioInputOrder } from '../../../domain/audio/input-messages';
import { messageOf } from '../../../domain/core/text';
import type { App } from '../../app/app';
import type { OpenAudioInput } from '../../app/audio-inputs';

const TRY_AGAIN_MS = 3000;

interface Listener {
  hear(message: AudioInputMessage): void;
  opened(channelCount: number): void;
  /** Nothing is heard, and why. It is tried again. */
  failed(reason: string): void;
}

/** Listens to an audio input for as long as nobody stops it, also when that is pulled out and plugged in again. */
export function keepListening(app: App, inputId: string, order: AudioInputOrder, listener: Listener): () => void {
  let isStopped = false;
  let isOpening = false;
  let input: OpenAudioInput | undefined;
  let cancelRetry = () => {};

  const fail = (reason: string) => {
    if (isStopped) return;
    input?.close();
    input = undefined;
    listener.failed(reason);
    // At most one retry is waiting, however often it fails.
    cancelRetry();
    cancelRetry = app.clock.after(TRY_AGAIN_MS, open);
  };
  const open = async () => {
    // The timer and a change of inputs can both call this; a second opening at the same time is
    // refused.
    if (isStopped || isOpening || input) return;
    isOpening = true;
    cancelRetry();
    try {
      const opened = await app.page.audioInputs.open(inputId, order, {
        hear: (message) => isStopped || listener.hear(message),
        lost: () => fail('Audio input disconnected'),
      });
      // Stopped during the wait: `input` was not set then, so the stop could not close it.
      if (isStopped) {
        opened.close();
        return;
      }
      input = opened;
      listener.opened(opened.channelCount);
    } catch (error) {
      fail(messageOf(error));
    } finally {
      isOpening = false;
    }
  };
  const stopWatching = app.page.audioInputs.onChange(open);
  void open();
  return () => {
    isStopped = true;
    stopWatching();
    cancelRetry();
    input?.close();
  };
}
