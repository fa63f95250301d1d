import type { AudioAsset } from '../../../domain/audio/records';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { audioElementFor, audioElementSource } from '../../shared/page/audio-elements';
import { findCueList } from '../playback/cue-lists';

interface Wish {
  seconds: number;
  plays: boolean;
  /** On the clock of movement: music that took its time to load begins where it would be by now. */
  at: number;
}

const FORGET_MISSING_MS = 5000;

const songs = perApp(() => ({
  /** What each list was asked for last, by its id. */
  wishes: new Map<string, Wish>(),
  /** Files that are read, or were. One that is missing is looked for again after a while. */
  files: new Map<string, Promise<string | undefined>>(),
}));

/** Plays the music of a cue list from a time, or puts it there. The music belongs to the list: no panel has to be open. */
export async function playCueListAudio(app: App, cueListId: string, seconds: number, plays: boolean): Promise<void> {
  const { wishes } = songs(app);
  const wish = { seconds, plays, at: app.clock.now() };
  wishes.set(cueListId, wish);
  const asset = findCueList(app, cueListId)?.audioTimeline?.asset;
  if (!asset) return;
  const source = sourceOf(asset) ?? (await readFile(app, asset));
  // Somebody has asked for something else meanwhile, or the list has gone.
  const timeline = findCueList(app, cueListId)?.audioTimeline;
  if (!source || !timeline || wishes.get(cueListId) !== wish) return;
  const audio = audioElementFor(cueListId, source);
  if (!audio) return;
  const stand = () => {
    const time = Math.max(0, seconds + (plays ? (app.clock.now() - wish.at) / 1000 : 0));
    if (Math.abs(audio.currentTime - time) > 0.01) audio.currentTime = time;
  };
  audio.muted = timeline.settings.muted === true;
  stand();
  if (!plays) {
    audio.pause();
    return;
  }
  try {
    await audio.play();
    // It takes a moment to begin, and would stay behind by as much.
    if (wishes.get(cueListId) === wish) stand();
  } catch (error) {
    if (!(error instanceof Error && error.name === 'AbortError')) sayMissing(app, asset);
  }
}

export interface CueListMusic {
  /** Seconds. */
  time: number;
  /** Seconds; no number until the browser knows. */
  length: number;
  isPlaying: boolean;
}

/** Where the music of a list stands; nothing while none is loaded. */
export function cueListMusic(cueListId: string): CueListMusic | undefined {
  const audio = audioElementSource(cueListId) ? audioElementFor(cueListId) : undefined;
  return audio && { time: audio.currentTime, length: audio.duration, isPlaying: !audio.paused && !audio.ended };
}

const sourceOf = ({ runtimeDataUrl, dataUrl }: AudioAsset) => runtimeDataUrl || dataUrl || undefined;

function readFile(app: App, asset: AudioAsset): Promise<string | undefined> {
  const { files } = songs(app);
  const { path = '' } = asset;
  let reading = files.get(path);
  if (!reading) {
    reading = load(app, path);
    files.set(path, reading);
    reading.then((found) => {
      if (found) return;
      sayMissing(app, asset);
      app.clock.after(FORGET_MISSING_MS, () => files.delete(path));
    });
  }
  return reading;
}

async function load(app: App, path: string): Promise<string | undefined> {
  const reply = path ? await app.bridge?.loadAudioAsset(path).catch(() => undefined) : undefined;
  return reply?.ok ? reply.dataUrl : undefined;
}

function sayMissing(app: App, { name, path }: AudioAsset): void {
  app.status.say(`Audio file is missing: ${name || path || 'unknown'}`);
}
