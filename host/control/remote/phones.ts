import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { MAVRIN_SOCKET_PATH } from '../../../domain/remote/messages';
import { pathOf } from '../http';
import { noteSeen } from './admission';
import { endFlashes } from './commands';
import { PhoneConnection } from './connection';
import type { PhoneDesk } from './desk';
import { acceptUpgrade, refuseUpgrade } from './handshake';
import { receiveMessage } from './messages';
import { remoteStatus, tellStatus } from './status';

/** Milliseconds between two questions whether a phone is still there. */
const ASK_EVERY = 2000;
/** A phone that sleeps may be silent for a while. One that holds a flash would leave its light on. */
const SILENT_FOR = 30_000;
const SILENT_WHILE_PRESSED = 5000;

/** Bytes at once: no finger is so fast. */
const MUCH = 10_000;

/** A phone takes its line. Who it is it says later. */
export function connectPhone(desk: PhoneDesk, request: IncomingMessage, socket: Duplex, head: Buffer): void {
  socket.on('error', () => socket.destroy());
  const isWanted = pathOf(request.url) === MAVRIN_SOCKET_PATH;
  const key = request.headers['sec-websocket-key'];
  if (!isWanted || !key) {
    refuseUpgrade(socket, isWanted ? '400 Bad Request' : '404 Not Found');
    return;
  }
  acceptUpgrade(socket, key);
  const page = new URLSearchParams(request.url?.split('?')[1]).get('page');
  const phone = new PhoneConnection(socket, desk.clock, page);
  desk.phones.set(phone.id, phone);
  const take = (bytes: Buffer) => {
    phone.heardAt = desk.clock.now();
    phone.together(() => receiveMessage(desk, phone, bytes));
    if (bytes.length > MUCH) phone.rest();
  };
  socket.on('close', () => removeClient(desk, phone));
  socket.on('end', () => phone.close());
  phone.answer([Buffer.from(JSON.stringify({ type: 'hello', server: remoteStatus(desk), state: null }))]);
  if (head.length > 0) take(head);
  socket.on('data', take);
}

export function removeClient(desk: PhoneDesk, phone: PhoneConnection): void {
  if (!desk.phones.delete(phone.id)) return;
  const { deviceId } = phone;
  if (deviceId === null) return;
  endFlashes(desk, phone);
  noteSeen(desk, deviceId);
  // The line that a phone has lost is noticed late, and it may be back on another one.
  const isBack = [...desk.phones.values()].some((other) => other.deviceId === deviceId);
  if (!isBack) desk.sendToRenderer({ type: 'device-disconnected', deviceId });
  tellStatus(desk);
}

export function disconnectPhone(desk: PhoneDesk, phone: PhoneConnection): void {
  phone.close();
  removeClient(desk, phone);
}

/** Closes the lines on which nobody answers any more, until the function that it returns is called. */
export function watchForSilence({ clock, phones }: PhoneDesk): () => void {
  let stop: () => void;
  const wait = () => {
    stop = clock.after(ASK_EVERY, () => {
      for (const phone of phones.values()) {
        const silence = clock.now() - phone.heardAt;
        if (silence > (phone.pressed.size > 0 ? SILENT_WHILE_PRESSED : SILENT_FOR)) phone.close();
        else phone.ask();
      }
      wait();
    });
  };
  wait();
  return () => stop();
}
