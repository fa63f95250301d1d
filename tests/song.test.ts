/*
 * Plays songs in the running application and judges the light by the Art-Net packets it sends. The
 * shows are built here, opened in the page and then worked with mouse and keys, while `packets`
 * fills in the background. It is emptied before a stretch that is judged on its own, since old
 * levels would otherwise satisfy the next wait. Each test listens on its own loopback address,
 * which keeps their packets apart.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { writeWav } from '../domain/audio/test-ltc';
import { makeSong } from '../domain/audio/test-song';
import { normaliseAudioTimeline } from '../domain/audio/timeline';
import { normaliseShowCues } from '../domain/cues/show-cue-timeline';
import { makeList, makeStep } from '../domain/cues/test-lists';
import { createNewShow } from '../domain/show-file/new-show';
import { collectPackets, startApplication, temporaryFolder } from './application';
import { openShow } from './open-show';
import type { Page } from './page';

/**
 * `JSON.stringify` puts the text in quotes and escapes it, so that it stays one string inside the
 * code run by the page.
 */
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
  // The levels differ from each other, so the level alone tells which cue stands: 20 is the first,
  // 60 the second, 40 the third.
  cueList.steps = [20, 60, 40].map((value, index) =>
    makeStep(index + 1, {}, { values: { [lamp.id]: { dimmer: { value } } } }),
  );
  show.effects = [];
  return show;
}

test('cues are dragged onto the beats of a song, and the light is with it', async () => {
  const home = temporaryFolder();
  const song = path.join(home, 'drum.wav');
  // 120 beats a minute for 30 seconds: a beat falls every half second, and a tenth of the song's
  // width is three seconds.
  writeFileSync(song, writeWav(makeSong(120, 30, 12_000), 12_000));
  const packets = await collectPackets(6454, '127.0.0.47');
  // The home folder goes by two names, the second being that of Windows. Both lead to the folder
  // with the song.
  const environment = { HOME: home, USERPROFILE: home };
  const application = await startApplication({ environment });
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
    // The cue is taken 9 pixels inside its corner, and it is always the first one still unplaced.
    // `place` is a fraction of the view's width, so 0.3 lands at 9 of the 30 seconds.
    const [from, to] = await page.evaluate<{ x: number; y: number }[]>(`(() => {
      const cue = document.querySelector('.song-unplaced .song-cue').getBoundingClientRect();
      const view = document.querySelector('.song-view').getBoundingClientRect();
      return [{ x: cue.x + 9, y: cue.y + 9 }, { x: view.x + view.width * ${place}, y: view.bottom - 20 }];
    })()`);
    const send = (type: string, at = from) =>
      page.send('Input.dispatchMouseEvent', { type, ...at, button: 'left', buttons: 1, clickCount: 1 });
    // Counted before the drag, so that the wait at the end sees exactly one cue fewer. The next
    // drag then finds a different cue in first place.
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
    // The label ends in seconds and frames, at 25 frames a second: 21:12 becomes 21.48. Without a
    // match the time is NaN, and both comparisons below fail.
    const [, whole, frames] = placed[index]?.match(/(\d\d):(\d\d)$/) ?? [];
    const time = Number(whole) + Number(frames) / 25;
    // A beat is a frame or two wide to whoever finds it.
    expect(Math.abs(time * 2 - Math.round(time * 2))).toBeLessThan(0.17);
    // The nearest beat is at most a quarter of a second from where the cue was dropped, so 0.3
    // leaves room for a frame or so.
    expect(Math.abs(time - seconds)).toBeLessThan(0.3);
  }

  const lampSays = async (level: number) => {
    // Only packets that carry levels count, marked by 0x5000 at byte 8. The levels begin at byte
    // 18, and the first 42 of them are searched for the value, whatever its channel: 60 % is sent
    // as 153.
    const newest = () => packets.findLast((packet) => packet.readUInt16LE(8) === 0x5000)?.subarray(18, 60);
    await expect.poll(() => newest()?.includes(Math.round(level * 2.55)), { timeout: 10_000 }).toBe(true);
  };
  const seek = async (page: Page, place: number) => {
    const [x, y] = await page.evaluate<[number, number]>(`(() => {
      const { x, y, width } = document.querySelector('.song-view').getBoundingClientRect();
      return [x + width * ${place}, y + 60];
    })()`);
    await page.clickAt(x, y);
  };
  await page.click('[aria-label="Play"]');
  await page.until(`document.querySelector('.cue-status .current')?.textContent.includes('Cue 1')`);
  await lampSays(20);
  // 0.68 of 30 seconds is 20.4, shortly before the third cue at about 21. The second cue's level
  // has to show at once, without its start being played.
  await seek(page, 0.68);
  await lampSays(60);
  // The song itself comes to the next cue.
  await lampSays(40);
  // Going back to 12 seconds has to bring back the second cue, although the third has already run.
  await seek(page, 0.4);
  await lampSays(60);
  await application.end();

  // The last packets of the first run carry the level expected after the recovery, so they must
  // go.
  packets.length = 0;
  // The same user data folder is what lets the new start offer the unsaved show.
  const again = await (await startApplication({ userData: application.userData, environment })).window();
  await again.choose('Recover');
  await again.until(`/Recovered|Restored/.test(document.querySelector('.topbar-status')?.textContent)`);
  // The song waits under the cue that stood.
  await lampSays(60);
  await again.click('[data-midi-control="workspace:cue-list"]');
  // This matches 10 to 19 seconds, where the song was left; the next check for 00:00:0 matches 0
  // to 9.
  await again.until(`document.querySelector('.timecode-display').textContent.includes('00:00:1')`);
  await again.click('[aria-label="Back to the start"]');
  await again.until(`document.querySelector('.timecode-display').textContent.includes('00:00:0')`);
  await again.click('[aria-label="Play"]');
  await lampSays(20);
  // 0.25 is 7.5 seconds, so the song has to play on for about a second and a half before the
  // second cue comes.
  await seek(again, 0.25);
  await lampSays(60);
});

/** A song of ten seconds for which a fader holds a look, and two short ones that have a cue of their own. */
function createEvening(address: string) {
  const show = createShow(address);
  const [lamp] = show.fixtures;
  const [handle] = show.playbacks;
  // The channel is looked up in the lamp's type, because the test reads just this byte of each
  // packet. Channels count from 1, so a 0 is refused below like a missing one.
  const dimmer = show.personalities
    .find(({ id }) => id === lamp?.personalityId)
    ?.attributes.find(({ key }) => key === 'dimmer')?.channel;
  if (!lamp || !handle || !dimmer) throw new Error('The new show has changed.');
  Object.assign(handle, { assignedType: 'cue', assignedId: 'cue-open-white', level: 0, active: false });
  // Each start is the end of the song before: 0 to 10, 10 to 13, 13 to 16 seconds. The value 0
  // marks the song without a cue of its own.
  const evening = [
    { value: 0, start: 0, duration: 10 },
    { value: 40, start: 10, duration: 3 },
    { value: 60, start: 13, duration: 3 },
  ];
  show.cueLists = evening.map(({ value, duration }, index) => {
    const sound = Buffer.from(writeWav(makeSong(120, duration, 6000), 6000)).toString('base64');
    const asset = { name: 'drum.wav', storageMode: 'embedded', duration, dataUrl: `data:audio/wav;base64,${sound}` };
    const settings = { runWithTimecode: true, expanded: index === 0, snapMode: 'off' };
    const list = makeList([], {
      id: `list-${index + 1}`,
      number: index + 1,
      name: `Song ${index + 1}`,
      mode: 'timecode',
      timecodeSource: 'internal',
      audioTimeline: normaliseAudioTimeline({ asset, settings }),
    });
    const look = { values: { [lamp.id]: { dimmer: { value } } }, fadeIn: 0, fadeOut: 0 };
    // The cue comes one second into its song. No fade is set, so the level jumps and leaves no
    // values in between.
    if (value) list.steps = [makeStep(index + 1, { timecodeStart: 1, followMode: 'timecode', fadeTime: 0 }, look)];
    return list;
  });
  const songs = show.cueLists.map(({ id, name }, index) => ({
    id,
    name,
    cueListId: id,
    masterStartTime: evening[index]?.start,
  }));
  // The songs name their lists by id, so the lists have to exist before this.
  show.showCues = normaliseShowCues([{ id: 'evening', name: 'Evening', songs }]);
  return { show, dimmer };
}

test('a fader played along to a song does the same again, also in an evening of three songs', async () => {
  const packets = await collectPackets(6454, '127.0.0.48');
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  const { show, dimmer } = createEvening('127.0.0.48');
  await openShow(page, show);
  const levels = () => {
    const all = packets.map((packet) => packet[17 + dimmer]);
    // Keeps a level only where it differs from the packet before: 0, 0, 255, 255, 0 becomes 0,
    // 255, 0.
    return all.filter((level, index) => level !== all[index - 1]);
  };
  const fader = `document.querySelector('[data-midi-control="playback-handle:1:level"]')`;
  // `edge` is source text evaluated in the page, where `top` and `bottom` are the fader's own
  // edges. Near the top means full, near the bottom zero.
  const move = async (edge: string) => {
    const at = await page.evaluate<[number, number]>(`(({ x, width, top, bottom }) =>
      [x + width / 2, ${edge}])(${fader}.getBoundingClientRect())`);
    await page.clickAt(...at);
  };
  await page.click('[data-midi-control="workspace:cue-list"]');
  await page.choose('Busk');
  // The recording goes on without its timeline, which hides the faders.
  await page.click('[aria-label="Close Cue Lists"]');
  // Recording is under way from here until Busk is chosen again. Each move is waited for in the
  // packets, so that the fader really stands at full before it goes down.
  packets.length = 0;
  await move('top + 14');
  await expect.poll(levels).toContain(255);
  await move('bottom - 2');
  await expect.poll(() => levels().at(-1)).toBe(0);
  await page.click('[data-midi-control="workspace:cue-list"]');
  await page.choose('Busk');
  await said(page, 'playback-reference cues');

  // Nobody touches the fader now, so 255 and the return to 0 can come only from the recording.
  packets.length = 0;
  await page.click('[aria-label="Back to the start"]');
  await page.click('[aria-label="Play"]');
  await expect.poll(levels).toContain(255);
  await expect.poll(() => levels().at(-1)).toBe(0);
  await page.click('[aria-label="Pause"]');

  await page.choose('Show Cues');
  packets.length = 0;
  await page.choose('Run');
  // The last song's cue is due 14 seconds into the evening, beyond the usual patience of a poll.
  await expect.poll(() => levels().at(-1), { timeout: 30_000 }).toBe(153);
  await page.screenshot('evening');
  // The recorded fader gives 255 in the first song, then the cues give 40 % as 102 and 60 % as
  // 153. Other levels, such as the zeros, are left out, and the order has to be right.
  expect(levels().filter((level) => [255, 102, 153].includes(level ?? 0))).toEqual([255, 102, 153]);
});
