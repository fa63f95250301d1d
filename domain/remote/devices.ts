import type { MavrinPermission } from './permissions';

/** A paired phone or tablet. Its token is the host's alone. */
export interface MavrinDevice {
  id: string;
  name: string;
  type: string;
  permission: MavrinPermission;
  connected: boolean;
  /** What it was let in with is lost, as on a computer without a keyring after each new start. */
  mustPair?: true;
  /** ISO 8601, like all times here. */
  lastSeenAt?: string;
  approvedAt: string;
}

/** One that waits for approval. */
export interface MavrinPendingDevice {
  id: string;
  name: string;
  type: string;
  requestedAt: string;
  permission: MavrinPermission;
}

/** What a phone may know of the server. */
export interface MavrinRemoteStatus {
  enabled: boolean;
  running: boolean;
  port: number;
  /** Empty for the automatic choice. */
  interfaceId: string;
  allowPairing: boolean;
  requireApproval: boolean;
  address: string;
  /** Milliseconds since 1970. */
  tokenExpiresAt: number;
  pairedDevices: MavrinDevice[];
  pendingDevices: MavrinPendingDevice[];
  connectedCount: number;
  error: string;
}

/** With the links and the code that let a phone in: for the desk only. */
export interface MavrinStatus extends MavrinRemoteStatus {
  url: string;
  shortUrl: string;
  pairingCode: string;
}

export const DEFAULT_DEVICE_NAME = 'Mavrin Remote';
export const DEFAULT_DEVICE_TYPE = 'Mobile Browser';
export const DEFAULT_MAVRIN_PORT = 31888;
