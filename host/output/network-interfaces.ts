import { type NetworkInterfaceInfo, networkInterfaces } from 'node:os';
import { networkBroadcast } from '../../domain/output/networks';
import type { NetworkInterface } from '../../domain/records/output';

type SystemInterfaces = ReturnType<typeof networkInterfaces>;

/** One record for each IPv4 address of this computer. */
export function listNetworkInterfaces(system: SystemInterfaces = networkInterfaces()): NetworkInterface[] {
  return Object.entries(system).flatMap(([name, addresses = []]) =>
    addresses.filter(({ family }) => family === 'IPv4').map((entry) => describe(name, entry)),
  );
}

function describe(name: string, { address, netmask, mac, internal }: NetworkInterfaceInfo): NetworkInterface {
  const status = adapterStatus(name, address, mac, internal);
  const active = !internal && address !== '';
  return {
    id: `${name}:${address}`,
    name,
    displayName: name,
    address,
    ipAddress: address,
    subnetMask: netmask,
    broadcastAddress: networkBroadcast(address, netmask),
    macAddress: mac,
    status,
    active,
    loopback: internal,
    virtual: status === 'virtual',
    canBroadcast: active,
  };
}

const VIRTUAL = /vpn|utun|tun|tap|vmnet|virtual/;

function adapterStatus(name: string, address: string, mac: string, internal: boolean): NetworkInterface['status'] {
  if (internal) return 'loopback';
  if (VIRTUAL.test(`${name} ${mac}`.toLowerCase())) return 'virtual';
  return address ? 'active' : 'inactive';
}

/** Whom a discovery asks: this computer, then the networks and the own address of each interface. */
export function artNetDiscoveryTargets(interfaces: readonly NetworkInterface[]): string[] {
  const addresses = interfaces.flatMap((entry) => [entry.broadcastAddress, entry.address]);
  return [...new Set(['127.0.0.1', ...addresses.filter((address) => address && address !== '0.0.0.0')])];
}
