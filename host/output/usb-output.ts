import { messageOf } from '../../domain/core/text';
import { type Clock, wait } from '../clock';
import type { OpenSerialPort, SerialPorts, SerialSettings } from './serial-ports';

const OPEN_DMX_BAUD_RATE = 250_000;
const OPEN_DMX_DATA_BITS = 8;
const OPEN_DMX_STOP_BITS = 2;
const OPEN_DMX_BREAK_MS = 1;
const OPEN_DMX_MARK_AFTER_BREAK_MS = 1;
const OPEN_DMX_SLOT_BITS = 1 + OPEN_DMX_DATA_BITS + OPEN_DMX_STOP_BITS;
const OPEN_DMX_FRAME_BYTES = 513;
/** How long the bytes of a frame are on the line. */
const OPEN_DMX_FRAME_DATA_MS = Math.ceil((OPEN_DMX_FRAME_BYTES * OPEN_DMX_SLOT_BITS * 1000) / OPEN_DMX_BAUD_RATE) + 1;
/** An interface that takes nothing for so long has failed. */
const LONGEST_WRITE_MS = 1000;

const SETTINGS: SerialSettings = {
  baudRate: OPEN_DMX_BAUD_RATE,
  dataBits: OPEN_DMX_DATA_BITS,
  stopBits: OPEN_DMX_STOP_BITS,
  parity: 'none',
};

/** A start code of 0 and the channels. */
export function makeOpenDmxFrame(channels: Uint8Array): Uint8Array {
  const frame = new Uint8Array(OPEN_DMX_FRAME_BYTES);
  frame.set(channels.subarray(0, OPEN_DMX_FRAME_BYTES - 1), 1);
  return frame;
}

export interface UsbOutputOptions {
  serialPorts: SerialPorts;
  clock: Clock;
  /** From the start of a frame to the start of the next. */
  frameInterval: number;
  reconnectDelay: number;
}

/**
 * One Open DMX USB interface. It has no processor of its own, so its latest frame is sent again and again, at a pace of
 * its own, as long as it is routed.
 */
export class UsbOutput {
  /** Why the last frame failed; empty once one got through. */
  lastError = '';
  private active = false;
  private frame: Uint8Array | null = null;
  private port: OpenSerialPort | null = null;
  private cancelTimer: (() => void) | null = null;
  private sending: Promise<number> | null = null;
  private closing: Promise<void> | null = null;

  constructor(
    private readonly path: string,
    private readonly options: UsbOutputOptions,
  ) {}

  /** It goes on with the frame that it has. */
  start(): void {
    this.active = true;
    this.schedule(0);
  }

  take(frame: Uint8Array): void {
    this.frame = frame;
    this.schedule(0);
  }

  /** Done when nothing more happens on the port, and it is closed. */
  async stop(): Promise<void> {
    this.active = false;
    this.cancelTimer?.();
    this.cancelTimer = null;
    await this.sending;
    if (!this.active) await this.closePort();
  }

  private schedule(delay: number): void {
    if (!this.active || !this.frame || this.cancelTimer || this.sending) return;
    this.cancelTimer = this.options.clock.after(delay, async () => {
      this.cancelTimer = null;
      this.sending = this.sendFrame();
      const next = await this.sending;
      this.sending = null;
      this.schedule(next);
    });
  }

  /** Answers how long to wait for the next one. */
  private async sendFrame(): Promise<number> {
    const { clock, frameInterval, reconnectDelay } = this.options;
    const start = clock.now();
    try {
      const port = await this.openPort();
      await port.setBreak(true);
      await wait(clock, OPEN_DMX_BREAK_MS);
      await port.setBreak(false);
      await wait(clock, OPEN_DMX_MARK_AFTER_BREAK_MS);
      await this.write(port);
      await wait(clock, OPEN_DMX_FRAME_DATA_MS);
      this.lastError = '';
      return Math.max(0, frameInterval - (clock.now() - start));
    } catch (error) {
      this.lastError = messageOf(error);
      await this.closePort();
      return reconnectDelay;
    }
  }

  private async openPort(): Promise<OpenSerialPort> {
    await this.closing;
    this.port ??= await this.options.serialPorts.open(this.path, SETTINGS);
    return this.port;
  }

  private write(port: OpenSerialPort): Promise<void> {
    return new Promise((resolve, reject) => {
      const cancel = this.options.clock.after(LONGEST_WRITE_MS, () =>
        reject(new Error(`${this.path} takes no more data`)),
      );
      port
        .write(this.frame ?? new Uint8Array())
        .then(resolve, reject)
        .finally(cancel);
    });
  }

  private closePort(): Promise<void> {
    const { port } = this;
    if (port) {
      this.port = null;
      this.closing = port.close().catch(() => {});
    }
    return this.closing ?? Promise.resolve();
  }
}
