import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { writeWav } from '../domain/audio/test-ltc';
import { makeSong } from '../domain/audio/test-song';
import { makeStep } from '../domain/cues/test-lists';
import { createNewShow } from '../domain/show/new-show';
import { collectPackets, startApplication, temporaryFolder } from './application';
import { openShow } from './open-show';
import type { Page } from './page';

const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

/** A list whose three cues have three levels, and wait for a GO. */
function createShow(address: string) {
  const show = createNewShow();
  const [route] = show.dmxUniverses[0]?.outputRoutes ?? [];
  const [lamp] = show.fixtures;
  const [cueList] = show.cueLists;
  if (!route || !lamp || !cueList) throw new Error('The new show has changed.');
  Object.assign(route, { targetHost: address, broadcast: false });
  cueList.steps = [20, 60, 40].map((value, index) =>
    makeStep(index + 1, {}, { values: { [lamp.id]: { dimmer: { value } } } }),
  );
  show.effects = [];
  return show;
}

test('cues are dragged onto the beats of a song, and the light is with it', async () => {
  const home = temporaryFolder();
  const song = path.join(home, 'drum.wav');
  writeFileSync(song, writeWav(makeSong(120, 30, 12_000), 12_000));
  const packets = await collectPackets(6454, '127.0.0.47');
  const application = await startApplication({ environment: { HOME: home, USERPROFILE: home } });
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await openShow(page, createShow('127.0.0.47'));
  await page.click('[data-midi-control="workspace:cue-list"]');
  await page.choose('Song');
  await page.choose('Leave the file where it is');
  await expect.poll(() => page.shellText()).toContain('drum.wav');
  await page.press('d', 'Enter');
  await said(page, 'drum.wav: 120 BPM');

  /** From the cues beside the song to this part of it. */
  const drag = async (place: number) => {
    const [from, to] = await page.evaluate<{ x: number; y: number }[]>(`(() => {
      const cue = document.querySelector('.song-unplaced .song-cue').getBoundingClientRect();
      const view = document.querySelector('.song-view').getBoundingClientRect();
      return [{ x: cue.x + 9, y: cue.y + 9 }, { x: view.x + view.width * ${place}, y: view.bottom - 20 }];
    })()`);
    const send = (type: string, at = from) =>
      page.send('Input.dispatchMouseEvent', { type, ...at, button: 'left', buttons: 1, clickCount: 1 });
    const left = await page.evaluate<number>(`document.querySelectorAll('.song-unplaced .song-cue').length`);
    await send('mousePressed');
    await send('mouseMoved', to);
    await send('mouseReleased', to);
    await page.until(`document.querySelectorAll('.song-unplaced .song-cue').length === ${left - 1}`);
  };
  for (const place of [0, 0.3, 0.7]) await drag(place);
  const times = () =>
    page.evaluate<string[]>(`[...document.querySelectorAll('.song-length .song-cue')].map((cue) => cue.ariaLabel)`);
  const placed = await times();
  for (const [index, seconds] of [0, 9, 21].entries()) {
    const [, whole, frames] = placed[index]?.match(/(\d\d):(\d\d)$/) ?? [];
    const time = Number(whole) + Number(frames) / 25;
    // A beat is a frame or two wide to whoever finds it.
    expect(Math.abs(time * 2 - Math.round(time * 2))).toBeLessThan(0.17);
    expect(Math.abs(time - seconds)).toBeLessThan(0.3);
  }

  const lampSays = async (level: number) => {
    const newest = () => packets.findLast((packet) => packet.readUInt16LE(8) === 0x5000)?.subarray(18, 60);
    await expect.poll(() => newest()?.includes(Math.round(level * 2.55)), { timeout: 10_000 }).toBe(true);
  };
  const seek = async (place: number) => {
    const [x, y] = await page.evaluate<[number, number]>(`(() => {
      const { x, y, width } = document.querySelector('.song-view').getBoundingClientRect();
      return [x + width * ${place}, y + 60];
    })()`);
    await page.clickAt(x, y);
  };
  await page.click('[aria-label="Play"]');
  await page.until(`document.querySelector('.cue-status .current')?.textContent.includes('Cue 1')`);
  await lampSays(20);
  await seek(0.68);
  await lampSays(60);
  // The song itself comes to the next cue.
  await lampSays(40);
  await page.click('[aria-label="Pause"]');
  await seek(0.4);
  await lampSays(60);
});
