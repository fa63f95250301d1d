import { type ChildProcess, fork } from 'node:child_process';
import type { DmxConfig } from '../bridge/channels';
import { type Answer, type Call, RemoteCalls } from '../remote-calls';
import type { PageConnection, UpgradeRequest } from '../shell/start';
import type { Light } from './light';

/** What the process is told: a call, or that the connection of a page comes with the message. */
export type LightMessage = Call | { request: UpgradeRequest; head: Uint8Array };

/**
 * The light has a process of its own: whatever the host is doing with a large show, frames leave on time. When that
 * process dies, the next call or connection starts another, and the page connects to it again by itself.
 */
export class LightProcess {
  private child: ChildProcess | null = null;
  private config: Partial<DmxConfig> = {};
  private readonly calls = new RemoteCalls<Light>((call) => {
    if (call.method === 'configure') Object.assign(this.config, call.args[0]);
    this.tell(call);
  });
  readonly light = this.calls.remote;

  constructor(private readonly entry: string) {}

  /** Takes over the connection of the page that sends the light. */
  connect({ request, head, socket }: PageConnection): void {
    this.tell({ request, head }, socket);
  }

  private tell(message: LightMessage, socket?: PageConnection['socket']): void {
    this.child ??= this.start();
    this.child.send(message, socket);
  }

  private start(): ChildProcess {
    const child = fork(this.entry, [], { execArgv: [], serialization: 'advanced' });
    child.on('message', (answer: Answer) => this.calls.receive(answer));
    // What could not be sent is not answered: `exit` says so.
    child.on('error', (error) => console.error('The light output failed:', error));
    child.once('exit', (code, signal) => {
      console.error('The light output ended unexpectedly:', signal ?? code);
      this.child = null;
      this.calls.fail('The light output has ended');
    });
    child.send({ id: 0, method: 'configure', args: [this.config] } satisfies Call);
    return child;
  }
}
