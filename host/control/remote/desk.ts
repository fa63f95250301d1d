import type { NetworkInterface } from '../../../domain/records/output';
import { DEFAULT_MAVRIN_PORT } from '../../../domain/remote/devices';
import type { WrittenRemoteState } from '../../../domain/remote/messages';
import type { MavrinEvent } from '../../bridge/channels';
import { type Clock, systemClock } from '../../clock';
import type { ReadMedia } from '../../shell/types';
import { type Listen, listenOn } from '../http';
import { Strangers } from '../strangers';
import type { PhoneConnection } from './connection';
import type { PairedDevice } from './devices';
import { Pairing } from './pairing';
import { PendingDevices } from './pending-devices';

export interface PhoneDeskOptions {
  listNetworkInterfaces(): readonly NetworkInterface[];
  /** To the primary window. */
  sendToRenderer(event: MavrinEvent): void;
  appName: string;
  /** The built page. */
  pageFolder: string;
  /** The pictures of fixture types. */
  readMedia?: ReadMedia;
  /** As they were stored. */
  devices: readonly PairedDevice[];
  storeDevices(devices: readonly PairedDevice[]): void;
  clock?: Clock;
  listen?: Listen;
}

/** What the host knows of the phones and of what they may see. The files beside this one read and change it. */
export type PhoneDesk = ReturnType<typeof createPhoneDesk>;

export function createPhoneDesk({ clock = systemClock, listen = listenOn, ...options }: PhoneDeskOptions) {
  const phones = new Map<string, PhoneConnection>();
  const latestShowState: WrittenRemoteState = { interfaceLocked: false, json: null };
  return {
    ...options,
    clock,
    listen,
    settings: {
      enabled: false,
      port: DEFAULT_MAVRIN_PORT,
      interfaceId: '',
      allowPairing: true,
      requireApproval: true,
    },
    /** All that are on the line, by their ids. */
    phones,
    /** When each page has sent the last command that was heard, by its phone's clock. */
    heardUntil: new Map<string, number>(),
    strangers: new Strangers(),
    pairing: new Pairing(),
    pending: new PendingDevices((clientId) => phones.has(clientId)),
    /** A list of the desk from before must not bring them back. */
    forgotten: new Set<string>(),
    /** The newest picture of the show. */
    latestShowState,
    running: false,
    error: '',
  };
}
