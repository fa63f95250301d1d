/*
 * Turns an output device into editable fields and back again, and builds the edit that saves the
 * result. The draft is checked first, then made into a finished device, and the device's routes
 * are tried in their new shape against the routes of other devices. Only when nothing collides is
 * an edit with `apply` returned, so a refused draft leaves the show as it was. `apply` replaces
 * the device and rewrites its routes in one go, which keeps the addresses copied into the routes
 * in step with the device.
 */
import { finiteOr } from '../core/read';
import type { OutputDevice, OutputPort, OutputRoute } from '../records/output';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { isRouteTargetTaken } from './routes';
import { clampOutputUniverse, isArtnetBroadcast, wholeNumber } from './universes';

/** A device while it is edited. Nothing of it is in the show yet. */
export type DeviceDraft = Pick<OutputDevice, 'name' | 'type' | 'networkInterface' | 'online' | 'ports'> & {
  /**
   * Blank stands for no address. applyDraft turns it back into undefined.
   */
  ipAddress: string;
  usbId: string;
};

/**
 * The ports array is shared with the device and not copied, so an editor has to replace it and its
 * entries rather than write into them.
 */
export function draftDevice(device: OutputDevice): DeviceDraft {
  const { name, type, networkInterface, online, ports, ipAddress = '', usbId = '' } = device;
  return { name, type, networkInterface, online, ports, ipAddress, usbId };
}

/** Stores the draft, and carries it into the routes of the device. `problem` says why it can't be stored. */
export function updateDevice(show: Show, deviceId: string, draft: DeviceDraft): ShowEdit & { problem?: string } {
  const before = show.outputDevices.find(({ id }) => id === deviceId);
  const problem = findDraftProblem(draft);
  // For an unknown device `problem` is undefined as well, so the caller gets neither a message nor
  // an `apply`.
  if (!before || problem) return { problem };

  const device = applyDraft(before, draft);
  const isOwn = (route: OutputRoute) => route.deviceId === deviceId;
  // The device's own routes are left out here. Otherwise a route whose destination stays the same
  // would collide with its stored self.
  const others = show.dmxUniverses.map((universe) => ({
    outputRoutes: universe.outputRoutes.filter((route) => !isOwn(route)),
  }));
  const own = show.dmxUniverses.flatMap((universe) => universe.outputRoutes.filter(isOwn));
  if (own.some((route) => isRouteTargetTaken(others, followDevice(route, device)))) {
    return { problem: 'Another route already uses that output destination' };
  }
  return {
    undoLabel: `Edit output device ${device.name}`,
    status: `Updated output device ${device.name}`,
    apply(next) {
      next.outputDevices = next.outputDevices.map((entry) => (entry.id === deviceId ? device : entry));
      for (const universe of next.dmxUniverses) {
        // The fields are written into the existing route, whose id, priority and place in the
        // universe stay.
        for (const route of universe.outputRoutes) if (isOwn(route)) Object.assign(route, followDevice(route, device));
      }
    },
  };
}

function findDraftProblem({ name, type, ipAddress, usbId }: DeviceDraft): string | undefined {
  if (!name.trim()) return 'Name cannot be empty';
  // USB is settled before the address is looked at, so a bad address left over in the draft can't
  // block a USB device. applyDraft drops it.
  if (type === 'usb') return usbId.trim() ? undefined : 'USB outputs need an identifier';
  const address = ipAddress.trim();
  if (!address || isIpv4Address(address)) return undefined;
  return 'Enter a valid IPv4 address or leave it blank for multicast/default output';
}

function isIpv4Address(text: string): boolean {
  return /^\d{1,3}(\.\d{1,3}){3}$/.test(text) && text.split('.').every((group) => Number(group) <= 255);
}

function applyDraft(device: OutputDevice, draft: DeviceDraft): OutputDevice {
  const { type, networkInterface, online } = draft;
  // A device that was on USB and goes back to a network type becomes manual, because its old
  // connection is not `discovered`.
  const found = device.connection === 'discovered' ? 'discovered' : 'manual';
  const connection = type === 'usb' ? 'usb' : found;
  return {
    ...device,
    name: draft.name.trim(),
    type,
    connection,
    // What no search finds must not be taken for a device that has gone.
    manual: device.manual || connection === 'manual',
    ipAddress: type === 'usb' ? undefined : draft.ipAddress.trim() || undefined,
    usbId: type === 'usb' ? draft.usbId.trim() : undefined,
    networkInterface,
    online,
    ports: draft.ports.map((port, index) => applyPortDraft(port, index, type)),
  };
}

/**
 * The position in the list fills the gaps: a blank label on the second port, index 1, becomes
 * "Output 2".
 */
function applyPortDraft(port: OutputPort, index: number, protocol: OutputPort['protocol']): OutputPort {
  return {
    ...port,
    label: port.label.trim() || `Output ${index + 1}`,
    protocol,
    universe: clampOutputUniverse(protocol, port.universe, index),
    net: wholeNumber(port.net),
    subnet: wholeNumber(port.subnet),
    portIndex: finiteOr(port.portIndex, index),
  };
}

/** The route as the device wants it now. */
function followDevice(route: OutputRoute, device: OutputDevice): OutputRoute {
  // The route keeps its own universe, not that of the port, and only fits it to the protocol: 0 on
  // Art-Net becomes 1 over USB. If the port is gone, the name is that of the device alone.
  const { type, ipAddress, usbId, networkInterface } = device;
  const port = device.ports.find(({ id }) => id === route.portId);
  return {
    ...route,
    name: `${device.name} ${port?.label ?? ''}`.trim(),
    protocol: type,
    targetHost: ipAddress,
    networkInterface,
    usbId,
    universe: clampOutputUniverse(type, route.universe, 0),
    broadcast: type === 'artnet' && isArtnetBroadcast(ipAddress),
    multicast: type === 'sacn' && !ipAddress,
  };
}
