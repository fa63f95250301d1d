import { join } from 'node:path';
import { asObject } from '../../../domain/core/read';
import { events } from '../../bridge/channels';
import type { RequestHandlers } from '../../bridge/requests';
import { explain, FileQueue } from '../../files';
import type { OpenUdpSocket } from '../../output/udp-socket';
import type { RuntimeShutdown } from '../../runtime-shutdown';
import { savePrivateConfig } from '../../settings/json-config';
import { loadServiceSettings, oscDefaults } from '../../settings/service-settings';
import type { Windows } from '../../windows/windows';
import { explainPort, portOr } from '../port';
import { HeardMessages } from './heard-messages';
import { createOscServer } from './osc-server';

interface OscOptions {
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
