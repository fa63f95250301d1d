import { type ChildProcess, fork } from 'node:child_process';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished } from 'vitest';
import type { RelayAnswer } from '../host/shell/test-relay';
import { Page } from './page';

// The whole application as its users start it, in a browser without a display.

export interface ApplicationOptions {
  /** A folder that outlives this run; otherwise a new one. */
  userData?: string;
  arguments?: string[];
  environment?: Record<string, string>;
}

/** Starts the application and ends it with the test. */
export async function startApplication(options: ApplicationOptions = {}): Promise<Application> {
  const application = new Application(options);
  onTestFinished(async () => void (await application.end()));
  return application;
}

export function temporaryFolder(): string {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrane-test-'));
  // The browser of a host that was killed may still be writing.
  const remove = () => rmSync(folder, { recursive: true, force: true });
  onTestFinished(() => expect.poll(remove).toBeUndefined());
  return folder;
}

export class Application {
  readonly userData: string;
  readonly process: ChildProcess;
  readonly ended: Promise<number | null>;
  /** What it wrote to the terminal. */
  log = '';
  private readonly waiting = new Map<number, (answer: RelayAnswer) => void>();
  private lastId = 0;

  constructor(options: ApplicationOptions) {
    // It sends light at once, and that must not reach a real stage.
    if (!process.env.KESTRANE_OWN_NETWORK) throw new Error('Tests of the application run with "npm test" only.');
    this.userData = options.userData ?? temporaryFolder();
    const args = ['--headless', '--user-data', this.userData, ...(options.arguments ?? [])];
    this.process = fork('build/host/main.js', args, {
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
      execArgv: [],
      env: { ...process.env, KESTRANE_TEST_RELAY: '1', ...options.environment },
    });
    for (const output of [this.process.stdout, this.process.stderr]) {
      output?.on('data', (text) => {
        this.log += text;
      });
    }
    this.process.on('message', (answer: RelayAnswer) => {
      this.waiting.get(answer.id)?.(answer);
      this.waiting.delete(answer.id);
    });
    this.ended = once(this.process, 'exit').then(([code]) => {
      for (const answer of this.waiting.values()) answer({ id: 0, error: `The application has ended:\n${this.log}` });
      return code;
    });
  }

  /** The browser's own protocol, with the browser or with the page of a window. */
  async send<Result>(method: string, params: object = {}, windowId?: string): Promise<Result> {
    const id = ++this.lastId;
    const answer = await new Promise<RelayAnswer>((resolve) => {
      this.waiting.set(id, resolve);
      this.process.send({ id, windowId, method, params }, (error) => {
        if (error) resolve({ id, error: `The application has ended: ${error.message}` });
      });
    });
    if (answer.error !== undefined) throw new Error(answer.error);
    return answer.result as Result;
  }

  /** The ids of the windows on the screen. */
  windows(): Promise<string[]> {
    return this.send('windows');
  }

  async untilWindows(...ids: string[]): Promise<void> {
    await expect.poll(() => this.windows(), { timeout: 20_000 }).toEqual(ids);
  }

  /** Waits until the window is on the screen. */
  async window(id = 'window-1'): Promise<Page> {
    await expect
      .poll(() => this.windows(), { timeout: 20_000 })
      .toContain(id)
      .catch((error) => {
        console.log(`The application said:\n${this.log}`);
        throw error;
      });
    return new Page((method, params) => this.send(method, params, id));
  }

  async end(signal: NodeJS.Signals = 'SIGTERM'): Promise<number | null> {
    if (this.process.exitCode === null) this.process.kill(signal);
    // The last autosave of a large show takes its time on a busy computer.
    const code = await Promise.race([this.ended, pause(30_000, 'late' as const, { ref: false })]);
    if (code !== 'late') return code;
    this.process.kill('SIGKILL');
    throw new Error(`The application did not end:\n${this.log}`);
  }
}

/**
 * Collects the packets sent to a port of this computer. Tests run side by side: one that sends to an address of its own,
 * such as 127.0.0.21, hears no other.
 */
export async function collectPackets(port: number, address = '127.0.0.1'): Promise<Buffer[]> {
  const packets: Buffer[] = [];
  const socket = createSocket({ type: 'udp4', reuseAddr: true });
  socket.on('message', (packet) => packets.push(packet));
  socket.bind(port, address);
  await once(socket, 'listening');
  onTestFinished(() => void socket.close());
  return packets;
}
