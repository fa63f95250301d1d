/*
 * Plans which universe goes to which output, and builds the edits that add, move, change or remove
 * routes. Adding, moving and changing first test the destination against the show as it is, and a
 * refusal comes back without an `apply`. The changes themselves are made inside `apply`, on the
 * draft it receives. addRoute and dropRoute write straight into the show they are given, so they
 * must get such a draft and not the stored show.
 */
import { createId } from '../core/ids';
import { counted } from '../core/text';
import type { DmxUniverse, OutputDevice, OutputPort, OutputRoute, RouteProtocol } from '../records/output';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { isRouteTargetTaken } from './routes';
import { broadcastAddress, clampOutputUniverse, isArtnetBroadcast, isReadAsUniverseZero } from './universes';

/** The route from a universe to a port of a device. */
export function createRouteForPort(
  device: OutputDevice,
  port: OutputPort,
  universe: Pick<DmxUniverse, 'universe' | 'priority'>,
): OutputRoute {
  const { type, ipAddress } = device;
  // Art-Net starts at 0, so a port without a universe of its own gets 1 for Universe 2, where the
  // other protocols get 2.
  const fallback = type === 'artnet' ? universe.universe - 1 : universe.universe;
  // Address, interface and USB id are copied from the device, so a later change of the device has
  // to be carried into its routes. A priority of 0 counts as unset and becomes 100.
  return {
    id: createId('route'),
    name: `${device.name} ${port.label}`,
    protocol: type,
    enabled: true,
    deviceId: device.id,
    portId: port.id,
    targetHost: ipAddress,
    networkInterface: device.networkInterface || 'default',
    universe: clampOutputUniverse(type, port.universe, fallback),
    net: port.net || 0,
    subnet: port.subnet || 0,
    broadcast: type === 'artnet' && isArtnetBroadcast(ipAddress),
    multicast: type === 'sacn' && !ipAddress,
    priority: universe.priority || 100,
    usbId: device.usbId,
    state: device.online ? 'active' : 'offline-device',
  };
}

/** Asked before a device with several ports takes as many universes. */
export function mapAllPortsQuestion(device: OutputDevice, universe: number): string {
  const count = device.ports.length;
  return `Map all ${count} outputs sequentially from Universe ${universe}? Cancel maps only the first port.`;
}

/** Routes ports to universes one after the other. Universes that don't exist are not made. */
export function mapDevicePorts(
  show: Show,
  device: OutputDevice,
  universe: number,
  ports: readonly OutputPort[],
): ShowEdit {
  // Keyed by the universe that gets the route. Each port aims at a different one, so no entry
  // overwrites another.
  const routes = new Map<number, OutputRoute>();
  let taken = 0;
  let missing = 0;
  for (const [index, port] of ports.entries()) {
    // The position counts on past ports that are skipped: from Universe 3 the third port aims at
    // 5, even if 4 doesn't exist.
    const target = show.dmxUniverses.find((entry) => entry.universe === universe + index);
    if (!target) {
      missing++;
      continue;
    }
    const route = createRouteForPort(device, port, target);
    // Routes planned in this loop are not in the show yet. Passing them as one more universe keeps
    // two ports of the same call from getting the same destination.
    const planned = { outputRoutes: [...routes.values()] };
    if (isRouteTargetTaken([...show.dmxUniverses, planned], route)) taken++;
    else routes.set(target.universe, route);
  }
  const assigned = routes.size;
  const done = assigned > 0 && `Assigned ${counted(assigned, 'output route')}`;
  // A note about taken outputs stands in place of the count of assigned ones. Parts that are false
  // are filtered out before joining.
  const status = [
    taken > 0 ? `${counted(taken, 'output route is', 'output routes are')} already assigned` : done,
    missing > 0 && `${counted(missing, 'port has', 'ports have')} no universe yet`,
  ]
    .filter(Boolean)
    .join('. ');
  // Without `apply` there is only a message and no step to undo.
  if (assigned === 0) return { status };
  return {
    undoLabel: `Route Universe ${universe} to ${device.name}`,
    status,
    apply(draft) {
      for (const [target, route] of routes) addRoute(draft, target, route);
    },
  };
}

/** Gives a universe a route and switches it on, unless another route goes there. Changes the show. */
export function addRoute(show: Show, universe: number, route: OutputRoute): boolean {
  const target = show.dmxUniverses.find((entry) => entry.universe === universe);
  // Checked again at this point because each route added before it in the same edit already
  // counts. When it returns false, nothing has changed.
  if (!target || isRouteTargetTaken(show.dmxUniverses, route)) return false;
  target.outputRoutes.push(route);
  target.enabled = true;
  return true;
}

export function moveRoute(show: Show, sourceUniverse: number, routeId: string, targetUniverse: number): ShowEdit {
  if (sourceUniverse === targetUniverse) return {};
  const route = findRoute(show, sourceUniverse, routeId);
  // The target has to exist before anything is dropped, or the route would be taken from its
  // source and land nowhere.
  if (!route || !show.dmxUniverses.some((entry) => entry.universe === targetUniverse)) {
    return { status: 'Route could not be moved' };
  }
  // The route's own id is passed along so that it doesn't count as its own rival.
  if (isRouteTargetTaken(show.dmxUniverses, route, routeId)) {
    return { status: 'That output is already assigned to another universe' };
  }
  return {
    undoLabel: `Move route ${route.name}`,
    status: `Moved route to Universe ${targetUniverse}`,
    apply(draft) {
      // Dropping comes first: addRoute makes no exception for the route itself and would refuse
      // while the old entry is still there.
      dropRoute(draft, sourceUniverse, routeId);
      addRoute(draft, targetUniverse, { ...route });
    },
  };
}

/** `routeId` is that of the route afterwards: an edit can give it a new one. */
export function updateRoute(
  show: Show,
  universe: number,
  routeId: string,
  change: Partial<OutputRoute>,
): ShowEdit & { routeId: string } {
  const route = findRoute(show, universe, routeId);
  if (!route) return { routeId };
  const next = { ...route, ...change };
  if (isRouteTargetTaken(show.dmxUniverses, next, routeId)) {
    return { routeId, status: 'Another route already uses that output destination' };
  }
  // The route gets a new id here, so a caller that holds on to the old one must go on with the
  // returned `routeId`.
  if (isReadAsUniverseZero(next)) next.id = createId('route');
  return {
    routeId: next.id,
    undoLabel: `Edit route ${next.name}`,
    apply(draft) {
      // The draft still has the route under its old id. Only the changed fields and the id are
      // written, so the rest stays as the draft has it.
      const target = findRoute(draft, universe, routeId);
      if (target) Object.assign(target, change, { id: next.id });
    },
  };
}

/** What changes with the protocol of a route: sACN has no address of everybody, it has groups, and USB has none at all. */
export function changeProtocol(
  protocol: RouteProtocol,
  targetHost: string,
): Partial<Pick<OutputRoute, 'protocol' | 'broadcast' | 'multicast'> & { targetHost: string }> {
  // The address of a single node is kept between Art-Net and sACN, so only the protocol is
  // returned then. A blank address becomes the broadcast address on Art-Net.
  const address = targetHost.trim();
  if (protocol === 'sacn' && isArtnetBroadcast(address)) return { protocol, targetHost: '', multicast: true };
  if (protocol === 'artnet' && !address) return { protocol, targetHost: broadcastAddress, broadcast: true };
  return protocol === 'usb' ? { protocol, targetHost: '' } : { protocol };
}

/**
 * The universe stays switched on even when its last route goes. An id that isn't found changes
 * nothing.
 */
export function removeRoute(universe: number, routeId: string): ShowEdit {
  return {
    undoLabel: `Remove route of Universe ${universe}`,
    apply: (draft) => dropRoute(draft, universe, routeId),
  };
}

/** Forgets devices that are gone. Their routes stay, for when they come back. */
export function clearOfflineDevices(): ShowEdit {
  return {
    undoLabel: 'Clear offline devices',
    apply(draft) {
      // Manual devices stay even when they are offline, because no search would bring them back.
      draft.outputDevices = draft.outputDevices.filter((device) => device.online || device.manual);
    },
  };
}

function findRoute(show: Show, universe: number, routeId: string): OutputRoute | undefined {
  const routes = show.dmxUniverses.find((entry) => entry.universe === universe)?.outputRoutes;
  return routes?.find((route) => route.id === routeId);
}

/**
 * Puts a new list in place of the old one, and does nothing when the universe doesn't exist.
 */
function dropRoute(show: Show, universe: number, routeId: string): void {
  const source = show.dmxUniverses.find((entry) => entry.universe === universe);
  if (source) source.outputRoutes = source.outputRoutes.filter((route) => route.id !== routeId);
}
