export type RouteProtocol = 'artnet' | 'sacn' | 'usb';

export interface OutputRoute {
  id: string;
  name: string;
  protocol: RouteProtocol;
  enabled: boolean;
  deviceId?: string;
  portId?: string;
  targetHost?: string;
  networkInterface: string;
  /** For Art-Net the 15-bit port address from 0, for sACN and USB a number from 1. */
  universe: number;
  net: number;
  subnet: number;
  broadcast: boolean;
  multicast: boolean;
  priority: number;
  /** Only for a receiver that does not listen on the port of its protocol. */
  port?: number;
  usbId?: string;
  state: string;
  /** Names of the interfaces that its light must not leave by: only on the way to the host. */
  closedInterfaces?: readonly string[];
}

/** The routes of each internal universe, under its number. */
export type RoutesByUniverse = Readonly<Record<string, readonly OutputRoute[]>>;

/** One internal universe; the engine computes a frame of 512 channels for each. */
export interface DmxUniverse {
  id: string;
  universe: number;
  name: string;
  protocol: 'artnet' | 'sacn' | 'loopback';
  enabled: boolean;
  networkInterface: string;
  targetHost: string;
  broadcast: boolean;
  refreshRate: number;
  mergeMode: string;
  priority: number;
  outputRoutes: OutputRoute[];
  /** Made because a fixture was patched there: it goes when none is any more, unless it was set up. */
  automatic?: true;
}

export interface OutputPort {
  id: string;
  label: string;
  protocol: RouteProtocol;
  universe: number;
  net: number;
  subnet: number;
  portIndex: number;
  direction: string;
  enabled: boolean;
}

export interface OutputDevice {
  id: string;
  name: string;
  shortName?: string;
  type: RouteProtocol;
  connection: 'discovered' | 'manual' | 'usb';
  ipAddress?: string;
  usbId?: string;
  manufacturer?: string;
  firmware?: string;
  networkInterface: string;
  online: boolean;
  /** Milliseconds since 1970, or an ISO time. */
  lastSeen?: number | string;
  error?: string;
  ports: OutputPort[];
  manual: boolean;
}

/** What the show remembers of a network interface. The live list is the host's. */
export interface StoredNetworkInterface {
  id: string;
  name: string;
  discoveryEnabled: boolean;
  outputEnabled: boolean;
  /** Somebody has switched its output off. Where it was never on, light on Default may leave by it. */
  outputClosed?: true;
}

/** One IPv4 address of an interface of this computer, as the host lists it. */
export interface NetworkInterface {
  id: string;
  name: string;
  displayName: string;
  address: string;
  ipAddress: string;
  subnetMask: string;
  broadcastAddress: string;
  macAddress: string;
  status: 'loopback' | 'virtual' | 'active' | 'inactive';
  active: boolean;
  loopback: boolean;
  virtual: boolean;
  canBroadcast: boolean;
}
