import type { MavrinDevice } from '../../../domain/remote/devices';
import type { ControlApiStatus, MacroAiConfig, UpdateCheck, UpdaterState } from '../../../host/bridge/channels';

/** What is known of newer versions. */
export interface UpdatesState {
  /** Of the last time that somebody asked. */
  check: UpdateCheck | null;
  updater: UpdaterState | null;
  busy: boolean;
  message: string;
}

/** The phone remote and the interface for other programs as this computer runs them, and the updates. */
export interface ServicesState {
  updates: UpdatesState;
  mavrinEnabled: boolean;
  mavrinPort: number;
  /** The network interface; empty for any. */
  mavrinInterfaceId: string;
  mavrinAllowPairing: boolean;
  mavrinRequireApproval: boolean;
  /** Null where none were stored: then the host's own list counts. */
  mavrinDevices: readonly MavrinDevice[] | null;
  /** Not known before somebody looks at it. */
  controlApiStatus: ControlApiStatus | null;
  /** One that was just made. The host keeps only its hash, so nobody can show it later. */
  controlApiToken: string;
  /** The service that drafts macros; not known before somebody looks at it. */
  aiConfig: MacroAiConfig | null;
  /** A macro is being drafted. */
  aiBusy: boolean;
}
