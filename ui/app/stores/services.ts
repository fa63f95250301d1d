/** A paired phone or tablet. Its access token lies with the host and never comes here. */
export interface PairedMavrinDevice {
  id: string;
  name: string;
  type: string;
  permission: string;
  approvedAt: string;
  lastSeenAt?: string;
}

/** The phone remote as this computer runs it. */
export interface ServicesState {
  mavrinEnabled: boolean;
  mavrinPort: number;
  /** The network interface; empty for any. */
  mavrinInterfaceId: string;
  mavrinAllowPairing: boolean;
  mavrinRequireApproval: boolean;
  mavrinDevices: PairedMavrinDevice[];
}
