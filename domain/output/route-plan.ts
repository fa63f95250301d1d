import type { OutputRoute, RoutesByUniverse } from '../records/output';
import type { Show } from '../records/show';
import { goesToMany } from './networks';
import { closedInterfaces, effectiveRouteState, findRouteDevice } from './routes';

type Outputs = Pick<Show, 'dmxUniverses' | 'networkInterfaces' | 'outputDevices'>;

/** Where the light of each universe goes now: what is switched off, or leaves through a closed door, is left out. */
export function planRoutes({ dmxUniverses, networkInterfaces, outputDevices }: Outputs): RoutesByUniverse {
  const open = networkInterfaces.filter(({ outputEnabled }) => outputEnabled).map(({ id }) => id);
  const isOpen = ({ networkInterface: id }: OutputRoute) =>
    !id || id === 'default' || open.length === 0 || open.includes(id);
  const closed = closedInterfaces(networkInterfaces);
  // While no interface is on, all are open to light for a single address or network.
  const keepOff = (route: OutputRoute) =>
    closed.length > 0 && (open.length > 0 || !route.targetHost || goesToMany(route.targetHost))
      ? { ...route, closedInterfaces: closed }
      : route;
  const plan: Record<string, OutputRoute[]> = {};
  for (const { universe, enabled, outputRoutes } of dmxUniverses) {
    plan[String(universe)] = enabled
      ? outputRoutes
          .filter((route) => route.enabled && isOpen(route))
          .map((route) => keepOff(withDevice(route, outputDevices)))
      : [];
  }
  return plan;
}

/** What the route leaves open comes from its device. */
function withDevice(route: OutputRoute, devices: Outputs['outputDevices']): OutputRoute {
  const device = findRouteDevice(route, devices);
  const state = device && !device.online ? 'offline-device' : effectiveRouteState(route, device !== undefined);
  return {
    ...route,
    targetHost: route.targetHost || device?.ipAddress,
    networkInterface: route.networkInterface || device?.networkInterface || 'default',
    state,
  };
}
