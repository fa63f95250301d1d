// Plays a random evening on the running application, reads its packets and names each leap of a lit lamp: three cue lists,
// a cue and a circle share four lamps, with GO in the middle of fades and releases, Back, jumps, marks, faders, flashes,
// undo and reloads. All cues take time, so nobody has asked for a cut. npm run bench -- evening [MINUTES] [SEED]

import { createSocket } from 'node:dgram';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { createCueFromProgrammer, createCueList, createCueListStep } from '../domain/cues/factories';
import { normaliseEffects } from '../domain/effects/instance';
import { builtInPersonalities, findPersonality } from '../domain/fixtures/built-in-types';
import type { Cue, CueList } from '../domain/records/cues';
import type { Fixture } from '../domain/records/patch';
import type { Show } from '../domain/records/show';
import { createDefaultShow } from '../domain/show-file/defaults';
import { normaliseShow } from '../domain/show-file/normalise';
import { Random } from '../domain/testing/random';
import { end, evaluate, folder, openShow, print, start, until } from './application';

const minutes = Number(process.argv[2] ?? 5);
const random = new Random(Number(process.argv[3] ?? 1));

const [spot, wash, par] = ['martin-mac-viper-profile-16ch', 'generic-moving-wash-14ch', 'generic-rgbw-5ch'];
/**
 * The lamps start at 1, 21, 41 and 61. A type with more than 20 channels would run into the next
 * lamp and spoil what nameLeaps reads.
 */
const lamps = [spot, spot, wash, par].map((type, place) => {
  return { id: `lamp-${place + 1}`, address: 1 + 20 * place, type: findPersonality(type, builtInPersonalities) };
});
const watched = ['dimmer', 'pan', 'tilt', 'red', 'green', 'blue'];

function createCue(id: string, number: number): Cue {
  // The doubled 100 makes half of the dimmer values full and a quarter dark, so that lamps are
  // often lit enough to be watched.
  const value = (key: string) => ({ value: random.pick(key === 'dimmer' ? [0, 60, 100, 100] : [0, 30, 70, 100]) });
  const values = random.some(lamps, 0.7).map(({ id: lamp, type }) => {
    // A cue holds only what the lamp's type has; a lamp without pan gets no pan value.
    const keys = watched.filter((key) => type.attributes.some((each) => each.key === key));
    return [lamp, Object.fromEntries(keys.map((key) => [key, value(key)]))];
  });
  // One second is the shortest fade. The limit in nameLeaps is built on that, so a shorter time
  // here would be reported as leaps.
  const time = random.pick([1, 2, 3]);
  const cue = createCueFromProgrammer({ values: {} }, number, id, [], undefined, 'channel', Object.fromEntries(values));
  return { ...cue, id, fadeIn: time, fadeOut: time };
}

function createList(number: number): CueList {
  const steps = [1, 2, 3, 4, 5].map((place) => ({
    ...createCueListStep(createCue(`cue-${number}-${place}`, place)),
    mark: random.chance(0.3),
    trackingMode: random.pick(['state', 'state', 'cue-only'] as const),
    // The last list plays by itself.
    ...(number === 3 && { followMode: 'auto-follow' as const, followTime: 0.1 }),
  }));
  return { ...createCueList(number), id: `list-${number}`, steps, loop: true, releaseBehaviour: 'timed' };
}

function createEvening(): Show {
  const show = createDefaultShow('Evening');
  const common = {
    locationId: show.defaultPatchLocationId,
    selected: false,
    typeColour: '',
    typeIcon: '',
    universe: 1,
  };
  show.fixtures = lamps.map(({ id, address, type }, place): Fixture => {
    const { manufacturer, model, mode } = type;
    const patch = { address, fixtureNumber: place + 1, personalityId: type.id };
    return { id, name: id, manufacturer, model, mode, ...patch, ...common };
  });
  // The circle moves lamp-1 and lamp-3, which the cues and lists also use, so effect and cue
  // values meet on the same pan and tilt.
  const circle = { id: 'circle', definitionId: 'pan-tilt-circle', fixtureIds: ['lamp-1', 'lamp-3'], enabled: true };
  show.cues = [createCue('look', 1), { ...createCue('circle', 2), effects: normaliseEffects([circle]) }];
  show.cueLists = [1, 2, 3].map(createList);
  show.effects = [];
  show.pixelMapper.enabled = false;
  // The order decides the handles: 1 to 3 carry the lists, 4 and 5 the two cues. play() picks
  // among exactly these five.
  const contents = [
    ...show.cueLists.map(({ id }) => ({ assignedType: 'cue-list' as const, assignedId: id })),
    ...show.cues.map(({ id }) => ({ assignedType: 'cue' as const, assignedId: id })),
  ];
  for (const [place, playback] of show.playbacks.entries()) {
    // Handles beyond the fifth are emptied, so nothing from the default show can add light. Every
    // handle starts at level 0, which is what the empty map of levels stands for later.
    const content = contents[place] ?? { assignedType: 'empty' as const };
    Object.assign(playback, content, { id: `handle-${place + 1}`, level: 0, active: false, colourMode: 'add' });
  }
  return normaliseShow(show);
}

/** Other programs act on the console this way. */
async function openActions(): Promise<(action: string, fields: object) => Promise<void>> {
  // The way to the service leads through the page: open the workspace, then the tab, then turn on
  // the switch. Each wait is for something the step before brings up.
  await evaluate(`document.querySelector('[data-midi-control="workspace:macros"]').click()`);
  const tab = `[...document.querySelectorAll('button,[role=tab]')].find((each) => each.innerText.trim() === 'Local API')`;
  await until(tab);
  await evaluate(`${tab}.click()`);
  await until(`document.querySelector('.macro-service .switch input')`);
  await evaluate(`document.querySelector('.macro-service .switch input').click()`);
  // The token and the address may be read only when the field is filled and the service shows as
  // live.
  await until(`document.querySelector('.macro-service textarea')?.value && document.querySelector('.api-state .live')`);
  const token = await evaluate<string>(`document.querySelector('.macro-service textarea').value`);
  const example = await evaluate<string>(`document.querySelector('.macro-service pre').textContent`);
  // Cuts the base address, up to and including /api/v1, out of the example text on the page, so no
  // port has to be known here.
  const address = /https?:\/\/[^\s'"]+\/api\/v1/.exec(example)?.[0];
  return async (action, fields) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
    const body = JSON.stringify(fields);
    const answer = await fetch(`${address}/actions/${action}:execute`, { method: 'POST', headers, body });
    // A refused action ends the run, since a story with actions that did not happen would explain
    // nothing.
    if (!answer.ok) throw new Error(`${action}: ${await answer.text()}`);
  };
}

const story: string[] = [];
/**
 * When a hand last moved a fader, flashed or undid, on the clock of performance.now().
 */
let handAt = 0;
let leaps = 0;

/**
 * A leap is 8 % more than a fade of one second does in that time, in what a lit lamp does or, unless a hand has just moved a
 * fader, in its light.
 */
function nameLeaps(before: Buffer, after: Buffer, milliseconds: number): void {
  // A full fade of one second moves 0.1 % per millisecond; 0.12 leaves some room. After 25 ms the
  // limit is 11 %, and from 120 ms on it stays at 22.4 %. Without that cap, a change after a long
  // still look could be as large as it liked.
  const least = 8 + Math.min(milliseconds, 120) * 0.12;
  for (const { id, address, type } of lamps) {
    const read = (packet: Buffer, key: string) => {
      const channel = type.attributes.find((each) => each.key === key)?.channel ?? Number.NaN;
      // The levels start at byte 18, and address and channel both count from 1, hence the 2:
      // address 21 with channel 3 is byte 40. An attribute the type lacks gives NaN as its place
      // and so 0 in both packets, which is no leap.
      return (packet[18 + address + channel - 2] ?? 0) / 2.55;
    };
    // The lamp has to be lit before and after: a dark one may jump to its next position or colour
    // unseen.
    const isLit = [before, after].every((packet) => read(packet, 'dimmer') > 3);
    for (const key of watched) {
      const [from, to] = [read(before, key), read(after, key)];
      // For 200 ms after a hand the dimmer may jump, as faders and flashes act at once. Position
      // and colour have no such grace, because a fader should not move them.
      const counts = key === 'dimmer' ? performance.now() - handAt > 200 : isLit;
      if (!counts || Math.abs(to - from) < least) continue;
      leaps++;
      console.log(`${id} ${key} ${from.toFixed()} > ${to.toFixed()} after ${story.slice(-8).join(', ')}`);
    }
  }
}

let changes = 0;
function watchWire(): void {
  let last: { packet: Buffer; at: number } | undefined;
  const socket = createSocket({ type: 'udp4', reuseAddr: true });
  socket.on('message', (packet) => {
    // Only the light of the first universe.
    if (packet.readUInt16LE(8) !== 0x5000 || packet.readUInt16LE(14) !== 0) return;
    // A repeated packet leaves last as it is, so the time given to nameLeaps runs from the last
    // change and not from the last packet.
    if (last?.packet.subarray(18).equals(packet.subarray(18))) return;
    const at = performance.now();
    if (last) nameLeaps(last.packet, packet, at - last.at);
    last = { packet, at };
    changes++;
  });
  // Art-Net's port on all interfaces. With reuseAddr another program on this machine can have the
  // same port open.
  socket.bind(6454, '0.0.0.0');
}

await start();
const file = join(folder, 'evening.kestrane.json');
writeFileSync(file, JSON.stringify(createEvening()));
await openShow(file);
const act = await openActions();
// Watching starts only now, so the jump from an empty desk to the opened show is not counted.
watchWire();

const levels = new Map<string, number>();
async function move(playbackId: string, level: number, channel: 'level' | 'flash' = 'level'): Promise<void> {
  story.push(`${playbackId} ${channel} ${level}`);
  // Set before the call, because the light can change before the answer arrives, and again after
  // it, so that the 200 ms also cover a slow answer.
  handAt = performance.now();
  await act(`playback.${channel}.set`, { playbackId, value: { mode: 'absolute', value: level } });
  handAt = performance.now();
}

async function play(): Promise<void> {
  const cueListId = `list-${1 + random.below(3)}`;
  const playbackId = `handle-${1 + random.below(5)}`;
  // Of 20 draws, 12 go to the cue lists, 5 to a fader, 2 to a flash and 1 to undo.
  const action = random.below(20);
  if (action < 12) {
    // Half of these are GO, so lists move on more often than they go back, jump or release.
    const name = random.pick(['go', 'go', 'go', 'back', 'goto', 'release']);
    story.push(`${name} ${cueListId}`);
    await act(`cueList.${name}`, { cueListId, ...(name === 'goto' && { stepIndex: random.below(5) }) });
  } else if (action < 17) {
    // A handle that is down goes to full; one that is up goes down in two of three cases and
    // otherwise to half. The map holds the level last sent from here, and flashes do not enter it.
    const level = levels.get(playbackId) ? random.pick([0, 0, 50]) : 100;
    levels.set(playbackId, level);
    await move(playbackId, level);
  } else if (action < 19) {
    await move(playbackId, 100, 'flash');
    await pause(random.pick([100, 600]));
    await move(playbackId, 0, 'flash');
  } else {
    // What it takes back may have been a release, with its fader.
    story.push('undo');
    handAt = performance.now();
    // The page listens for the keys itself, so the event goes to its window. The void keeps the
    // result out of the answer to evaluate.
    await evaluate(`void dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true }))`);
  }
}

const began = performance.now();
// At once: only a new page has forgotten the opening of the show, which an undo would take back.
let reloadedAt = Number.NEGATIVE_INFINITY;
while (performance.now() - began < minutes * 60_000) {
  // Checked between two actions only, so a reload can come later than 25 seconds but does not cut
  // into a flash that is being held.
  if (performance.now() - reloadedAt > 25_000) {
    story.push('reload');
    await evaluate('void location.reload()');
    // Gives the old page time to go. Asked at once, it could still show its own playbacks and end
    // the wait below too early.
    await pause(500);
    await until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
    reloadedAt = performance.now();
  }
  await play();
  // The short waits put the next action in the middle of a fade of 1 to 3 seconds; the longest
  // lets such a fade come to its end.
  await pause(random.pick([100, 300, 700, 1500, 3000]));
}
print('leaps', leaps, 'leaps');
// Counts the entries of the story: a flash makes two, and reloads are among them.
print('actions', story.length, 'actions');
print('changes', changes, 'packets');
await end();
