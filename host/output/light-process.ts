import { type ChildProcess, fork } from 'node:child_process';
import type { DmxConfig } from '../bridge/channels';
import { type Answer, type Call, RemoteCalls } from '../remote-calls';
import type { PageConnection, UpgradeRequest } from '../shell/start';
import type { Light } from './light';

/** What the process is told: a call, or that the connection of a page comes with the message. */
export type LightMessage = Call | { request: UpgradeRequest; head: Uint8Array };

/** After so many seconds without a sign of life the process is ended: a device or its driver holds it up. */
const LONGEST_SILENCE = 3;

/**
 * The light has a process of its own: whatever the host is doing with a large show, frames leave on time. When that
 * process dies or hangs, the next call or connection starts another, and the page connects to it again by itself.
 */
export class LightProcess {
  private child: ChildProcess | null = null;
  private config: Partial<DmxConfig> = {};
  private readonly calls = new RemoteCalls<Light>((call) => {
    if (call.method === 'configure') Object.assign(this.config, call.args[0]);
    this.tell(call);
  });
  readonly light = this.calls.remote;

  constructor(
    private readonly entry: string,
    /** What sACN receivers know this installation by, in hexadecimal digits. */
    private readonly sourceId = '',
  ) {}

  /** Takes over the connection of the page that sends the light. */
  connect({ request, head, socket }: PageConnection): void {
    this.tell({ request, head }, socket);
  }

  private tell(message: LightMessage, socket?: PageConnection['socket']): void {
    this.child ??= this.start();
    this.child.send(message, socket);
  }

  private start(): ChildProcess {
    const child = fork(this.entry, [this.sourceId], { execArgv: [], serialization: 'advanced' });
    let silence = 0;
    const watch = () => {
      silence += 1;
      if (silence > LONGEST_SILENCE) child.kill('SIGKILL');
      else child.send({ id: 0, method: 'ping', args: [] } satisfies Call);
    };
    let timer: NodeJS.Timeout | undefined;
    child.on('message', (answer: Answer) => {
      // Its start may take longer.
      timer ??= setInterval(watch, 1000).unref();
      silence = 0;
      this.calls.receive(answer);
    });
    // What could not be sent is not answered: `close` says so. It also comes when no process could be started.
    child.on('error', (error) => console.error('The light output failed:', error));
    child.once('close', (code, signal) => {
      console.error('The light output ended unexpectedly:', signal ?? code);
      clearInterval(timer);
      this.child = null;
      this.calls.fail('The light output has ended');
    });
    child.send({ id: 0, method: 'configure', args: [this.config] } satisfies Call);
    return child;
  }
}
