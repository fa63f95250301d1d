import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { audioElementFor, audioElementSource } from '../../shared/page/audio-elements';
import { findCueList } from '../playback/cue-lists';
import { sayMissing, songAddress } from './song-files';

interface Wish {
  seconds: number;
  plays: boolean;
  /** On the clock of movement: music that took its time to load begins where it would be by now. */
  at: number;
}

const songs = perApp(() => ({
  /** What each list was asked for last, by its id. */
  wishes: new Map<string, Wish>(),
}));

/** Plays the music of a cue list from a time, or puts it there. The music belongs to the list: no panel has to be open. */
export async function playCueListAudio(app: App, cueListId: string, seconds: number, plays: boolean): Promise<void> {
  const { wishes } = songs(app);
  const wish = { seconds, plays, at: app.clock.now() };
  wishes.set(cueListId, wish);
  const asset = findCueList(app, cueListId)?.audioTimeline?.asset;
  if (!asset) return;
  const source = await songAddress(app, asset);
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
