import { isSameData } from '../core/identity';
import { createId } from '../core/ids';
import type { NetworkInterface, OutputDevice, StoredNetworkInterface } from '../records/output';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { addRoute, createRouteForPort } from './edit-routes';
import { interfaceName } from './routes';
import { clampOutputUniverse } from './universes';

/** Takes in the nodes that answered. The others stay, offline; what was set up by hand stays as it is. */
export function takeDiscovered(show: Show, found: readonly OutputDevice[]): ShowEdit {
  const manual = show.outputDevices.filter((device) => device.manual);
  const others = show.outputDevices.filter((device) => !device.manual);
  const devices = new Map(
    [...manual, ...others].map((device) => {
      const online = device.manual || device.type === 'usb' ? device.online : false;
      return [device.id, { ...device, online }];
    }),
  );
  for (const device of found) {
    devices.set(device.id, { ...device, connection: 'discovered', manual: false, online: true });
  }
  return replaceDevices(show, 'Discover output devices', [...devices.values()]);
}

/** The USB interfaces that are plugged in now, and no other scanned ones. */
export function takeUsbDevices(show: Show, found: readonly OutputDevice[]): ShowEdit {
  const others = show.outputDevices.filter((device) => device.type !== 'usb' || device.manual);
  const listed = found.map((device) => ({ ...device, type: 'usb', connection: 'usb', manual: false }) as const);
  return replaceDevices(show, 'Scan USB DMX interfaces', [...others, ...listed]);
}

/** Another look that finds the same devices is no change of the show. */
function replaceDevices(show: Show, undoLabel: string, devices: OutputDevice[]): ShowEdit {
  const known = (list: readonly OutputDevice[]) => list.map((device) => ({ ...device, lastSeen: undefined }));
  if (isSameData(known(devices), known(show.outputDevices))) return {};
  return {
    undoLabel,
    apply(draft) {
      draft.outputDevices = devices;
    },
  };
}

export interface Destination {
  protocol: 'artnet' | 'sacn';
  name: string;
  /** Empty for sACN multicast. */
  address: string;
  universe: number;
  networkInterface: string;
  /** The internal universe that goes there. */
  routedUniverse: number;
}

/** Adds a destination that no search finds, and sends a universe there. `now` is an ISO time. */
export function addDestination(show: Show, destination: Destination, now: string): ShowEdit {
  const { protocol, address, routedUniverse, networkInterface } = destination;
  const label = protocol === 'artnet' ? 'Art-Net' : 'sACN';
  const id = createId(`manual-${protocol}`);
  const universe = clampOutputUniverse(protocol, destination.universe, 0);
  const port = {
    id: `${id}-port-1`,
    label: protocol === 'artnet' ? 'Port 1' : `Universe ${universe}`,
    protocol,
    universe,
    net: 0,
    subnet: 0,
    portIndex: 0,
    direction: 'output',
    enabled: true,
  };
  const device: OutputDevice = {
    id,
    name: destination.name || `${label} ${address || 'Multicast'}`,
    type: protocol,
    connection: 'manual',
    ipAddress: address || undefined,
    networkInterface,
    online: true,
    lastSeen: now,
    ports: [port],
    manual: true,
  };
  const target = show.dmxUniverses.find((entry) => entry.universe === routedUniverse);
  return {
    undoLabel: `Add ${device.name}`,
    status: target
      ? `Added and routed ${label} destination to Universe ${routedUniverse}`
      : `Added ${label} destination. There is no Universe ${routedUniverse} to route to it`,
    apply(draft) {
      draft.outputDevices.push(device);
      if (target) addRoute(draft, routedUniverse, createRouteForPort(device, port, target));
    },
  };
}

export type InterfaceSwitches = Partial<Pick<StoredNetworkInterface, 'discoveryEnabled' | 'outputEnabled'>>;

type NamedInterface = Pick<NetworkInterface, 'id' | 'displayName' | 'name'>;

export function switchInterface(entry: NamedInterface, change: InterfaceSwitches): ShowEdit {
  return {
    undoLabel: `Switch ${entry.displayName || entry.name}`,
    apply: (draft) => setSwitches(draft, entry, change),
  };
}

function setSwitches(draft: Show, { id, displayName, name }: NamedInterface, change: InterfaceSwitches): void {
  let stored = draft.networkInterfaces.find((entry) => entry.id === id);
  if (!stored) {
    stored = { id, name: displayName || name, discoveryEnabled: false, outputEnabled: false };
    draft.networkInterfaces.push(stored);
  }
  Object.assign(stored, change);
  if (change.outputEnabled) delete stored.outputClosed;
  else if (change.outputEnabled === false) stored.outputClosed = true;
}

/**
 * A show that knows no interface begins with the first one that leads out of the computer. Those that its routes have
 * chosen stay open beside it, also while their cable is out.
 */
export function chooseFirstInterface(show: Show, interfaces: readonly NetworkInterface[]): ShowEdit {
  if (show.networkInterfaces.length > 0) return {};
  const usable = interfaces.filter((entry) => entry.active && !entry.loopback);
  const first = usable.find((entry) => !entry.virtual) ?? usable[0];
  if (!first) return {};
  const routes = show.dmxUniverses.flatMap(({ outputRoutes }) => outputRoutes);
  const chosen = new Set(routes.map(({ networkInterface }) => networkInterface).filter((id) => id.includes(':')));
  return {
    undoLabel: `Switch ${first.displayName || first.name}`,
    apply(draft) {
      setSwitches(draft, first, { discoveryEnabled: true, outputEnabled: true });
      for (const id of chosen) {
        const name = interfaceName(id);
        setSwitches(draft, { id, name, displayName: name }, { outputEnabled: true });
      }
    },
  };
}
