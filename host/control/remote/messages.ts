import { isRecord } from '../../../domain/core/maps';
import { messageOf } from '../../../domain/core/text';
import { mayCommand, passesLock } from '../../../domain/remote/permissions';
import { acceptClient, requestPairing } from './admission';
import { relayCommand } from './commands';
import type { PhoneConnection } from './connection';
import type { PhoneDesk } from './desk';
import { findByToken } from './devices';
import { withShowState } from './show-state';

const NOT_PAIRED = 'Pair this device before controlling Kestrane.';
const LOCKED = 'Kestrane is locked. Unlock the desktop interface to edit settings.';
const DENIED = 'Permission denied for this Mavrin control.';
const UNKNOWN = 'Device is not paired with this Kestrane instance.';
const NO_PAIRING = 'New Mavrin pairing is disabled.';
const EXPIRED = 'Pairing token expired. Refresh Mavrin in Kestrane settings.';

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
  const { type, sentAt } = message;
  // It comes back at once, and says then what was lost. Its clock is compared anew: somebody may have set it.
  if (phone.isLate(sentAt)) {
    phone.close();
    return;
  }
  if (type === 'auth.resume') {
    const device = findByToken(desk.devices, message.authToken);
    if (device) acceptClient(desk, phone, device);
    else phone.send({ type: 'auth.rejected', message: UNKNOWN });
    return;
  }
  if (type === 'pair.request') {
    const { pairingToken, pairingCode, deviceName, deviceType } = message;
    if (!desk.settings.allowPairing) phone.send({ type: 'pair.rejected', message: NO_PAIRING });
    else if (!desk.pairing.allows(pairingToken, pairingCode)) phone.send({ type: 'pair.rejected', message: EXPIRED });
    else requestPairing(desk, phone, deviceName, deviceType);
    return;
  }
  const device = desk.devices.find(({ id }) => id === phone.deviceId);
  if (phone.deviceId === null) {
    refuse(phone, NOT_PAIRED);
    return;
  }
  if (typeof sentAt === 'number') desk.heardUntil.set(phone.page, sentAt);
  if (type === 'state.request') {
    if (device) phone.sendState(withShowState(desk, { type: 'state' }));
    else refuse(phone, NOT_PAIRED);
  } else if (desk.latestShowState.interfaceLocked && !passesLock(type)) refuse(phone, LOCKED);
  else if (!device || !mayCommand(device.permission, type)) refuse(phone, DENIED);
  else {
    relayCommand(desk, phone, device, message);
    phone.send({ type: 'command.accepted', commandType: type });
  }
}
