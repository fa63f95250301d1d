import type { Fields } from '../../../domain/core/read';
import { mayCommand } from '../../../domain/remote/permissions';
import type { PhoneConnection } from './connection';
import type { PhoneDesk } from './desk';
import type { PairedDevice } from './devices';
import { deviceSummary } from './status';

/** Nobody has more fingers. */
const MOST_PRESSED = 100;

/** The primary window does what a phone asks for. */
export function relayCommand(desk: PhoneDesk, phone: PhoneConnection, device: PairedDevice, message: Fields): void {
  notePress(phone, message);
  relay(desk, device, message);
}

const relay = (desk: PhoneDesk, device: PairedDevice, message: Fields) =>
  desk.sendToRenderer({ type: 'command', device: deviceSummary(desk, device), message });

/** So that a flash ends also when its phone doesn't come back. */
function notePress({ pressed }: PhoneConnection, { type, playbackId, value }: Fields): void {
  if ((type !== 'playback.flash' && type !== 'playback.release') || typeof playbackId !== 'string') return;
  if (type === 'playback.release' || !(Number(value) > 0)) pressed.delete(playbackId);
  else if (pressed.size < MOST_PRESSED) pressed.add(playbackId);
}

/** A phone that is gone can't end the flashes that it holds. */
export function endFlashes(desk: PhoneDesk, { device, pressed }: PhoneConnection): void {
  for (const playbackId of pressed) {
    if (device) relay(desk, device, { type: 'playback.flash', playbackId, value: 0 });
  }
  pressed.clear();
}

/** Whoever may flash no more can't end a flash either. */
export function endRefusedFlashes(desk: PhoneDesk): void {
  for (const phone of desk.phones.values()) {
    const device = desk.devices.find(({ id }) => id === phone.deviceId);
    if (!device || !mayCommand(device.permission, 'playback.flash')) endFlashes(desk, phone);
  }
}
