import { hostname } from 'node:os';
import type { Clock } from '../../clock';
import type { OpenUdpSocket } from '../../output/udp-socket';
import { APPLICATION_NAME } from '../../settings/build';

const MULTICAST_DNS = { port: 5353, address: '224.0.0.251' };
const REPEAT_EVERY = 60_000;
const TIME_TO_LIVE = 120;

const SERVICE = '_oscjson._tcp.local';
const INSTANCE = `${APPLICATION_NAME}.${SERVICE}`;

interface AnnouncementOptions {
  openSocket: OpenUdpSocket;
  clock: Clock;
  /** Made anew each time: the computer may have changed its network. */
  packet(): Buffer;
  onError(error: unknown): void;
}

/** Tells the network every minute where the OSCQuery service is. Answers with the way to end it. */
export async function startAnnouncement({ openSocket, clock, packet, onError }: AnnouncementOptions) {
  let closed = false;
  let cancel = () => {};
  const fail = (error: unknown) => {
    if (!closed) onError(error);
  };
  const socket = await openSocket({ shared: true, onError: fail });
  const announce = () => {
    cancel = clock.after(REPEAT_EVERY, announce);
    socket.send(packet(), MULTICAST_DNS.port, MULTICAST_DNS.address).catch(fail);
  };
  announce();
  return () => {
    closed = true;
    cancel();
    socket.close();
  };
}

interface AnnouncedService {
  address: string;
  oscPort: number;
  queryPort: number;
  /** As the system tells it. */
  computer?: string;
}

/** A DNS answer that nobody asked for: where the service is, and which port takes the messages themselves. */
export function makeAnnouncement({ address, oscPort, queryPort, computer = hostname() }: AnnouncedService): Buffer {
  const host = `${computer.replace(/[^A-Za-z0-9-]/g, '-').slice(0, 50) || 'kestrane'}.local`;
  const text = Buffer.from(`oscport=${oscPort}`);
  const answers = [
    record(SERVICE, 12, encodeName(INSTANCE)),
    record(INSTANCE, 33, Buffer.concat([shorts(0, 0, queryPort), encodeName(host)])),
    record(INSTANCE, 16, Buffer.concat([Buffer.of(text.length), text])),
    record(host, 1, Buffer.from(address.split('.').map(Number))),
  ];
  return Buffer.concat([shorts(0, 0x8400, 0, answers.length, 0, 0), ...answers]);
}

function record(name: string, type: number, data: Buffer): Buffer {
  return Buffer.concat([encodeName(name), shorts(type, 1, 0, TIME_TO_LIVE, data.length), data]);
}

function encodeName(name: string): Buffer {
  const labels = name
    .split('.')
    .filter(Boolean)
    .map((label) => Buffer.from(label));
  return Buffer.concat([...labels.flatMap((label) => [Buffer.of(label.length), label]), Buffer.of(0)]);
}

function shorts(...values: number[]): Buffer {
  const bytes = Buffer.alloc(2 * values.length);
  values.forEach((value, index) => void bytes.writeUInt16BE(value, 2 * index));
  return bytes;
}
