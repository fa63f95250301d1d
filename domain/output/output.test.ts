import { produce } from 'immer';
import { describe, expect, it } from 'vitest';
import { addUniverse, removeUniverse, updateUniverse } from '../patch/edit-universes';
import { testFixture, testShow } from '../patch/test-records';
import type { OutputRoute } from '../records/output';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { normaliseOutputDevices } from './devices';
import { changeProtocol, mapDevicePorts, moveRoute, updateRoute } from './edit-routes';
import { isRouteTargetTaken, outputRouteKey, routeDisplayState } from './routes';
import { createDefaultUniverses, highestUniverse, normaliseUniverses, serialiseUniverse } from './universes';

function apply(show: Show, edit: ShowEdit): Show {
  return edit.apply ? produce(show, edit.apply) : show;
}

const [node] = normaliseOutputDevices([
  { id: 'node', name: 'Node', connection: 'discovered', online: true, ipAddress: '10.0.0.5', ports: [{}, {}, {}, {}] },
]);
if (!node) throw new Error('no device');
const broadcast = createDefaultUniverses()[0]?.outputRoutes[0] as OutputRoute;

describe('stored universes', () => {
  it('reach up to the highest in use, but not to a mistyped number', () => {
    const stored = [{ universe: 2, refreshRate: 0, priority: 500, outputRoutes: [{ protocol: 'usb' }, {}] }, null];
    const universes = normaliseUniverses(stored, '1', [{ universe: 3 }]);
    expect(universes.map(({ universe, protocol }) => `${universe} ${protocol}`)).toEqual([
      '1 artnet',
      '2 artnet',
      '3 loopback',
    ]);
    expect(universes[1]).toMatchObject({ enabled: false, refreshRate: 40, priority: 200 });
    expect(universes[1]?.outputRoutes).toMatchObject([
      { name: 'USB Route 1', universe: 2, broadcast: false },
      { name: 'ARTNET Route 2', universe: 1, broadcast: true, targetHost: '255.255.255.255' },
    ]);
    expect(normaliseUniverses([], 1e12, [])).toHaveLength(63999);
  });

  it('of older shows give their destination as a route', () => {
    const [, second] = normaliseUniverses([{ universe: 2, protocol: 'sacn', enabled: true }], 1, []);
    expect(second?.outputRoutes).toMatchObject([
      { id: 'route-2-legacy', name: 'sACN Multicast', universe: 2, multicast: true },
    ]);
  });

  it('are told from untouched ones whatever their ids', () => {
    const [made] = createDefaultUniverses();
    const [loaded] = normaliseUniverses(JSON.parse(JSON.stringify([{ ...made, id: 'other' }])), 1, []);
    if (!made || !loaded) throw new Error('no universe');
    expect(JSON.stringify(serialiseUniverse(loaded))).toBe(JSON.stringify(serialiseUniverse(made)));
  });
});

describe('universes', () => {
  const show = testShow({
    dmxUniverses: createDefaultUniverses(5).filter(({ universe }) => universe !== 3),
    dmxUniverseCount: 5,
    fixtures: [testFixture('a', { universe: 2 }), testFixture('b', { dmxBreaks: { 2: { universe: 2, address: 9 } } })],
    fixtureExchanges: [
      { id: 'x', replacementPersonalityId: '', originalFixtures: [testFixture('o', { universe: 2 })] },
    ],
  });

  it('are added after the highest', () => {
    const edit = addUniverse(show);
    expect(edit).toMatchObject({ universe: 6, status: 'Added internal Universe 6' });
    expect(apply(show, edit)).toMatchObject({ dmxUniverseCount: 6 });

    const full = apply(show, updateUniverse(show, 5, { universe: highestUniverse }));
    expect(addUniverse(full)).toEqual({ universe: highestUniverse, status: 'Universe 63999 is the last one' });
  });

  it('leave an empty universe 1 behind when it gets another number', () => {
    const next = apply(show, updateUniverse(show, 1, { universe: 7 }));
    expect(next.dmxUniverses[0]).toMatchObject({ universe: 1, enabled: false, outputRoutes: [] });
    expect(next.dmxUniverses.at(-1)).toMatchObject({
      universe: 7,
      name: 'Universe 7',
      enabled: true,
      outputRoutes: [{ universe: 0 }],
    });
    const reopened = normaliseUniverses(next.dmxUniverses, next.dmxUniverseCount, next.fixtures);
    expect(reopened.flatMap(({ outputRoutes }) => outputRoutes).length).toBe(1);
    expect(new Set(reopened.map(({ id }) => id)).size).toBe(7);
  });

  it('give their priority to their routes, which send it', () => {
    const next = apply(show, updateUniverse(show, 1, { priority: 150 }));
    expect(next.dmxUniverses[0]).toMatchObject({ priority: 150, outputRoutes: [{ priority: 150 }] });
  });

  it('take everything patched in them along to a new number', () => {
    expect(updateUniverse(show, 2, { universe: 5 })).toEqual({ status: 'Universe 5 already exists' });
    const next = apply(show, updateUniverse(show, 2, { universe: 7 }));
    expect(next.dmxUniverses.map(({ universe }) => universe)).toEqual([1, 4, 5, 7]);
    expect(next.dmxUniverseCount).toBe(7);
    expect(next.fixtures).toMatchObject([
      { universe: 7 },
      { universe: 1, dmxBreaks: { 2: { universe: 7, address: 9 } } },
    ]);
    expect(next.fixtureExchanges[0]?.originalFixtures).toMatchObject([{ universe: 7 }]);
  });

  it.each([
    [1, 'Universe 1 is required and cannot be removed'],
    [2, 'Remove Universe 5 before Universe 2'],
  ])('%i stays: %s', (universe, status) => expect(removeUniverse(show, universe)).toEqual({ status }));

  it('go when nothing is patched in them, further DMX breaks included', () => {
    const two = { ...show, dmxUniverses: createDefaultUniverses(2) };
    expect(removeUniverse(two, 2)).toEqual({ status: 'Repatch 2 fixtures before removing Universe 2' });
    const edit = removeUniverse(show, 5);
    expect(edit.question).toBe('Remove Universe 5 and its 0 output routes?');
    expect(apply(show, edit).dmxUniverseCount).toBe(4);
  });
});

describe('routes', () => {
  const show = testShow({ dmxUniverses: createDefaultUniverses(4) });

  it('have one destination each', () => {
    expect(outputRouteKey(broadcast)).toBe('artnet:default:255.255.255.255:0:0:0:broadcast:');
    const usb = { ...broadcast, protocol: 'usb', usbId: 'A1', deviceId: 'one', portId: 'p' } as const;
    expect(isRouteTargetTaken([{ outputRoutes: [usb] }], { ...usb, id: 'new', deviceId: 'two', portId: 'q' })).toBe(
      true,
    );
    expect(isRouteTargetTaken([{ outputRoutes: [usb] }], usb, usb.id)).toBe(false);
  });

  it('map the ports of a device to universes that exist', () => {
    const edit = mapDevicePorts(show, node, 3, node.ports);
    expect(edit.status).toBe('Assigned 2 output routes. 2 ports have no universe yet');
    const next = apply(show, edit);
    expect(next.dmxUniverses.slice(2)).toMatchObject([
      { enabled: true, outputRoutes: [{ name: 'Node Output 1', universe: 0, targetHost: '10.0.0.5' }] },
      { enabled: true, outputRoutes: [{ portId: 'port-2', universe: 1 }] },
    ]);
    expect(mapDevicePorts(next, node, 1, node.ports.slice(0, 1))).toEqual({
      status: '1 output route is already assigned',
    });
    const [route] = next.dmxUniverses[2]?.outputRoutes ?? [];
    const moved = apply(next, moveRoute(next, 3, route?.id ?? '', 2));
    expect(moved.dmxUniverses.map(({ outputRoutes }) => outputRoutes.length)).toEqual([1, 1, 0, 1]);
    expect(moveRoute(next, 3, 'gone', 2)).toEqual({ status: 'Route could not be moved' });
  });

  it('keep Art-Net universe 1 when the show is opened again', () => {
    const edit = updateRoute(show, 1, broadcast.id, { universe: 1 });
    const edited = apply(show, edit);
    const reopen = (routes: unknown[]) =>
      normaliseUniverses([{ universe: 1, outputRoutes: routes }], 1, [])[0]?.outputRoutes[0];
    expect(reopen(edited.dmxUniverses[0]?.outputRoutes ?? [])).toMatchObject({ id: edit.routeId, universe: 1 });
    expect(reopen([{ ...broadcast, universe: 1 }])?.universe).toBe(0);
    expect(updateRoute(show, 1, broadcast.id, { name: 'Stage' }).routeId).toBe(broadcast.id);
  });

  it.each([
    ['sacn', '255.255.255.255', { targetHost: '', multicast: true }],
    ['sacn', '10.255.255.255', { targetHost: '', multicast: true }],
    ['sacn', '10.0.0.5', {}],
    ['artnet', '', { targetHost: '255.255.255.255', broadcast: true }],
    ['artnet', '10.0.0.5', {}],
    ['usb', '10.0.0.5', { targetHost: '' }],
  ] as const)('go on as %s to whom they went at "%s"', (protocol, address, change) => {
    expect(changeProtocol(protocol, address)).toEqual({ protocol, ...change });
  });

  const toNode = { ...broadcast, deviceId: 'node' };
  it.each<[string, OutputRoute, string]>([
    ['off', { ...broadcast, enabled: false }, 'disabled'],
    ['nobody answered yet', broadcast, 'pending-discovery'],
    ['device back', { ...toNode, state: 'offline-device' }, 'active'],
    ['device gone', { ...toNode, deviceId: 'dark' }, 'offline-device'],
    ['interface gone', { ...toNode, networkInterface: 'eth9' }, 'interface-unavailable'],
    [
      'interface gone, and another in the network',
      { ...toNode, networkInterface: 'eth9', targetHost: '10.0.0.255' },
      'active',
    ],
    ['interface not for output', { ...toNode, networkInterface: 'eth1' }, 'interface-unavailable'],
    ['interface for output', { ...toNode, networkInterface: 'eth0' }, 'active'],
    ['cable out', { ...broadcast, protocol: 'usb', usbId: 'A1' }, 'usb-disconnected'],
  ])('%s', (_, route, state) => {
    const devices = [node, { ...node, id: 'dark', online: false }];
    const network = { broadcastAddress: '10.0.0.255', subnetMask: '255.255.255.0' };
    const interfaces = ['eth0', 'eth1'].map((id) => ({ id, active: true, ...network }));
    const stored = [{ id: 'eth0', name: '', discoveryEnabled: false, outputEnabled: true }];
    expect(routeDisplayState(route, devices, stored, interfaces)).toBe(state);
  });
});
