import { expect, it } from 'vitest';
import { FrameMessageWriter } from '../../domain/output/frame-message';
import { createRequestHandler, type NoticeHandlers } from '../bridge/requests';
import { RuntimeShutdown } from '../runtime-shutdown';
import { FakeDesktop } from '../shell/fake-desktop';
import { passesCheck } from '../windows/content';
import { Windows } from '../windows/windows';
import { createOutput } from './output';
import { settle, TestNetwork, testFrame, testRoute } from './testing';

/** The output as the pages of two windows see it. */
async function setUp() {
  const network = new TestNetwork();
  const desktop = new FakeDesktop();
  const windows = new Windows(desktop, { startsFullscreen: () => false, debug: false, holdsBack: () => false });
  const shutdown = new RuntimeShutdown();
  const output = createOutput({ ...network.forHost(), shell: desktop, windows, shutdown });
  const handle = createRequestHandler(output.requests, {} as NoticeHandlers, {
    passes: (sender, check) => passesCheck(windows, sender, check),
    isShuttingDown: () => shutdown.started,
  });
  const first = await windows.create();
  const second = await windows.create();
  output.start(first);
  await settle();
  return { network, desktop, shutdown, handle, first, second };
}

const routes = {
  1: [
    testRoute({ targetHost: '10.0.0.1' }),
    testRoute({ protocol: 'sacn', targetHost: '10.0.0.2' }),
    testRoute({ protocol: 'usb', usbId: 'COM3' }),
    testRoute({ protocol: 'osc' as never }),
  ],
};
const frames = [testFrame(1, 99)];

it('sends for the primary window only, over the network and USB, until the shutdown', async () => {
  const { network, shutdown, handle, first, second } = await setUp();
  const ask = (window = first) => handle(window, 'dmx:send-routed', [frames, routes]);
  const refused = (message: string) => ({ ok: false, sent: 0, skipped: 0, enabled: false, errors: [{ message }] });

  expect(await ask(second)).toMatchObject(refused('DMX output is managed by the primary window'));
  expect(network.packets).toHaveLength(0);
  expect(await ask()).toEqual({ ok: true, sent: 3, skipped: 0, enabled: true, errors: [] });
  expect(network.packets.map(({ to }) => to).sort()).toEqual(['10.0.0.1:6454', '10.0.0.2:5568']);

  await shutdown.start();
  expect(network.openSockets()).toBe(0);
  expect(await ask()).toMatchObject(refused('Kestrane is shutting down'));
  expect(await handle(first, 'output:list-usb-dmx', [])).toMatchObject({ ok: false, devices: [] });
  expect(network.packets).toHaveLength(2);
});

it("takes the bytes of the page's sending worker, and asks for routes that it missed", async () => {
  const { network, handle, first } = await setUp();
  const writer = new FrameMessageWriter();
  const send = () => handle(first, 'dmx:send-frames', [writer.write(frames, routes)]);
  expect(await send()).toMatchObject({ sent: 3 });
  expect(await send()).toMatchObject({ sent: 3 });
  expect(network.packets.map(({ bytes }) => bytes.at(-512))).toEqual([99, 99, 99, 99]);

  const changed = { 1: [testRoute({ targetHost: '10.0.0.9' })] };
  writer.write(frames, changed); // lost on its way
  expect(await handle(first, 'dmx:send-frames', [writer.write(frames, changed)])).toMatchObject({
    sent: 0,
    routesMissing: true,
  });
  writer.repeatRoutes();
  expect(await handle(first, 'dmx:send-frames', [writer.write(frames, changed)])).toMatchObject({ sent: 1 });
  expect(network.packets.at(-1)?.to).toBe('10.0.0.9:6454');
});

it('gives timecode to every window', async () => {
  const { network, desktop } = await setUp();
  const packet = Buffer.alloc(19);
  packet.write('Art-Net\0\0\x97', 'latin1');
  packet.set([12, 3, 2, 1, 1], 14);
  network.opened[0]?.options.onPacket?.(packet, '10.0.0.7', 6454);
  packet[17] = 25;
  network.opened[0]?.options.onPacket?.(packet, '10.0.0.7', 6454);
  for (const window of desktop.windows.values()) {
    expect(window.received('timecode:artnet')).toMatchObject([{ hours: 1, frames: 12, senderAddress: '10.0.0.7' }]);
  }
});
