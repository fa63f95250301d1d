import { isRecord } from '../../../domain/core/maps';
import type { Fields } from '../../../domain/core/read';
import { messageOf } from '../../../domain/core/text';
import { mayCommand, passesLock } from '../../../domain/remote/permissions';
import type { PhoneConnection } from './connection';
import { findByToken, type PairedDevice } from './devices';
import type { Pairing } from './pairing';

const NOT_PAIRED = 'Pair this device before controlling Kestrane.';
const LOCKED = 'Kestrane is locked. Unlock the desktop interface to edit settings.';
const DENIED = 'Permission denied for this Mavrin control.';
const UNKNOWN = 'Device is not paired with this Kestrane instance.';
const NO_PAIRING = 'New Mavrin pairing is disabled.';
const LATE = 'This phone was out of reach. What was pressed meanwhile is gone.';
const EXPIRED = 'Pairing token expired. Refresh Mavrin in Kestrane settings.';

/** Nobody has more fingers. */
const MOST_PRESSED = 100;

/** What a phone's messages can reach. */
export interface PhoneDesk {
  pairing: Pairing;
  settings: Readonly<{ allowPairing: boolean }>;
  devices(): readonly PairedDevice[];
  isLocked(): boolean;
  accept(phone: PhoneConnection, device: PairedDevice): void;
  sendState(phone: PhoneConnection): void;
  requestPairing(phone: PhoneConnection, name: unknown, type: unknown): void;
  relay(device: PairedDevice, message: Fields): void;
}

/**
 * Before it is paired a phone says two short things. Whoever has so many in one piece, or such long ones, only keeps the
 * desk from its work.
 */
const STRANGER = { frames: 2000, textBytes: 10_000 };

/** Takes bytes of a phone. What can't be read ends the handling of these bytes. */
export function receiveMessage(desk: PhoneDesk, phone: PhoneConnection, bytes: Uint8Array): void {
  const isStranger = phone.deviceId === null;
  const frames = phone.reader.read(bytes, isStranger ? STRANGER : undefined);
  if (isStranger && frames.length === STRANGER.frames) {
    phone.close();
    return;
  }
  // One answer does for several pings.
  const lastPing = frames.findLast(({ kind }) => kind === 'ping');
  try {
    for (const frame of frames) {
      if (frame.kind === 'close') phone.close();
      if (frame.kind === 'too-large') phone.closeWith({ type: 'error', message: 'WebSocket frame is too large' });
      if (phone.isClosed) return;
      if (frame.kind === 'ping') {
        if (frame === lastPing) phone.answerPing(frame.payload);
      } else if (frame.kind === 'pong') phone.takePong(frame.payload);
      else if (frame.kind === 'unread') refuse(phone, NOT_PAIRED);
      else if (frame.kind === 'text') handleClientMessage(desk, phone, JSON.parse(frame.text));
    }
  } catch (error) {
    phone.send({ type: 'error', message: messageOf(error) || 'Invalid Mavrin message' });
  }
}

const refuse = (phone: PhoneConnection, reason: string) => phone.send({ type: 'error', message: reason });

function handleClientMessage(desk: PhoneDesk, phone: PhoneConnection, message: unknown): void {
  if (!isRecord(message) || typeof message.type !== 'string') return;
  const { type } = message;
  // It comes back at once, and its clock is compared anew: somebody may have set it.
  if (phone.isLate(message.sentAt)) {
    phone.closeWith({ type: 'error', message: LATE });
    return;
  }
  if (type === 'auth.resume') {
    const device = findByToken(desk.devices(), message.authToken);
    if (device) desk.accept(phone, device);
    else phone.send({ type: 'auth.rejected', message: UNKNOWN });
    return;
  }
  if (type === 'pair.request') {
    const { pairingToken, pairingCode, deviceName, deviceType } = message;
    if (!desk.settings.allowPairing) phone.send({ type: 'pair.rejected', message: NO_PAIRING });
    else if (!desk.pairing.allows(pairingToken, pairingCode)) phone.send({ type: 'pair.rejected', message: EXPIRED });
    else desk.requestPairing(phone, deviceName, deviceType);
    return;
  }
  const device = desk.devices().find(({ id }) => id === phone.deviceId);
  if (phone.deviceId === null) refuse(phone, NOT_PAIRED);
  else if (type === 'state.request') {
    if (device) desk.sendState(phone);
    else refuse(phone, NOT_PAIRED);
  } else if (desk.isLocked() && !passesLock(type)) refuse(phone, LOCKED);
  else if (!device || !mayCommand(device.permission, type)) refuse(phone, DENIED);
  else {
    notePress(phone, message);
    desk.relay(device, message);
    phone.send({ type: 'command.accepted', commandType: type });
  }
}

/** So that a flash ends also when its phone doesn't come back. */
function notePress({ pressed }: PhoneConnection, { type, playbackId, value }: Fields): void {
  if ((type !== 'playback.flash' && type !== 'playback.release') || typeof playbackId !== 'string') return;
  if (type === 'playback.release' || !(Number(value) > 0)) pressed.delete(playbackId);
  else if (pressed.size < MOST_PRESSED) pressed.add(playbackId);
}
