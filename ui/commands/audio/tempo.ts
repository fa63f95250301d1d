/*
 * Gathers the music of an input and hands the last seconds of it to a worker every 8 seconds; the
 * tempo that comes back is smoothed and applied as if it had been tapped. `followTempoSetting`
 * decides whether that runs: it turns the settings and the window's role into one text, and starts
 * anew when the text changes. One piece of work is out at a time, and silence makes the detector
 * forget what it knew.
 */
import { type AudioInputMessage, MUSIC_RATE } from '../../../domain/audio/input-messages';
import { isDoubled, type MusicBeats } from '../../../domain/audio/tempo';
import { readShowSetting } from '../../../domain/show/settings';
import type { App } from '../../app/app';
import { watch } from '../../app/store';
import { isPrimary } from '../../app/window-context';
import { applyTapTempo } from '../effects/tempo';
import { keepListening } from './listen';
import { audioState, readings, TEMPO_INPUT, tempoIsOff } from './state';

/** So much music the detector hears at once, and so often. */
const HEARD_SECONDS = 12;
const FIRST_SECONDS = 8;
const PERIOD_MS = 8000;
/** Quieter than this there is no music. */
const SILENCE = 0.003;

/** Finds the tempo of what an input hears, and gives it to the effects. Answers with the way to stop. */
function startTempoDetection(app: App, inputId: string, channel: number | 'sum'): () => void {
  const say = (tempoStatus: string) => audioState(app).setState({ tempoStatus });
  const setLevel = (level: number) => readings(app).setState({ [TEMPO_INPUT]: { level } });
  const worker = app.startWorker?.('tempo-detector');
  let music: Float32Array[] = [];
  let isBusy = false;
  // A running mean of what the worker finds, moved a quarter of the way each time: 0.8 and then
  // 0.4 give 0.7. `isDoubled` judges by it whether the tempo has to be halved.
  let between: number | undefined;
  let tempi: number[] = [];

  const take = (found: MusicBeats | undefined) => {
    isBusy = false;
    if (!found) {
      say('Listening; no beat found yet');
      return;
    }
    // A few bars can be emptier than the rest of a song.
    between = between === undefined ? found.between : between + (found.between - between) / 4;
    // The last three finds vote, and the middle one wins: 120, 121 and 80 give 120. Of two, the
    // higher one is taken.
    tempi = [...tempi, isDoubled({ bpm: found.bpm, between }) ? found.bpm / 2 : found.bpm].slice(-3);
    // One that is far off is outvoted.
    applyTapTempo(app, tempi.toSorted((a, b) => a - b)[tempi.length >> 1] ?? found.bpm);
    say('Following the music');
  };
  worker?.addEventListener('message', ({ data }) => take(data.found));

  const hear = ({ level, music: piece }: AudioInputMessage) => {
    if (level !== undefined) setLevel(level);
    // A negative start keeps the newest pieces: of pieces of half a second the last 24 stay.
    if (piece) music = [...music, piece].slice((-HEARD_SECONDS * MUSIC_RATE) / piece.length);
  };
  const analyse = () => {
    const length = music.reduce((sum, piece) => sum + piece.length, 0);
    // The rounds begin before the input is open, so the first may find less than 8 seconds and
    // leaves the work to the next.
    if (isBusy || length < FIRST_SECONDS * MUSIC_RATE) return;
    // A copy, because its buffer is given away below. The pieces stay: the next round hears the
    // last few seconds again.
    const samples = new Float32Array(length);
    let place = 0;
    for (const piece of music) {
      samples.set(piece, place);
      place += piece.length;
    }
    if (!samples.some((sample) => Math.abs(sample) > SILENCE)) {
      // The next song must not be judged by the mean and the votes of the one before.
      between = undefined;
      tempi = [];
      say('Listening; the input is silent');
      return;
    }
    isBusy = true;
    worker?.postMessage({ id: 0, samples, sampleRate: MUSIC_RATE }, [samples.buffer]);
  };

  const failed = (reason: string) => {
    // Music from before a break must not be joined to what comes after it: the beat would jump at
    // the seam.
    music = [];
    setLevel(0);
    say(reason);
  };

  say('Opening the audio input');
  const stops = [
    app.clock.every(PERIOD_MS, analyse),
    keepListening(app, inputId, { channel, task: 'music' }, { hear, opened: () => say('Listening'), failed }),
  ];
  return () => {
    for (const stop of stops) stop();
    worker?.terminate();
    setLevel(0);
    say(tempoIsOff);
  };
}

/** Detection runs for as long as the show wants it, on the input that the show names. */
export function followTempoSetting(app: App): () => void {
  let stop: (() => void) | undefined;
  const wanted = () => {
    const { userSettings } = app.show.getState().show;
    if (!isPrimary(app) || !readShowSetting(userSettings, 'automaticTempoDetectionEnabled')) return undefined;
    const channel = readShowSetting(userSettings, 'tempoAudioInputChannel');
    return `${channel}:${readShowSetting(userSettings, 'tempoAudioInputId')}`;
  };
  let running: string | undefined;
  const follow = () => {
    const next = wanted();
    // Any change of the user settings leads here. Without this line an unrelated one would throw
    // away the music heard so far.
    if (next === running) return;
    running = next;
    // The old detection goes before the new one starts, since its end writes level 0 and the
    // status for off.
    stop?.();
    stop = undefined;
    if (next === undefined) return;
    const [channel = '', inputId = ''] = splitOnce(next);
    stop = startTempoDetection(app, inputId, channel === 'sum' ? 'sum' : Math.max(1, Number(channel) || 1));
  };
  const stops = [
    watch(app.show, ({ show }) => show.userSettings, follow),
    watch(app.window, () => isPrimary(app), follow),
  ];
  follow();
  return () => {
    for (const stopWatching of stops) stopWatching();
    stop?.();
  };
}

/**
 * Cuts at the first colon only, as the id of an input may hold more: '2:ab:cd' gives '2' and
 * 'ab:cd'.
 */
const splitOnce = (text: string) => [text.slice(0, text.indexOf(':')), text.slice(text.indexOf(':') + 1)];
