import { MidiByteStreamParser } from './midi-bytes';
import type { TabletPlugin } from './plugin';

// A tablet's page has no MIDI of its own. This gives it one over the native app, in the shape that browsers offer, so
// that controller mapping need not know the difference.

interface PortRecord {
  id: string;
  type: string;
  name?: string;
  manufacturer?: string;
}

interface MidiClock {
  now(): number;
  after(milliseconds: number, run: () => void): () => void;
}

const pageClock: MidiClock = {
  now: () => performance.now(),
  after(milliseconds, run) {
    const timer = setTimeout(run, milliseconds);
    return () => clearTimeout(timer);
  },
};

/** Calls the handler that was assigned, then the listeners. */
class Notifier<Detail extends object> {
  private readonly listeners = new Map<string, Set<(event: Detail) => void>>();

  addEventListener(type: string, listener: (event: Detail) => void): void {
    const known = this.listeners.get(type) ?? new Set();
    this.listeners.set(type, known.add(listener));
  }

  removeEventListener(type: string, listener: (event: Detail) => void): void {
    this.listeners.get(type)?.delete(listener);
  }

  protected raise(type: string, handler: ((event: Detail) => void) | null, event: Detail): void {
    handler?.(event);
    for (const listener of [...(this.listeners.get(type) ?? [])]) listener(event);
  }
}

interface BridgeMidiMessage {
  data: Uint8Array;
  /** Milliseconds of the page's monotonic clock. */
  receivedTime: number;
}

class BridgeMidiPort extends Notifier<BridgeMidiMessage> {
  readonly version = '';
  state: 'connected' | 'disconnected' = 'connected';
  connection: 'open' | 'closed' = 'open';
  onmidimessage: ((event: BridgeMidiMessage) => void) | null = null;
  onstatechange: (() => void) | null = null;
  readonly id: string;
  private parser = new MidiByteStreamParser();
  private readonly pending = new Set<() => void>();
  private readonly plugin: TabletPlugin;
  private readonly clock: MidiClock;

  constructor(record: PortRecord, plugin: TabletPlugin, clock: MidiClock) {
    super();
    this.id = record.id;
    this.plugin = plugin;
    this.clock = clock;
    // Name, maker and whatever else the app tells about it.
    Object.assign(this, record, { version: this.version, state: this.state, connection: this.connection });
  }

  async open(): Promise<this> {
    this.connection = 'open';
    return this;
  }

  async close(): Promise<this> {
    this.connection = 'closed';
    this.clear();
    return this;
  }

  /** Takes back what was to be sent later. */
  clear(): void {
    for (const cancel of this.pending) cancel();
    this.pending.clear();
  }

  send(bytes: Iterable<number>, timestamp = 0): void {
    if (this.state !== 'connected') throw new Error('MIDI output is disconnected.');
    const data = [...bytes];
    if (!data.every((byte) => Number.isInteger(byte) && byte >= 0 && byte <= 255)) {
      throw new TypeError('Invalid MIDI bytes.');
    }
    const delay = timestamp - this.clock.now();
    const sendNow = () => void this.plugin.invoke({ channel: 'midi:send', args: [this.id, data] }).catch(() => {});
    if (delay <= 0) {
      sendNow();
      return;
    }
    const cancel = this.clock.after(delay, () => {
      this.pending.delete(cancel);
      sendNow();
    });
    this.pending.add(cancel);
  }

  receive(bytes: readonly number[]): void {
    if (this.connection === 'closed') return;
    for (const message of this.parser.push(bytes)) {
      const event = { data: Uint8Array.from(message), receivedTime: this.clock.now() };
      this.raise('midimessage', this.onmidimessage, event);
    }
  }

  disconnect(): void {
    this.state = 'disconnected';
    this.connection = 'closed';
    this.clear();
    this.parser = new MidiByteStreamParser();
  }
}

export class BridgeMidiAccess extends Notifier<object> {
  readonly inputs = new Map<string, BridgeMidiPort>();
  readonly outputs = new Map<string, BridgeMidiPort>();
  readonly sysexEnabled = false;
  onstatechange: ((event: object) => void) | null = null;
  private readonly plugin: TabletPlugin;
  private readonly clock: MidiClock;

  constructor(plugin: TabletPlugin, clock: MidiClock) {
    super();
    this.plugin = plugin;
    this.clock = clock;
  }

  /** `records` are all ports that there are now. */
  applyPorts(records: readonly PortRecord[]): void {
    const listed = new Set(records.map((record) => record.id));
    for (const ports of [this.inputs, this.outputs]) {
      for (const port of [...ports.values()]) {
        if (listed.has(port.id)) continue;
        port.disconnect();
        ports.delete(port.id);
      }
    }
    for (const record of records) {
      if (this.inputs.has(record.id) || this.outputs.has(record.id)) continue;
      const ports = record.type === 'input' ? this.inputs : this.outputs;
      ports.set(record.id, new BridgeMidiPort(record, this.plugin, this.clock));
    }
    this.raise('statechange', this.onstatechange, { type: 'statechange' });
  }
}

export async function createBridgeMidiAccess(plugin: TabletPlugin, clock = pageClock): Promise<BridgeMidiAccess> {
  const access = new BridgeMidiAccess(plugin, clock);
  plugin.addListener('event', ({ channel, payload }) => {
    const { ports, id, data } = (payload ?? {}) as { ports?: PortRecord[]; id?: string; data?: number[] };
    if (channel === 'midi:ports') access.applyPorts(ports ?? []);
    if (channel === 'midi:message') access.inputs.get(id ?? '')?.receive(data ?? []);
  });
  const answer = (await plugin.invoke({ channel: 'midi:connect', args: [] })) as {
    ok?: boolean;
    ports?: PortRecord[];
    error?: string;
  } | null;
  if (!answer?.ok) throw new Error(answer?.error || 'Could not connect MIDI.');
  access.applyPorts(answer.ports ?? []);
  return access;
}

/** Puts it in the place of the page's own request for MIDI. All who ask get the same access. */
export function installBridgeMidiAccess(plugin: TabletPlugin, page: { navigator: object } = window): void {
  let shared: Promise<BridgeMidiAccess> | undefined;
  const requestMIDIAccess = async (options?: { sysex?: boolean }) => {
    if (options?.sysex) throw new Error('System-exclusive MIDI access is not enabled.');
    shared ??= createBridgeMidiAccess(plugin).catch((error: unknown) => {
      shared = undefined;
      throw error;
    });
    return shared;
  };
  Object.defineProperty(page.navigator, 'requestMIDIAccess', { value: requestMIDIAccess, configurable: true });
}
