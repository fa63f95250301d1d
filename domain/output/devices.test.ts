/*
 * Runs the device, interface and destination edits against one small show and looks at the show
 * that results. Each edit goes through `apply`, which leaves the show it is given untouched, so
 * the tests can share the fixtures and chain one state onto the next. Where the effect on light
 * matters, the result is judged by planRoutes rather than by the stored switches. The last group
 * starts from a show in which both ports of the node already have a route.
 */
import { produce } from 'immer';
import { describe, expect, it } from 'vitest';
import { testShow } from '../patch/test-records';
import type { NetworkInterface, OutputDevice } from '../records/output';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { type DeviceDraft, draftDevice, updateDevice } from './device-draft';
import { normaliseNetworkInterfaces, normaliseOutputDevices } from './devices';
import {
  addDestination,
  chooseFirstInterface,
  type InterfaceSwitches,
  switchInterface,
  takeDiscovered,
  takeUsbDevices,
} from './edit-devices';
import { mapDevicePorts } from './edit-routes';
import { planRoutes } from './route-plan';
import { createDefaultUniverses } from './universes';

/**
 * An edit without `apply` hands back the same show, so a refused edit can be passed through here
 * too.
 */
const apply = (show: Show, edit: ShowEdit) => (edit.apply ? produce(show, edit.apply) : show);
const names = (show: Show) => show.outputDevices.map(({ name, online }) => `${name}${online ? '' : ' (offline)'}`);

/**
 * The gaps are filled by the normaliser: the node's two empty ports get the Art-Net universes 0
 * and 1, and the other devices get one port each. Only "By hand" ends up as manual.
 */
const devices = normaliseOutputDevices([
  { id: 'node', name: 'Node', connection: 'discovered', online: true, ipAddress: '10.0.0.5', ports: [{}, {}] },
  { id: 'usb', name: 'USB', type: 'usb', online: true, usbId: 'A1' },
  { id: 'hand', name: 'By hand', connection: 'manual', online: true, ipAddress: '10.0.0.9' },
]);
/**
 * Taken by position, so these two have to stay first in the list above.
 */
const [node, usb] = devices as [OutputDevice, OutputDevice];
/**
 * Universe 1 comes with a route of its own, while 2 and 3 start without any. The tests below rely
 * on both.
 */
const show = testShow({ dmxUniverses: createDefaultUniverses(3), outputDevices: devices });

describe('a search for devices', () => {
  it('marks nodes that are silent, and leaves alone what it can not find', () => {
    // It is offline on purpose: whatever a search returns has answered, so it has to come out
    // online.
    const other = { ...node, id: 'new', name: 'New', online: false };
    // Manual devices move to the front, and new ones go to the end. The USB device stays online
    // because a network search can't see it.
    expect(names(apply(show, takeDiscovered(show, [other])))).toEqual(['By hand', 'Node (offline)', 'USB', 'New']);
    // The same id replaces the entry in its place, without adding a second one.
    const renamed = apply(show, takeDiscovered(show, [{ ...node, name: 'Renamed' }]));
    expect(names(renamed)).toEqual(['By hand', 'Renamed', 'USB']);
    // Only `lastSeen` differs, which must not count as a change that could be undone.
    expect(takeDiscovered(renamed, [{ ...node, name: 'Renamed', lastSeen: 'later' }]).apply).toBeUndefined();
  });

  it('forgets USB interfaces that were pulled out', () => {
    // The old USB device is dropped because the scan didn't list it, while both network devices
    // stay.
    const next = apply(show, takeUsbDevices(show, [{ ...usb, id: 'usb-2', name: 'Other' }]));
    expect(names(next)).toEqual(['Node', 'By hand', 'Other']);
  });

  it('begins on the first interface that leads out of the computer', () => {
    const entry = (id: string, status: NetworkInterface['status']) =>
      ({
        id,
        name: id,
        active: status !== 'loopback',
        loopback: status === 'loopback',
        virtual: status === 'virtual',
      }) as NetworkInterface;
    // The virtual interface is active and comes before eth0, so taking simply the first active one
    // would fail here.
    const found = [entry('lo', 'loopback'), entry('vpn', 'virtual'), entry('eth0', 'active')];
    expect(apply(show, chooseFirstInterface(show, found)).networkInterfaces).toMatchObject([
      { id: 'eth0', discoveryEnabled: true, outputEnabled: true },
    ]);
    // With nothing but the loopback there is no interface to begin with, and the show stays as it
    // is.
    expect(chooseFirstInterface(show, found.slice(0, 1)).apply).toBeUndefined();
    // A route stays open whose cable is out at the moment.
    const chosen = produce(show, ({ dmxUniverses: [first] }) => {
      // The colon marks this as a particular interface, unlike `default`. It is missing from
      // `found`, as if its cable were out.
      for (const route of first?.outputRoutes ?? []) route.networkInterface = 'eth7:10.0.0.1';
    });
    expect(planRoutes(apply(chosen, chooseFirstInterface(chosen, found)))[1]).toHaveLength(1);
  });
});

it('light stays off an interface that somebody has switched off', () => {
  const press = (before: Show, id: string, change: InterfaceSwitches) =>
    apply(before, switchInterface({ id, name: id, displayName: id }, change));
  // The interfaces pass through the normaliser first, as when a show is loaded, so the mark for a
  // closed interface has to survive that as well.
  const closed = ({ networkInterfaces, ...others }: Show) =>
    planRoutes({ ...others, networkInterfaces: normaliseNetworkInterfaces(networkInterfaces) })[1]?.[0]
      ?.closedInterfaces;
  // Sends the light of Universe 1 to a single address, where the other steps use the route it came
  // with.
  const toNode = (before: Show) =>
    produce(before, ({ dmxUniverses: [first] }) => {
      for (const route of first?.outputRoutes ?? []) route.targetHost = '10.0.1.9';
    });
  const on = press(show, 'eth0:10.0.0.5', { outputEnabled: true });
  // Whoever looks for nodes there has not switched off its light.
  const looking = press(on, 'eth1:10.0.1.5', { discoveryEnabled: true });
  // Switching off leaves a lasting mark. In the step before, output on eth1 was merely not
  // enabled, and that doesn't close it.
  const off = press(looking, 'eth1:10.0.1.5', { outputEnabled: false });
  const noneOn = press(off, 'eth0:10.0.0.5', { outputEnabled: false });
  // eth1 returns under another address, so a second entry is stored beside the closed one. The
  // interface has to count as open again all the same.
  const back = press(noneOn, 'eth1:10.0.1.7', { outputEnabled: true });
  const all = ['eth0', 'eth1'];
  expect([on, looking, off, noneOn, back].map(closed)).toEqual([undefined, undefined, ['eth1'], all, ['eth0']]);
  // While none is on, all are open to light for a single address.
  expect([off, noneOn].map(toNode).map(closed)).toEqual([['eth1'], undefined]);
});

describe('a destination that was typed in', () => {
  // The blank name makes the edit build one from protocol and address. Universe 0 is kept for
  // Art-Net but raised to 1 for sACN.
  const typed = { name: '', address: '', universe: 0, networkInterface: 'default', routedUniverse: 2 };
  it.each([
    ['sacn', '', { name: 'sACN Multicast', universe: 1, multicast: true, broadcast: false }],
    ['artnet', '10.0.0.7', { name: 'Art-Net 10.0.0.7', universe: 0, multicast: false, broadcast: false }],
    ['artnet', '10.255.255.255', { name: 'Art-Net 10.255.255.255', universe: 0, broadcast: true }],
  ] as const)('%s %s is routed', (protocol, address, { name, ...route }) => {
    // `name` was split off because it belongs to the device. The route's own name has the port
    // label added.
    const edit = addDestination(show, { ...typed, protocol, address }, '2024-01-01');
    const next = apply(show, edit);
    expect(next.outputDevices.at(-1)).toMatchObject({ name, manual: true, online: true });
    // The route list must match in length too, so this also shows that exactly one route was
    // added.
    expect(next.dmxUniverses[1]).toMatchObject({ enabled: true, outputRoutes: [route] });
    expect(edit.status).toMatch(/^Added and routed .* destination to Universe 2$/);
  });
});

describe('an edited device', () => {
  // The node's two ports go to Universes 2 and 3, which are the indexes 1 and 2 below.
  const routed = apply(show, mapDevicePorts(show, node, 2, node.ports));
  const draft = draftDevice(node);

  // The USB case fails because the node has no `usbId`, so its draft holds a blank one.
  it.each<[string, Partial<DeviceDraft>]>([
    ['Name cannot be empty', { name: ' ' }],
    ['Enter a valid IPv4 address or leave it blank for multicast/default output', { ipAddress: '999.1.1.1' }],
    ['Enter a valid IPv4 address or leave it blank for multicast/default output', { ipAddress: 'node' }],
    ['USB outputs need an identifier', { type: 'usb' }],
  ])('%s', (problem, change) => expect(updateDevice(routed, 'node', { ...draft, ...change })).toEqual({ problem }));

  it('takes its routes along', () => {
    // Blanking the address turns an Art-Net route into a broadcast, and the spaces around the name
    // have to go.
    const change = { name: ' Stage ', ipAddress: '', ports: draft.ports.map((port) => ({ ...port, label: 'A' })) };
    const next = apply(routed, updateDevice(routed, 'node', { ...draft, ...change }));
    expect(next.dmxUniverses[1]?.outputRoutes).toMatchObject([{ name: 'Stage A', broadcast: true, universe: 0 }]);

    // Changing the type has to clear the address on the device and on its routes, and to lift the
    // route's universe from 0 to 1.
    const overUsb = apply(routed, updateDevice(routed, 'node', { ...draft, type: 'usb', usbId: 'B2' }));
    expect(overUsb.outputDevices[0]).toMatchObject({ connection: 'usb', ipAddress: undefined });
    expect(overUsb.dmxUniverses.slice(1)).toMatchObject([
      { outputRoutes: [{ protocol: 'usb', usbId: 'B2', targetHost: undefined, broadcast: false, universe: 1 }] },
      { outputRoutes: [{ protocol: 'usb' }] },
    ]);
  });

  it('does not take the place of another one', () => {
    // The USB device takes its output first, so moving the node to the same `usbId` has to be
    // refused as a whole.
    const both = apply(routed, mapDevicePorts(routed, usb, 1, usb.ports));
    expect(updateDevice(both, 'node', { ...draft, type: 'usb', usbId: 'A1' })).toEqual({
      problem: 'Another route already uses that output destination',
    });
  });
});
