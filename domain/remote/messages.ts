import type { MavrinCommand } from './commands';
import type { MavrinDevice, MavrinRemoteStatus } from './devices';
import type { MavrinStateSnapshot } from './snapshot';

// What a phone and the host tell each other: each message is one JSON text in one frame of a WebSocket at this path.

export const MAVRIN_PATH = '/mavrin';
/** The query may have a `page`: any text by which the desk knows an open page on its next connection. */
export const MAVRIN_SOCKET_PATH = `${MAVRIN_PATH}/ws`;
/** Has the phone's token, with which it gets pictures of fixture types. */
export const MAVRIN_COOKIE = 'mavrin';

/** The page adds to each message when it was sent, by the phone's own clock: see `PhoneConnection.isLate`. */
export type MessageToHost =
  /** With the token of an earlier `auth.accepted`. */
  | { type: 'auth.resume'; authToken: string }
  /** With the token of the link that was opened, or the six digits beside it. */
  | { type: 'pair.request'; pairingToken?: string; pairingCode?: string; deviceName: string; deviceType: string }
  | { type: 'state.request' }
  | MavrinCommand;

interface ShowNow {
  /** Null while the desk has told nothing yet. */
  state: MavrinStateSnapshot | null;
  server: MavrinRemoteStatus;
}

export type MessageToPhone =
  | ({ type: 'hello' } & ShowNow)
  /**
   * What this page has sent after `heardUntil`, by the phone's own clock, on earlier connections was not run and never will
   * be. After a restart the desk doesn't know, and says the present time.
   */
  | ({ type: 'auth.accepted'; device: MavrinDevice; authToken: string; heardUntil: number } & ShowNow)
  | { type: 'auth.rejected'; message: string }
  | { type: 'pair.pending'; pendingDeviceId: string; deviceName: string; message: string }
  | { type: 'pair.rejected'; message: string }
  | ({ type: 'state' } & ShowNow)
  /** It went on to the desk, which may still ignore it. */
  | { type: 'command.accepted'; commandType: string }
  /** Comes every two seconds: a page hears no ping. */
  | { type: 'here' }
  | { type: 'error'; message: string };

/** The snapshot on its way from the desk: the host passes its bytes on and never reads them. */
export interface WrittenRemoteState {
  /** Which messages may pass. */
  interfaceLocked: boolean;
  /** Null while nobody looks at it. */
  json: Uint8Array | null;
}
