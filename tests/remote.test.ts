/*
 * Drives a started desk from two sides: its window by clicks and keys, and a phone played by a
 * WebSocket that speaks JSON. What the phone sends is checked where it ends up, in the Art-Net
 * packets caught on a loopback address and in the state sent back to the phone. The steps build on
 * one another: approval comes before commands, the programmer is cleared before the flash, and the
 * first application ends before a second one starts on the same user data.
 */
import { once } from 'node:events';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import { createCueFromProgrammer } from '../domain/cues/factories';
import type { Show } from '../domain/records/show';
import type { MavrinCommand } from '../domain/remote/commands';
import type { MessageToHost, MessageToPhone } from '../domain/remote/messages';
import type { MavrinStateSnapshot } from '../domain/remote/snapshot';
import { createNewShow } from '../domain/show-file/new-show';
import { collectPackets, startApplication, temporaryFolder } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';
import type { Page } from './page';

const node = '127.0.0.36';

/** Ten heads, and on the second handle a cue that lights the first. */
function createShow(): Show {
  const show = createNewShow();
  const [head] = show.fixtures;
  const [route] = show.dmxUniverses[0]?.outputRoutes ?? [];
  const handle = show.playbacks.find(({ handleNumber }) => handleNumber === 2);
  // The rest relies on these three, so a changed default show stops here with a clear message
  // instead of failing later at some lamp level.
  if (!head || !route || !handle) throw new Error('The new show has changed.');
  // Sent straight to the loopback address on which the test collects packets.
  Object.assign(route, { targetHost: node, broadcast: false });
  // Addresses run 1, 41, 81 up to 361, so that place × 40 finds the same channel of any head. The
  // levels read in the test count on this spacing.
  show.fixtures = Array.from({ length: 10 }, (_, place) => ({
    ...head,
    id: `head-${place}`,
    fixtureNumber: place + 1,
    address: 1 + place * 40,
  }));
  // Only head-0 is in the look, which is why the flash is read from the first lamp alone.
  const looks = { 'head-0': { dimmer: { value: 100 } } };
  const cue = createCueFromProgrammer({ values: {} }, 99, undefined, [], undefined, 'channel', looks);
  show.cues.push({ ...cue, id: 'bump', fadeIn: 0, fadeOut: 0 });
  // With the handle at 0 the cue gives no light until a flash raises it, and without fades the
  // flash shows at once.
  Object.assign(handle, { assignedType: 'cue', assignedId: 'bump', level: 0 });
  return show;
}

/** Somebody on the stage. */
class Phone {
  state: MavrinStateSnapshot | null = null;
  /**
   * What was said, in order: the text of a message where it has one, otherwise its type.
   */
  readonly heard: string[] = [];
  private readonly socket: WebSocket;

  constructor(url: URL, hello: MessageToHost) {
    this.socket = new WebSocket(`ws://${url.host}/mavrin/ws`);
    // ws throws when something is sent before the connection is open, so the greeting waits for
    // it.
    this.socket.on('open', () => this.send(hello));
    this.socket.on('message', (data) => {
      const message: MessageToPhone = JSON.parse(String(data));
      this.heard.push('message' in message ? message.message : message.type);
      // A message whose state is null or undefined leaves the last snapshot standing.
      if ('state' in message) this.state = message.state ?? this.state;
    });
    onTestFinished(() => this.socket.terminate());
  }

  send(message: MessageToHost | MavrinCommand): void {
    this.socket.send(JSON.stringify(message));
  }

  /**
   * Looks through what has been heard since the start, so an answer that came before the call
   * counts too. An entry must equal the text as a whole.
   */
  until(heard: string): Promise<void> {
    return expect.poll(() => this.heard, { timeout: 10_000 }).toContain(heard);
  }

  leave(): Promise<unknown> {
    // The close event comes in a later turn, so a listener added after terminate still hears it.
    // The connection must not be closed yet, or the promise never settles.
    this.socket.terminate();
    return once(this.socket, 'close');
  }
}

async function openSettings(page: Page): Promise<void> {
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await page.click('[data-midi-control="workspace:settings"]');
  await page.choose('Mavrin');
}

test('a phone is let in, lights the stage, and may do what the desk says, also after a restart', async () => {
  const packets = await collectPackets(6454, node);
  const userData = temporaryFolder();
  const application = await startApplication({ userData });
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  const show = createShow();
  await openShow(page, show);
  await openSettings(page);
  await page.click('.mavrin-options input');
  await page.until(`document.querySelector('[alt="Mavrin QR code"]')`);
  expect(await inspect(page)).toEqual([]);

  const url = new URL(await page.evaluate<string>(`document.querySelector('.mavrin-pairing .url').textContent`));
  expect(await (await fetch(url)).text()).toContain('Mavrin');
  const pairingToken = url.searchParams.get('pair') ?? '';
  const phone = new Phone(url, { type: 'pair.request', pairingToken, deviceName: 'Ladder', deviceType: 'iPhone' });
  await phone.until('Waiting for approval in Kestrane.');
  await page.choose('Approve');
  await phone.until('auth.accepted');
  await expect.poll(() => phone.state?.fixtures.length).toBe(10);

  const type = show.personalities.find(({ id }) => id === show.fixtures[0]?.personalityId);
  // An Art-Net data packet has 18 header bytes, so DMX channel 1 is byte 18 and channel n is byte
  // 17 + n. Channel 6 of the third head would be 17 + 6 + 80 = 103.
  const channel = (key: string) => 17 + (type?.attributes.find((attribute) => attribute.key === key)?.channel ?? 0);
  const levels = (key: string) => show.fixtures.map((_, place) => packets.at(-1)?.[channel(key) + place * 40]);
  const ten = (level: number) => show.fixtures.map(() => level);
  phone.send({ type: 'fixture.select', fixtureIds: show.fixtures.map(({ id }) => id) });
  // The phone speaks in parts of one, its snapshot in percent and the wire in bytes: 1 becomes 100
  // and 255.
  phone.send({ type: 'attribute.set', attribute: 'dimmer', value: 1, preserveOffsets: false });
  phone.send({ type: 'colour.setRgb', red: 0, green: 0, blue: 1 });
  await expect.poll(() => [levels('dimmer'), levels('blue'), levels('red')]).toEqual([ten(255), ten(255), ten(0)]);
  await expect.poll(() => phone.state?.programmerAverage).toMatchObject({ dimmer: 100, blue: 100, red: 0 });
  // The programmer has to let go first, or its 100 % would hide whether the flash lights the lamp
  // and leaves it dark again.
  phone.send({ type: 'programmer.clear' });
  await expect.poll(() => levels('dimmer')).toEqual(ten(0));

  const [list] = phone.state?.cueLists ?? [];
  phone.send({ type: 'cue.go', cueListId: list?.id ?? '' });
  await expect.poll(() => phone.state?.cueLists[0]?.active).toBe(true);

  // Whoever holds a flash and is gone holds it no more.
  const handle = phone.state?.playbacks.find(({ handleNumber }) => handleNumber === 2);
  phone.send({ type: 'playback.flash', playbackId: handle?.id ?? '', value: 1 });
  await expect.poll(() => levels('dimmer')[0]).toBe(255);
  await phone.leave();
  await expect.poll(() => levels('dimmer')[0]).toBe(0);

  const level = `document.querySelector('[aria-label="Permission of Ladder"]')`;
  // The desk has noticed that the phone is gone; its permission is changed while it is away.
  await page.until(`document.querySelector('.mavrin-device .dot.off')`);
  await page.evaluate(`${level}.focus()`);
  await page.press('v');
  await page.until(`document.querySelector('.topbar-status').textContent.includes('Mavrin device set to View Only')`);
  await application.end();

  const again = await (await startApplication({ userData })).window();
  await again.choose('Continue Without Recovery');
  await openSettings(again);
  await again.until(`${level}?.value === 'view-only' && document.querySelector('.mavrin-pairing.active')`);
  await again.choose('Forget');
  await again.click('[role="alertdialog"] .danger, [role="dialog"] .danger');
  await again.until(`document.querySelector('.settings').textContent.includes('No paired Mavrin devices.')`);
});
