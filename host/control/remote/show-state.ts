import type { WrittenRemoteState } from '../../../domain/remote/messages';
import type { Written } from './connection';
import type { PhoneDesk } from './desk';
import { remoteStatus } from './status';

/** `fields` begin the message; the picture of the show follows as it was written. */
export function withShowState(desk: PhoneDesk, fields: object): Written {
  const start = JSON.stringify(fields).slice(0, -1);
  const end = `,"server":${JSON.stringify(remoteStatus(desk))}}`;
  return [Buffer.from(`${start},"state":`), desk.latestShowState.json ?? Buffer.from('null'), Buffer.from(end)];
}

/** Only who is still paired sees the show. */
export function showToPhones(desk: PhoneDesk, state: WrittenRemoteState): void {
  desk.latestShowState = state;
  const known = new Set(desk.devices.map(({ id }) => id));
  const watching = [...desk.phones.values()].filter(({ deviceId }) => deviceId !== null && known.has(deviceId));
  if (watching.length === 0) return;
  const message = withShowState(desk, { type: 'state' });
  for (const phone of watching) phone.sendState(message);
}
