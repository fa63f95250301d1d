import { createSocket } from 'node:dgram';
import { expect, test } from 'vitest';
import { writeLtc } from '../domain/audio/test-ltc';
import { makeSong } from '../domain/audio/test-song';
import { normaliseShowCues } from '../domain/cues/show-cue-timeline';
import { makeList, makeStep } from '../domain/cues/test-lists';
import { findPersonality } from '../domain/fixtures/built-in-types';
import { createNewShow } from '../domain/show-file/new-show';
import { collectPackets, startApplication, temporaryFolder } from './application';
import { audioInputPlaying } from './fake-audio';
import { inspect } from './inspection';
import { openShow } from './open-show';

const ADDRESS = '127.0.0.81';

/**
 * One lamp, and a cue list on LTC that takes it to 20, 40 and 60 % after one, two and three seconds. It is also the first of
 * the three songs of a show cue; the others have a cue of their own.
 */
function showOnTimecode() {
  const show = createNewShow();
  const [head] = show.fixtures;
  const [route] = show.dmxUniverses[0]?.outputRoutes ?? [];
  const [list] = show.cueLists;
  if (!head || !route || !list) throw new Error('The new show has changed.');
  Object.assign(route, { targetHost: ADDRESS, broadcast: false });
  show.effects = [];
  const dimmer = findPersonality('generic-dimmer-1ch');
  show.personalities = [dimmer];
  show.fixtures = [{ ...head, id: 'lamp', personalityId: dimmer.id }];
  show.playbacks = [];
  show.timecodeClocks = [
    { id: 'desk', name: 'Sound desk', source: 'ltc', inputChannel: 1 },
    { id: 'film', name: 'Film', source: 'artnet', senderAddress: '127.0.0.64' },
  ];
  const steps = [1, 2, 3].map((second) => {
    const timing = { timecodeStart: second, followMode: 'timecode', fadeTime: 0 } as const;
    return makeStep(second, timing, { values: { lamp: { dimmer: { value: second * 20 } } }, fadeIn: 0, fadeOut: 0 });
  });
  show.cues = steps.map(({ cue }) => cue);
  const clock = { mode: 'timecode', timecodeSource: 'ltc', timecodeClockId: 'desk' } as const;
  const others = [80, 100].map((value, index) => {
    const look = { values: { lamp: { dimmer: { value } } }, fadeIn: 0, fadeOut: 0 };
    return makeList([], { id: `list-${index}`, steps: [makeStep(1, { timecodeStart: 0, fadeTime: 0 }, look)] });
  });
  show.cueLists = [{ ...list, name: 'Opening', ...clock, steps }, ...others];
  const songs = show.cueLists.map(({ id }, index) => ({ id, cueListId: id, masterStartTime: 10 * (index + 1) }));
  show.showCues = normaliseShowCues([{ id: 'tour', name: 'Tour', timecodeSource: 'artnet', songs }]);
  return show;
}

/** Art-Net timecode of 25 frames a second from that address, to every desk there is: other tests run one too. */
async function sendTimecode(seconds: number, from: string): Promise<void> {
  const socket = createSocket('udp4');
  await new Promise<void>((done) => socket.bind(0, from, done));
  socket.setBroadcast(true);
  const packet = Buffer.from([...Buffer.from('Art-Net\0'), 0x00, 0x97, 0, 14, 0, 0, 0, seconds, 0, 0, 1]);
  await new Promise((done) => socket.send(packet, 6454, '127.255.255.255', done));
  socket.close();
}

test('a cue list follows the timecode of an audio input, three songs that of one sender in the network, and effects the band', async () => {
  const packets = await collectPackets(6454, ADDRESS);
  const folder = temporaryFolder();
  const start = { hours: 0, minutes: 0, seconds: 0, frames: 0, frameRate: 25, dropFrame: false } as const;
  // The band begins when the timecode is over.
  const sound = new Float32Array(48_000 * 120);
  sound.set(writeLtc(start, 25 * 5));
  sound.set(makeSong(100, 110, 48_000), 48_000 * 10);
  const application = await startApplication({ environment: audioInputPlaying(sound, folder) });
  const page = await application.window();
  await page.until(
    `document.querySelector('.playback, .empty-state') && !document.querySelector('#kestrane-startup-splash')`,
  );
  await openShow(page, showOnTimecode());

  await page.click('[data-midi-control="workspace:settings"]');
  await page.choose('Audio/Timecode');
  await page.until(`document.querySelector('.timecode-clock')`);
  expect(await inspect(page)).toEqual([]);
  const seen = packets.length;
  await page.choose('Listen');
  // On a busy computer the browser can lose a moment of sound, so not every single frame counts here.
  const hears = (text: string) => page.until(`/${text}/.test(document.querySelector('.timecode-monitor').textContent)`);
  await hears('00:00:04:.*Receiving');
  await hears('00:00:04:.*Listening for LTC');
  const levels = packets.slice(seen).map((packet) => packet[18] ?? 0);
  expect(levels.filter((level, index) => level !== levels[index - 1])).toEqual([0, 51, 102, 153]);
  await page.click('[aria-labelledby="settings-tempo"] .check');

  await page.click('[data-midi-control="workspace:cue-list"]');
  await page.until(`/^TC 00:00:04:.. stopped$/.test(document.querySelector('.timecode-display').textContent)`);

  await page.choose('Show Cues');
  await page.until(`document.querySelector('.show-cue-clock')`);
  expect(await inspect(page)).toEqual([]);
  await page.choose('Run');
  await page.until(`document.querySelector('.show-cue-clock').textContent.includes('waiting for timecode')`);
  // A single frame says little to a busy desk, and senders go on and on.
  const clock = () => page.evaluate<string>(`document.querySelector('.show-cue-clock').textContent`);
  const places = [
    [11, 51],
    [21, 204],
    [31, 255],
    [12, 102],
  ] as const;
  // What is for everybody arrives only in a network of its own.
  for (const [seconds, level] of process.env.KESTRANE_LOOPBACK_ONLY ? [] : places) {
    const sendBoth = async () => {
      await sendTimecode(23, '127.0.0.65');
      await sendTimecode(seconds, '127.0.0.64');
    };
    await expect.poll(() => sendBoth().then(clock)).toContain(`00:00:${seconds}:00`);
    await expect.poll(() => sendBoth().then(() => packets.at(-1)?.[18])).toBe(level);
  }

  // Several stretches of music have to agree, eight seconds each.
  await page.click('[data-midi-control="workspace:settings"]');
  await page.choose('Audio/Timecode');
  const tempo = () => page.evaluate<string>(`document.querySelector('[aria-labelledby="settings-tempo"]').textContent`);
  await expect.poll(tempo, { timeout: 40_000 }).toMatch(/100 BPM.*Following the music/);
});
