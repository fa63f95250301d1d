/** The phone remote as this computer runs it. */
export interface MavrinSettings {
  enabled: boolean;
  port: number;
  /** The network interface; empty for any. */
  interfaceId: string;
  allowPairing: boolean;
  requireApproval: boolean;
}

/** A paired phone or tablet. Its access token lies with the host and never comes here. */
export interface PairedMavrinDevice {
  id: string;
  name: string;
  type: string;
  permission: string;
  approvedAt: string;
  lastSeenAt?: string;
}

export interface ServicesState {
  mavrin: MavrinSettings;
  mavrinDevices: PairedMavrinDevice[];
}
