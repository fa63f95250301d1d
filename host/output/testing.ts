import type { OutputRoute } from '../../domain/records/output';
import type { Clock } from '../clock';
import type { HostOptions } from '../host';
import { createLight } from './light';
import type { OpenUdpSocket, UdpSocketOptions } from './udp-socket';

// For tests: time that moves only when it is told to, and a network in memory.

export class TestClock implements Clock {
  private time = 0;
  private readonly waiting = new Set<{ at: number; run: () => void }>();

  now = () => this.time;

  after = (milliseconds: number, run: () => void) => {
    const entry = { at: this.time + milliseconds, run };
    this.waiting.add(entry);
    return () => void this.waiting.delete(entry);
  };

  /** Lets time pass, and everything that was waiting for it run to where it waits again. */
  async advance(milliseconds: number): Promise<void> {
    const end = this.time + milliseconds;
    for (;;) {
      await settle();
      const [next] = [...this.waiting].filter(({ at }) => at <= end).sort((a, b) => a.at - b.at);
      if (!next) break;
      this.waiting.delete(next);
      this.time = next.at;
      next.run();
    }
    this.time = end;
  }
}

export function settle(): Promise<void> {
  return new Promise((resolve) => setImmediate(resolve));
}

interface SentPacket {
  bytes: Buffer;
  /** "address:port". */
  to: string;
  /** Whether its socket is allowed to send to everybody. */
  broadcast: boolean;
}

export class TestNetwork {
  readonly packets: SentPacket[] = [];
  readonly opened: { options: UdpSocketOptions; closed: boolean }[] = [];
  /** May delay a packet, or refuse it by throwing. */
  deliver: (address: string) => unknown = () => {};

  readonly open: OpenUdpSocket = async (options = {}) => {
    const socket = { options, closed: false };
    this.opened.push(socket);
    return {
      port: options.port || 50_000 + this.opened.length,
      send: async (bytes, port, address) => {
        await this.deliver(address);
        this.packets.push({
          bytes: Buffer.from(bytes),
          to: `${address}:${port}`,
          broadcast: options.broadcast ?? false,
        });
      },
      close: () => {
        socket.closed = true;
      },
    };
  };

  /** What a whole host needs. */
  forHost(): Pick<HostOptions, 'light' | 'connectLight' | 'openSocket'> {
    const serialPorts = { list: async () => [], open: () => Promise.reject(new Error()) };
    return { light: createLight({ openSocket: this.open, serialPorts }), connectLight() {}, openSocket: this.open };
  }

  openSockets(): number {
    return this.opened.filter(({ closed }) => !closed).length;
  }
}

export function testRoute(fields: Partial<OutputRoute>): OutputRoute {
  return {
    id: 'route',
    name: 'Route',
    protocol: 'artnet',
    enabled: true,
    networkInterface: 'default',
    universe: 1,
    net: 0,
    subnet: 0,
    broadcast: false,
    multicast: false,
    priority: 100,
    state: 'active',
    ...fields,
  };
}

export function testFrame(universe: number, ...levels: number[]) {
  const channels = new Uint8Array(512);
  channels.set(levels);
  return { universe, channels };
}
