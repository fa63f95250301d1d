import { groupBy } from '../core/maps';
import type { OutputRoute, RoutesByUniverse } from '../records/output';
import { broadcastAddress } from './universes';

/** Two universes that reach the same receiver under the same number: its lamps flicker between the two. */
interface RouteConflict {
  routeIds: readonly [string, string];
  message: string;
}

/** `routes` are those in use, with their addresses (`planRoutes`). */
export function findRouteConflicts(routes: RoutesByUniverse): RouteConflict[] {
  const sent = Object.entries(routes).flatMap(([universe, list]) => list.map((route) => ({ universe, route })));
  const overNetwork = sent.filter(({ route }) => route.protocol !== 'usb');
  const groups = groupBy(overNetwork, ({ route }) => `${route.protocol} ${route.universe}`);
  return [...groups.values()].flatMap((group) =>
    group.flatMap(({ universe, route }, index) =>
      group.slice(index + 1).flatMap((other): RouteConflict[] => {
        if (other.universe === universe || !meet(route, other.route)) return [];
        const protocol = route.protocol === 'artnet' ? 'Art-Net' : 'sACN';
        const address = [route, other.route].find((entry) => !reachesAll(entry))?.targetHost;
        const place = `${protocol} universe ${route.universe}${address ? ` of ${address}` : ''}`;
        return [
          {
            routeIds: [route.id, other.route.id],
            message: `Universes ${universe} and ${other.universe} both go to ${place}`,
          },
        ];
      }),
    ),
  );
}

function meet(a: OutputRoute, b: OutputRoute): boolean {
  const [first, second] = [a, b].map((route) => route.networkInterface || 'default');
  if (first !== 'default' && second !== 'default' && first !== second) return false;
  return reachesAll(a) || reachesAll(b) || a.targetHost === b.targetHost;
}

function reachesAll({ targetHost, broadcast, multicast }: OutputRoute): boolean {
  return targetHost ? targetHost === broadcastAddress : broadcast || multicast;
}
