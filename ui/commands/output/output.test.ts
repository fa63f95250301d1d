import { describe, expect, it } from 'vitest';
import type { NetworkInterface, OutputDevice } from '../../../domain/records/output';
import { createTestApp, editShow, fakeBridge, settle } from '../../app/testing';
import { discoverDevices } from './devices';
import { readOutputDrag } from './drag';
import { mapDevice, updateRoute } from './routes';
import { removeUniverse } from './universes';

const node = {
  id: 'node',
  name: 'Node',
  type: 'artnet',
  ports: [0, 1].map((index) => ({ id: `port-${index}`, label: `Port ${index + 1}`, universe: 10 + index })),
} as unknown as OutputDevice;

function createDesk() {
  const asked: unknown[] = [];
  const app = createTestApp({
    bridge: fakeBridge({
      async discoverOutputDevices(options) {
        asked.push(options?.interfaceIds);
        return { ok: true, devices: [node], interfaces: [], sacnSupported: false };
      },
    }),
  });
  const networkInterfaces = ['eth0', 'eth1', 'lo'].map(
    (id) => ({ id, active: id !== 'lo', loopback: id === 'lo' }) as NetworkInterface,
  );
  app.output.setState({ networkInterfaces });
  const universes = () => app.show.getState().show.dmxUniverses;
  return { app, asked, universes };
}

describe('a discovery', () => {
  it.each([
    ['on the chosen interfaces', 'eth1', ['eth1']],
    ['on all that lead out, when the chosen one has gone', 'eth9', ['eth0', 'eth1']],
  ])('looks %s', async (_, id, expected) => {
    const { app, asked } = createDesk();
    editShow(app, (show) => {
      show.networkInterfaces = [{ id, name: id, discoveryEnabled: true, outputEnabled: false }];
    });
    await discoverDevices(app);
    expect(asked).toEqual([expected]);
    expect(app.output.getState().discoveryStatus).toBe(
      'Discovery complete: 1 Art-Net node(s) found, sACN manual destinations supported',
    );
  });
});

it('asks before a device takes several universes, and refuses what is taken or required', async () => {
  const { app, universes } = createDesk();
  await discoverDevices(app);
  const answer = async (title: string, yes: boolean) => {
    await settle();
    const { question } = app.dialogs.getState();
    expect(question?.title).toContain(title);
    question?.answer(yes);
    await settle();
  };
  const first = mapDevice(app, 'node', 1);
  await answer('Map all 2 outputs sequentially from Universe 1?', false);
  await first;
  expect(universes()[0]?.outputRoutes.map(({ universe }) => universe)).toEqual([0, 10]);

  const [broadcast, routed] = universes()[0]?.outputRoutes ?? [];
  if (!broadcast || !routed) throw new Error('no routes');
  const { deviceId, portId } = routed;
  expect(updateRoute(app, 1, broadcast.id, { deviceId, portId })).toBe(false);
  expect(app.status.store.getState().text).toBe('Another route already uses that output destination');

  expect(await removeUniverse(app, 1)).toBe(false);
  expect(app.dialogs.getState().question).toBeNull();
});

it.each([
  ['no data', ''],
  ['of something else', '{"fixture":1}'],
  ['of half a route', '{"kind":"route","routeId":"a"}'],
])('takes no notice of a drag with %s', (_, text) => expect(readOutputDrag(text)).toBeUndefined());
