import { join } from 'node:path';
import { asObject } from '../../../domain/core/read';
import { events, type OscMessage } from '../../bridge/channels';
import type { RequestHandlers } from '../../bridge/requests';
import { explain, FileQueue } from '../../files';
import type { OpenUdpSocket } from '../../output/udp-socket';
import type { RuntimeShutdown } from '../../runtime-shutdown';
import { savePrivateConfig } from '../../settings/json-config';
import { loadServiceSettings, oscDefaults } from '../../settings/service-settings';
import type { Windows } from '../../windows/windows';
import { explainPort, portOr } from '../port';
import { createOscServer } from './osc-server';

export interface OscOptions {
  userData: string;
  windows: Pick<Windows, 'primary'>;
  shutdown: Pick<RuntimeShutdown, 'add'>;
  openSocket: OpenUdpSocket;
}

/** The OSC server with its settings file. What it receives goes to the primary window, which knows what it moves. */
export function createOsc({ userData, windows, shutdown, openSocket }: OscOptions) {
  const file = join(userData, 'osc.json');
  let config = loadServiceSettings(userData).osc;
  const engine = new HeardMessages();
  const server = createOscServer(
    (message) => {
      windows.primary()?.send(events.onOscMessage.channel, message);
      engine.add(message);
    },
    { openSocket },
  );

  // Each change with its file and its sockets, and the end after the last one.
  const queue = new FileQueue();
  const inTurn = <Result>(job: () => Promise<Result>) => queue.run(file, job);
  shutdown.add(() => inTurn(server.stop));

  async function handleConfigureOsc(request: unknown) {
    const wanted = { ...config, ...asObject(request) };
    const next = {
      enabled: Boolean(wanted.enabled),
      port: portOr(wanted.port, oscDefaults.port),
      queryPort: portOr(wanted.queryPort, oscDefaults.queryPort),
      lanEnabled: Boolean(wanted.lanEnabled),
      oscQueryEnabled: Boolean(wanted.oscQueryEnabled),
      oscQueryBroadcast: Boolean(wanted.oscQueryBroadcast),
    };
    await savePrivateConfig(file, next).catch((error) => {
      throw new Error(explain(error), { cause: error });
    });
    config = next;
    return server.configure(next);
  }

  const requests = {
    getOscStatus: () => ({ ok: true, status: server.status() }),
    hearOsc: async () => ({ ok: true, messages: await engine.next() }),
    setOscMappings: (_, mappings) => {
      server.setMappings(mappings);
      return { ok: true };
    },
    configureOsc: {
      refused: () => ({ status: server.status() }),
      serve: (_, request) =>
        inTurn(() => handleConfigureOsc(request)).catch((error) => ({
          ok: false as const,
          status: server.status(),
          error: explainPort(error),
        })),
    },
  } satisfies Partial<RequestHandlers>;

  return {
    requests,
    /** As the file says, without being waited for. */
    start(): void {
      inTurn(() => server.configure(config)).catch((error) => console.warn('Could not start the OSC server:', error));
    },
  };
}

/** What nobody has asked for within this time would move faders back. */
const PATIENCE_MS = 100;

/** What the engine hears beside the page. It always has some questions open, so that no answer has to wait for one. */
class HeardMessages {
  private messages: OscMessage[] = [];
  private lastAt = 0;
  private isDue = false;
  private readonly questions: ((messages: OscMessage[]) => void)[] = [];

  add(message: OscMessage): void {
    this.forgetOld();
    this.messages.push(message);
    this.lastAt = performance.now();
    this.answerSoon();
  }

  next(): Promise<OscMessage[]> {
    this.forgetOld();
    if (this.messages.length > 0) this.answerSoon();
    return new Promise((resolve) => this.questions.push(resolve));
  }

  private forgetOld(): void {
    if (performance.now() - this.lastAt > PATIENCE_MS) this.messages = [];
  }

  private answerSoon(): void {
    if (this.isDue) return;
    this.isDue = true;
    // Together with what has come in the same moment.
    setImmediate(() => {
      this.isDue = false;
      const answer = this.questions.shift();
      if (answer) answer(this.messages.splice(0));
    });
  }
}
