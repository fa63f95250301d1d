// The song of a cue list in the whole application: how soon it can play, how soon its wave is there, whether the cues stay
// with the music, and what scrolling costs. `npm run bench -- song 60 FILE` plays a minute of another song.

import { copyFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { writeWav } from '../domain/audio/test-ltc';
import { makeSong } from '../domain/audio/test-song';
import { makeStep } from '../domain/cues/test-lists';
import { createNewShow } from '../domain/show-file/new-show';
import { end, evaluate, folder, home, openShow, press, print, send, start, type, until } from './application';

/**
 * For how many seconds the cues are watched; the end of the song may come sooner.
 */
const seconds = Number(process.argv[2] ?? 300);
const song = process.argv[3];
/**
 * Seconds of the generated song, and also the number of cues, whichever song plays.
 */
const LENGTH = 300;

const name = song ? basename(song) : 'song.wav';
if (song) copyFileSync(song, join(home, 'Documents', name));
else writeFileSync(join(home, 'Documents', name), writeWav(makeSong(120, LENGTH, 44_100), 44_100));
await start();
// The application keeps its players to itself.
await evaluate(`{
  const Player = window.Audio;
  window.players = [];
  window.Audio = function Audio() {
    const player = new Player();
    players.push(player);
    return player;
  };
}`);
await openShow(writeShow());

await press('Cue Lists', '.cue-list');
await press('Song', '[role="menu"]');
await press('Leave the file where it is');
await until(`document.activeElement.localName === 'kestrane-shell'`);
// It has still to list its folder.
await pause(2000);
// The first letter of the name has to be enough to find the file in its folder.
for (const key of [name[0] ?? '', 'Enter']) await type(key);
/**
 * All three `song` figures count from here, so each includes the waiting before it.
 */
const chosen = performance.now();
await until(`document.querySelector('.song')`);
await evaluate(`document.querySelector('[aria-label="Play"]').click()`);
/**
 * This is source text for the page, used here and again inside the watching code. A player counts
 * only once its time has moved, not as soon as it was told to play.
 */
const playing = 'players.find((player) => !player.paused && player.currentTime > 0)';
await until(playing);
print('song.open', performance.now() - chosen, 'ms');
await until(`!document.querySelector('.song-word')`);
print('song.wave', performance.now() - chosen, 'ms');
await until(`document.querySelector('.song .caption').textContent.includes('BPM')`);
print('song.beats', performance.now() - chosen, 'ms');

// How long after its time in the music each cue is the current one.
const gaps = await evaluate<number[]>(`new Promise((resolve) => {
  const player = ${playing};
  const end = Math.min(player.duration - 1, player.currentTime + ${seconds});
  const gaps = [];
  let last;
  requestAnimationFrame(function look() {
    const current = document.querySelector('.song-cue.current');
    if (last && current !== last) {
      const [minutes, whole] = current.ariaLabel.match(/\\d+/g).slice(-3, -1).map(Number);
      gaps.push(player.currentTime - minutes * 60 - whole);
    }
    last = current;
    if (player.currentTime < end) requestAnimationFrame(look);
    else resolve(gaps);
  });
})`);
/**
 * The first and the last tenth are compared: of 299 gaps that is 30 at each end. A drift near zero
 * means that the cues are as late at the end as at the beginning.
 */
const few = Math.ceil(gaps.length / 10);
print('cue.median', median(gaps) * 1000, 'ms');
print('drift', (median(gaps.slice(-few)) - median(gaps.slice(0, few))) * 1000, 'ms');

// Playing would add its own work to that of scrolling.
await evaluate(`document.querySelector('[aria-label="Pause"]').click()`);
// With thread ticks the durations count processor time of the thread, not time spent waiting. It
// has to be enabled before the first reading.
await send('Performance.enable', { timeDomain: 'threadTicks' });
const before = await worked();
/**
 * The sine is brought to between 0 and 1, so the view sweeps its whole width. One sweep there and
 * back takes 700 × 2π ms, about 4.4 of the 5 seconds.
 */
const frames = await evaluate<number>(`new Promise((resolve) => {
  const view = document.querySelector('.song-view');
  const start = performance.now();
  let frames = 0;
  requestAnimationFrame(function scroll(now) {
    frames += 1;
    view.scrollLeft = (Math.sin(now / 700) / 2 + 0.5) * (view.scrollWidth - view.clientWidth);
    if (now - start < 5000) requestAnimationFrame(scroll);
    else resolve(frames);
  });
})`);
print('scroll.rate', frames / 5, 'frames/s');
print('scroll.frame', ((await worked()) - before) / frames, 'ms');
await end();

/**
 * A running total in milliseconds; only the difference of two readings means something.
 */
async function worked(): Promise<number> {
  const { metrics } = await send<{ metrics: { name: string; value: number }[] }>('Performance.getMetrics');
  return (metrics.find((metric) => metric.name === 'TaskDuration')?.value ?? 0) * 1000;
}

/**
 * Sorts a copy, because the drift needs the gaps in the order of time. Of an even number it takes
 * the upper middle one, of none it gives NaN.
 */
function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

/** One cue for each second. */
function writeShow(): string {
  const show = createNewShow();
  const [cueList] = show.cueLists;
  if (!cueList) throw new Error('The new show has changed.');
  // Cue 1 starts at second 0, cue 300 at second 299.
  cueList.steps = Array.from({ length: LENGTH }, (_, timecodeStart) =>
    makeStep(timecodeStart + 1, { timecodeStart, followMode: 'timecode' }),
  );
  const file = join(folder, 'song.kestrane.json');
  writeFileSync(file, JSON.stringify(show));
  return file;
}
