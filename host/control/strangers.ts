import type { Duplex } from 'node:stream';

const MOST_STRANGERS = 64;

/** Lines on which nobody has proved anything yet. When there are more, the oldest is cut: strangers can't keep the crew out. */
export class Strangers {
  private readonly lines = new Set<Duplex>();
  private readonly expected = new WeakSet<Duplex>();

  meet(socket: Duplex): void {
    this.lines.add(socket);
    socket.on('close', () => this.lines.delete(socket));
    if (this.lines.size <= MOST_STRANGERS) return;
    const [oldest, ...others] = this.lines;
    const dropped = [oldest, ...others.slice(0, -1)].find((line) => line && !this.expected.has(line)) ?? oldest;
    dropped?.destroy();
  }

  /** It stays longer than the others. */
  expect(socket: Duplex): void {
    this.expected.add(socket);
  }

  accept(socket: Duplex): void {
    this.lines.delete(socket);
  }
}
