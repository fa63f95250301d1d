import { isSameData, memoised } from '../core/identity';
import { createId } from '../core/ids';
import { isRecord } from '../core/maps';
import { clampInteger, isFiniteNumber } from '../core/numbers';
import { finiteOr, flagOr, optionalText } from '../core/read';
import { patchedUniverses } from '../fixtures/break-address';
import type { DmxUniverse, OutputRoute, RouteProtocol } from '../records/output';
import type { Fixture } from '../records/patch';

/** The last universe that sACN knows, and the last that fixtures can be patched in. */
export const highestUniverse = 63999;
export const highestArtnetUniverse = 32767;
export const broadcastAddress = '255.255.255.255';

/** To everybody, or to everybody in one network: the system sends such packets only when it is asked to. */
export function isArtnetBroadcast(address: string | undefined): boolean {
  return !address || address.endsWith('.255');
}

const defaultRouteId = 'route-artnet-broadcast-1';
const defaultRefreshRate = 40;
const defaultPriority = 100;

/** Universes 1 to `count` as they are before anybody sets them up: only the first one sends, to everybody. */
export function createDefaultUniverses(count = 1): DmxUniverse[] {
  return Array.from({ length: count }, (_, index) => createDefaultUniverse(index + 1));
}

export function createDefaultUniverse(universe: number): DmxUniverse {
  const isFirst = universe === 1;
  return {
    id: `universe-${universe}`,
    universe,
    name: `Universe ${universe}`,
    protocol: isFirst ? 'artnet' : 'loopback',
    enabled: isFirst,
    networkInterface: 'default',
    targetHost: broadcastAddress,
    broadcast: true,
    refreshRate: defaultRefreshRate,
    mergeMode: 'htp',
    priority: defaultPriority,
    outputRoutes: isFirst ? [createBroadcastRoute()] : [],
  };
}

/** The universe of a fixture that was patched where there was none. */
export function createAutomaticUniverse(universe: number): DmxUniverse {
  return { ...createDefaultUniverse(universe), automatic: true };
}

function createBroadcastRoute(): OutputRoute {
  return {
    id: defaultRouteId,
    name: 'Art-Net Broadcast',
    protocol: 'artnet',
    enabled: true,
    targetHost: broadcastAddress,
    networkInterface: 'default',
    universe: 0,
    net: 0,
    subnet: 0,
    broadcast: true,
    multicast: false,
    priority: defaultPriority,
    state: 'pending-discovery',
  };
}

/** An edit of the default route to Art-Net universe 1 would read as universe 0 when the show is opened again. */
export function isReadAsUniverseZero(route: Pick<OutputRoute, 'id' | 'protocol' | 'universe'>): boolean {
  return route.id === defaultRouteId && route.protocol === 'artnet' && route.universe === 1;
}

/**
 * The universes of a loaded show: those that it counts, those that it sets up and those that fixtures are patched in.
 * Numbers beyond what can be patched don't count: a mistyped one must not fill the memory.
 */
export function normaliseUniverses(
  value: unknown,
  storedCount: unknown,
  fixtures: readonly Pick<Fixture, 'universe' | 'dmxBreaks'>[],
): DmxUniverse[] {
  const counted = createDefaultUniverses(clampInteger(storedCount, 1, 1, highestUniverse));
  const patched = [...patchedUniverses(fixtures)].filter((universe) => universe <= highestUniverse);
  const stored = Array.isArray(value) ? value.filter(isRecord).map(normaliseUniverse) : [];
  const all = [...patched.map(createAutomaticUniverse), ...counted, ...stored];
  const byNumber = new Map(all.map((universe) => [universe.universe, universe]));
  return [...byNumber.values()].sort((a, b) => a.universe - b.universe);
}

/**
 * What of the universes is written. Those that are as they were made are made again: the first ones by their count, and
 * those with the first address of a fixture. Older versions fill in all that are missing up to the highest.
 */
export function serialiseUniverses(universes: readonly DmxUniverse[], fixtures: readonly Pick<Fixture, 'universe'>[]) {
  const firstOther = universes.findIndex(({ universe, automatic }, place) => automatic || universe !== place + 1);
  const count = firstOther < 0 ? universes.length : firstOther;
  const patched = new Set(fixtures.map(({ universe }) => universe));
  const isMadeAgain = ({ universe, automatic }: DmxUniverse) => (automatic ? patched.has(universe) : universe <= count);
  return { count, universes: universes.filter((entry) => !isMadeAgain(entry) || isSetUp(entry)) };
}

function normaliseUniverse(stored: Record<string, unknown>, index: number): DmxUniverse {
  const universe = universeNumber(stored.universe, index + 1);
  const protocol = stored.protocol === 'sacn' || stored.protocol === 'loopback' ? stored.protocol : 'artnet';
  const settings: Omit<DmxUniverse, 'outputRoutes'> = {
    id: optionalText(stored.id) || `universe-${universe}`,
    universe,
    name: optionalText(stored.name) || `Universe ${universe}`,
    protocol,
    enabled: Boolean(stored.enabled),
    networkInterface: optionalText(stored.networkInterface) || 'default',
    targetHost: optionalText(stored.targetHost) || broadcastAddress,
    broadcast: flagOr(stored.broadcast, true),
    refreshRate: clampRefreshRate(stored.refreshRate),
    mergeMode: optionalText(stored.mergeMode) || 'htp',
    priority: clampPriority(stored.priority),
    automatic: stored.automatic === true || undefined,
  };
  const routes = Array.isArray(stored.outputRoutes) ? stored.outputRoutes : olderDestination(settings, stored.id);
  const outputRoutes = routes.map((route, position) => normaliseOutputRoute(route, position, universe));
  return { ...stored, ...settings, outputRoutes };
}

/** Older shows hold one destination on the universe itself. */
function olderDestination(universe: Omit<DmxUniverse, 'outputRoutes'>, storedId: unknown): unknown[] {
  const { protocol, enabled, targetHost, networkInterface, broadcast } = universe;
  if (protocol === 'loopback') return [];
  const isSacn = protocol === 'sacn';
  return [
    {
      id: `route-${optionalText(storedId) || universe.universe}-legacy`,
      name: isSacn ? 'sACN Multicast' : 'Art-Net Broadcast',
      protocol,
      enabled,
      targetHost,
      networkInterface,
      universe: isSacn ? universe.universe : universe.universe - 1,
      broadcast,
      multicast: isSacn,
    },
  ];
}

function normaliseOutputRoute(value: unknown, position: number, internalUniverse: number): OutputRoute {
  const stored = isRecord(value) ? value : {};
  const protocol = normaliseRouteProtocol(stored.protocol);
  const isArtnet = protocol === 'artnet';
  const fallback = isArtnet ? internalUniverse - 1 : internalUniverse;
  const route: OutputRoute = {
    ...stored,
    id: optionalText(stored.id) || createId('route'),
    name: optionalText(stored.name) || `${protocol.toUpperCase()} Route ${position + 1}`,
    protocol,
    enabled: flagOr(stored.enabled, true),
    deviceId: optionalText(stored.deviceId),
    portId: optionalText(stored.portId),
    targetHost: optionalText(stored.targetHost) || (isArtnet ? broadcastAddress : undefined),
    networkInterface: optionalText(stored.networkInterface) || 'default',
    universe: clampOutputUniverse(protocol, stored.universe, fallback),
    net: wholeNumber(stored.net),
    subnet: wholeNumber(stored.subnet),
    broadcast: flagOr(stored.broadcast, isArtnet),
    multicast: flagOr(stored.multicast, protocol === 'sacn'),
    priority: clampPriority(stored.priority),
    usbId: optionalText(stored.usbId),
    state: optionalText(stored.state) || 'pending-discovery',
  };
  if (isReadAsUniverseZero(route)) route.universe = 0;
  return route;
}

export function normaliseRouteProtocol(value: unknown): RouteProtocol {
  return value === 'sacn' || value === 'usb' ? value : 'artnet';
}

/** Art-Net counts its universes from 0, sACN and USB from 1. */
export function clampOutputUniverse(protocol: RouteProtocol, value: unknown, fallback: number): number {
  const universe = Math.round(finiteOr(value, fallback));
  return protocol === 'artnet' ? Math.min(highestArtnetUniverse, Math.max(0, universe)) : Math.max(1, universe);
}

function clampRefreshRate(value: unknown): number {
  return Math.min(44, Math.max(30, Math.round(numberOr(value, defaultRefreshRate))));
}

function clampPriority(value: unknown): number {
  return Math.min(200, Math.max(1, Math.round(numberOr(value, defaultPriority))));
}

export function wholeNumber(value: unknown): number {
  return Math.max(0, Math.round(numberOr(value, 0)));
}

/** What of a route and of a universe tells whether it is still as it was made: all but ids and states. */
function serialiseOutputRoute(route: OutputRoute) {
  const isArtnet = route.protocol === 'artnet';
  return {
    name: route.name,
    protocol: route.protocol,
    enabled: route.enabled,
    deviceId: route.deviceId,
    portId: route.portId,
    targetHost: route.targetHost || (isArtnet ? broadcastAddress : undefined),
    networkInterface: route.networkInterface || 'default',
    universe: route.universe,
    net: route.net || 0,
    subnet: route.subnet || 0,
    broadcast: route.broadcast ?? isArtnet,
    multicast: route.multicast ?? route.protocol === 'sacn',
    priority: route.priority || defaultPriority,
    usbId: route.usbId,
  };
}

export function serialiseUniverse(universe: DmxUniverse) {
  return {
    universe: universe.universe,
    name: universe.name,
    protocol: universe.protocol,
    enabled: universe.enabled,
    networkInterface: universe.networkInterface,
    targetHost: universe.targetHost,
    broadcast: universe.broadcast,
    refreshRate: universe.refreshRate,
    mergeMode: universe.mergeMode,
    priority: universe.priority,
    outputRoutes: universe.outputRoutes.map(serialiseOutputRoute),
  };
}

/** False for a universe that is still as it was made; its id and the states of its routes don't count. */
export const isSetUp = memoised(
  (universe: DmxUniverse) =>
    !isSameData(serialiseUniverse(universe), serialiseUniverse(createDefaultUniverse(universe.universe))),
);

function universeNumber(value: unknown, fallback: number): number {
  return Math.min(highestUniverse, Math.max(1, Math.round(numberOr(value, fallback))));
}

/** A rate, priority or number of 0 was never set. */
function numberOr(value: unknown, fallback: number): number {
  return isFiniteNumber(value) && value !== 0 ? value : fallback;
}
