/*
 * Passes the loudness of one audio input on to the store `pixelMapperAudio`, as a level in steps
 * of 1/255. Starting, stopping and following share one record for each app: its `stop` ends the
 * listening, and its presence is the sign that something runs. A change of input only restarts
 * what already runs, and a window that is no longer the primary one stops.
 */
import { readShowSetting } from '../../../domain/show/settings';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { pixelMapperAudio } from '../../app/pixel-audio';
import { watch } from '../../app/store';
import { isPrimary } from '../../app/window-context';
import { keepListening } from './listen';
import { audioState } from './state';

const running = perApp((): { stop?: (() => void) | undefined } => ({}));

const chosenInput = (app: App) => {
  const { userSettings } = app.show.getState().show;
  const inputId = readShowSetting(userSettings, 'pixelMapperAudioInputId');
  // Channels count from 1: no number, 0 and -3 all become 1.
  return { inputId, channel: Math.max(1, Number(readShowSetting(userSettings, 'pixelMapperAudioInputChannel')) || 1) };
};

/** Patterns that follow sound hear the chosen input from now on. */
export function startPixelMapperAudioInput(app: App): void {
  const { inputId, channel } = chosenInput(app);
  const state = running(app);
  // The earlier listening has to end first, or two inputs would write the same level.
  state.stop?.();
  const say = (pixelMapperStatus: string) => audioState(app).setState({ pixelMapperStatus });
  const setLevel = (level: number) => {
    // Finer steps than these are not seen, and silence costs no pictures.
    const rounded = Math.round(level * 255) / 255;
    // 0.5 becomes 128/255, and so does 0.501 after it, which leaves the store alone.
    if (rounded !== pixelMapperAudio(app).getState().level) pixelMapperAudio(app).setState({ level: rounded });
  };
  const stopListening = keepListening(
    app,
    inputId,
    { channel, task: 'level' },
    {
      hear: ({ level }) => level !== undefined && setLevel(level),
      opened: () => say('Pixel mapper audio running'),
      failed(reason) {
        setLevel(0);
        say(reason);
      },
    },
  );
  state.stop = () => {
    stopListening();
    // Without this the patterns would hold the last level that was heard.
    setLevel(0);
  };
  audioState(app).setState({ pixelMapperRuns: true, pixelMapperStatus: 'Opening the audio input' });
}

export function stopPixelMapperAudio(app: App): void {
  const state = running(app);
  state.stop?.();
  state.stop = undefined;
  audioState(app).setState({ pixelMapperRuns: false, pixelMapperStatus: 'Pixel mapper audio stopped' });
}

/** A running input changes over when another one is chosen, and ends with the window's role. */
export function followPixelMapperInput(app: App): () => void {
  // A text, since `chosenInput` makes a new object at each call and two of those are never equal.
  const key = () => Object.values(chosenInput(app)).join(':');
  const stops = [
    watch(app.show, key, () => running(app).stop && startPixelMapperAudioInput(app)),
    watch(
      app.window,
      () => isPrimary(app),
      (drives) => drives || (running(app).stop && stopPixelMapperAudio(app)),
    ),
  ];
  return () => {
    for (const stop of stops) stop();
    running(app).stop?.();
  };
}
