import { createSocket } from 'node:dgram';
import { expect, test } from 'vitest';
import { createNewShow } from '../domain/show-file/new-show';
import { collectPackets, startApplication } from './application';
import { inspect } from './inspection';
import { openShow } from './open-show';
import type { Page } from './page';

const control = (id: string) => `[data-midi-control="${id}"]`;
const fader = control('playback-handle:1:level');

const said = (page: Page, text: string) =>
  page.until(`document.querySelector('.topbar-status').textContent.includes(${JSON.stringify(text)})`);

/** One lamp on the first fader, whose light goes to this address. */
function oneLamp(address: string) {
  const show = createNewShow();
  const [route] = show.dmxUniverses[0]?.outputRoutes ?? [];
  const [handle] = show.playbacks;
  const lamp = show.personalities.find(({ id }) => id === show.fixtures[0]?.personalityId);
  const dimmer = lamp?.attributes.find(({ key }) => key === 'dimmer')?.channel;
  // Without these the test would fail much later and less clearly. A channel of 0 is refused too,
  // since shines counts channels from 1.
  if (!route || !handle || !dimmer) throw new Error('The new show has changed.');
  // Changes the route inside the show itself, so the show returned below carries it.
  Object.assign(route, { targetHost: address, broadcast: false });
  Object.assign(handle, { assignedType: 'cue', assignedId: 'cue-open-white', level: 0, active: false });
  // With no mappings to begin with, only what the test learns can move the fader.
  return { show: { ...show, midiMappings: [] }, dimmer };
}

/** A fader wing, as the browser would show it. Plugged in again, it is another one for the page. */
const plugIn = `(() => {
  window.sent ??= [];
  const port = { id: 'wing', name: 'Wing' };
  const input = { ...port, onmidimessage: null };
  const output = { ...port, open: async () => output, send: (bytes) => sent.push(bytes.join(' ')) };
  window.wing ??= { inputs: new Map(), outputs: new Map(), onstatechange: null };
  wing.inputs.set(port.id, input);
  wing.outputs.set(port.id, output);
  window.play = (...bytes) => input.onmidimessage?.({ data: new Uint8Array(bytes) });
  navigator.requestMIDIAccess = async () => wing;
  wing.onstatechange?.();
})()`;
/** The same wing in the frame that hears it past the page, which has to wait for this. */
const plugIntoFrame = `navigator.requestMIDIAccess = async () => {
  const input = { id: 'wing' };
  self.play = (...bytes) => input.onmidimessage({ data: new Uint8Array(bytes) });
  parent.postMessage('plugged in', '*');
  return { inputs: new Map([[input.id, input]]) };
}`;
/**
 * The maps are emptied before the page is told, so that it finds no wing when it looks.
 */
const unplug = '(wing.inputs.clear(), wing.outputs.clear(), wing.onstatechange())';

/** Speaks the browser's protocol with the frame that hears MIDI. */
async function listener(page: Page) {
  await page.until(`document.querySelector('[src="/midi"]')`);
  const { frameTree } = await page.send<{ frameTree: { childFrames: { frame: { id: string } }[] } }>(
    'Page.getFrameTree',
  );
  // The browser gives a frame with a process of its own the same id as a target, so this one can
  // be used to address it.
  const targetId = frameTree.childFrames[0]?.frame.id;
  let id = 0;
  // The promise settles when the message is handed over, not when the frame has answered. Callers
  // therefore wait for an effect, such as a posted message or the light.
  return (method: string, params = {}) => {
    id += 1;
    return page.send('Target.sendMessageToTarget', { targetId, message: JSON.stringify({ id, method, params }) });
  };
}

/** An OSC message with one number, as a tablet sends it. */
async function sendOsc(address: string, value: number): Promise<void> {
  // OSC ends a text with at least one zero byte and fills it up to a multiple of four. The 2
  // characters of ",f" become 4 bytes, the 17 of "/kestrane/control" become 20, and a text of
  // exactly 4 would become 8.
  const padded = (text: string) => text.padEnd(4 * Math.ceil((text.length + 1) / 4), '\0');
  const number = Buffer.alloc(4);
  number.writeFloatBE(value);
  const socket = createSocket('udp4');
  const message = Buffer.concat([Buffer.from(padded(address) + padded(',f')), number]);
  await new Promise((resolve) => socket.send(message, 9000, '127.0.0.1', resolve));
  socket.close();
}

/**
 * Keeps the page's thread in a loop for two seconds and acts meanwhile. The loop is not awaited
 * before act, and isBusy must still be true after it, which proves that act was done without the
 * page. So act must not ask the page to run anything, and has to finish within the two seconds.
 */
async function whileBusy(page: Page, act: () => Promise<void>): Promise<void> {
  let isBusy = true;
  const busy = page
    .evaluate('(() => { const end = performance.now() + 2000; while (performance.now() < end); })()')
    .then(() => {
      isBusy = false;
    });
  await act();
  expect(isBusy).toBe(true);
  await busy;
}

test('a fader is learnt by touching it, lights its lamp, and its motor follows the mouse; the same over OSC', async () => {
  const packets = await collectPackets(6454, '127.0.0.71');
  const application = await startApplication();
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  const { show, dimmer } = oneLamp('127.0.0.71');
  // Looks at the latest packet only. Channels count from 1, so channel 1 is byte 18. Before the
  // first packet -99 stands in, which is far from every level. The tolerance takes up rounding: a
  // MIDI value of 64 gives 64 / 127 * 255 = 128.5.
  const shines = (level: number) =>
    expect.poll(() => Math.abs((packets.at(-1)?.[17 + dimmer] ?? -99) - level)).toBeLessThan(3);
  await openShow(page, show);
  await page.evaluate(plugIn);
  const attach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: false };
  // Has to come before the frame does. Held at its start, the frame can still be given its wing;
  // flatten: false makes its commands travel through Target.sendMessageToTarget.
  await page.send('Target.setAutoAttach', attach);

  await page.click(control('workspace:midi-mapping'));
  await page.choose('Learn');
  await page.until(`!document.querySelector('.workspace-drawer')`);
  // A point near the upper end, where a press would normally raise the fader.
  const [x, top] = await page.evaluate<[number, number]>(
    `(({ x, width, top }) => [x + width / 2, top + 14])(document.querySelector('${fader}').getBoundingClientRect())`,
  );
  await page.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y: top }] });
  await page.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await page.until(`document.querySelector('.learn-banner').textContent.includes('level selected; send MIDI now')`);
  expect(await inspect(page)).toEqual([]);
  // While learning, the touch has only chosen the fader and not moved it. The same point is
  // clicked below and then gives full light.
  expect(await page.evaluate(`document.querySelector('${fader}').value`)).toBe('0');
  // Control change on channel 1, controller 7, value 1.
  await page.evaluate('play(0xb0, 7, 1)');
  await said(page, 'Mapped Wing: CC 7, Ch 1, 1 to playback-handle:1:level');
  await page.until(`document.querySelector('.mapped-target')`);
  expect(await inspect(page)).toEqual([]);
  await page.click('[aria-label="Close Controller Mapping"]');

  await page.evaluate('play(0xb0, 7, 64)');
  await shines(128);

  // The lamps follow a controller while the page has no time for it.
  const frame = await listener(page);
  await frame('Page.enable');
  await frame('Page.addScriptToEvaluateOnNewDocument', { source: plugIntoFrame });
  // Must listen before the frame is let go, or its message could be missed. The 0 at the end makes
  // the result a plain number instead of a function.
  await page.evaluate(`onmessage = ({ data }) => { window.frameSays = data; }, 0`);
  await frame('Runtime.runIfWaitingForDebugger');
  await page.until(`window.frameSays === 'plugged in'`);
  await whileBusy(page, async () => {
    await frame('Runtime.evaluate', { expression: 'play(0xb0, 7, 16)' });
    await shines(32);
  });
  // It has not heard that itself.
  await shines(128);
  // The test lets a held frame go only once, so a later one would stand still if this stayed on.
  await page.send('Target.setAutoAttach', { ...attach, autoAttach: false });

  await page.clickAt(x, top);
  await shines(255);
  // 176 is 0xb0, the same controller the wing was learnt by, now sent back to it with the full
  // 127.
  await page.until(`sent.at(-1) === '176 7 127'`);

  // The new port has the old id but is another object, and play now speaks to that one. The light
  // follows only if the page listens to it afresh and still knows the mapping.
  await page.evaluate(unplug);
  await page.evaluate(plugIn);
  await page.evaluate('play(0xb0, 7, 32)');
  await shines(64);

  await page.click(control('workspace:midi-mapping'));
  await page.choose('New OSC Mapping');
  await page.click('.target-picker [aria-label="Search"]');
  await page.type('handle 1 level');
  await page.click('.found-targets button');
  expect(await inspect(page)).toEqual([]);
  await page.choose('Create OSC Mapping');
  await page.click('.controller-ports > :last-child > summary');
  await page.choose('Enable OSC');
  // A UDP packet that nobody listens for is lost, so nothing is sent before this.
  await page.until(`document.querySelector('.controller-ports').textContent.includes('OSC listening on UDP 9000')`);
  // The test has typed no address, so this is the one a new mapping comes with. 0.75 of 255 is
  // 191.
  await sendOsc('/kestrane/control', 0.75);
  await shines(191);

  await whileBusy(page, async () => {
    await sendOsc('/kestrane/control', 0.25);
    await shines(64);
  });
  // Once it has time again, the page catches up with the fader, and the light must stay where OSC
  // has put it.
  await page.until(`document.querySelector('${fader}').value === '25'`);
  await shines(64);
});
