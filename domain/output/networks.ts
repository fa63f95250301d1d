import type { NetworkInterface } from '../records/output';

/** The address of everybody in the same network; empty when it can't be told. */
export function networkBroadcast(address: string, netmask: string): string {
  const [own, mask] = [address, netmask].map((text) => text.split('.').map(Number));
  const isReadable = [own, mask].every(
    (parts) => parts?.length === 4 && parts.every((part) => part >= 0 && part < 256),
  );
  return isReadable ? (own ?? []).map((part, index) => part | (~(mask?.[index] ?? 0) & 0xff)).join('.') : '';
}

/** Broadcast to all networks, and multicast. */
export const goesToMany = (address: string): boolean => Number(address.split('.', 1)[0]) >= 224;

/** The interface that is in the network of an address: no router stands between them. */
export function findNetwork<Entry extends Pick<NetworkInterface, 'broadcastAddress' | 'subnetMask'>>(
  address: string,
  interfaces: readonly Entry[],
): Entry | undefined {
  return interfaces.find(
    ({ broadcastAddress, subnetMask }) =>
      broadcastAddress && networkBroadcast(address, subnetMask) === broadcastAddress,
  );
}
