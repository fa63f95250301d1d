/*
 * Connects the HTTP server for other programs with the shared state, the primary window and the
 * stored settings. Reads go from the server to the shared state, while actions go through the
 * relay, which finds the primary window, and come back by request id. The settings in force live
 * in `config`, which is replaced after its file is written. Starting, configuring and stopping
 * share one queue, so that none of them meets the server halfway through another.
 */
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { asObject, asText, flagOr } from '../../../domain/core/read';
import type { RequestHandlers } from '../../bridge/requests';
import { systemClock } from '../../clock';
import type { SharedState } from '../../documents/shared-state';
import { explain, FileQueue } from '../../files';
import type { RuntimeShutdown } from '../../runtime-shutdown';
import { savePrivateConfig } from '../../settings/json-config';
import { loadServiceSettings } from '../../settings/service-settings';
import type { Windows } from '../../windows/windows';
import { createActionRelay } from './action-relay';
import { type ControlApiServerOptions, createControlApiServer, portOf, tokenHash } from './server';

interface ControlApiOptions extends Pick<ControlApiServerOptions, 'clock' | 'listen'> {
  userData: string;
  windows: Pick<Windows, 'primary'>;
  sharedState: Pick<SharedState, 'encode' | 'encodeMacros' | 'onChange'>;
  shutdown: RuntimeShutdown;
}

/** The HTTP interface for other programs, with its settings in a file of its own. */
export function createControlApi(options: ControlApiOptions) {
  const { userData, windows, sharedState, shutdown, clock = systemClock, listen } = options;
  const file = join(userData, 'control-api.json');
  let config = loadServiceSettings(userData).controlApi;

  const relay = createActionRelay(() => windows.primary(), clock);
  const server = createControlApiServer({
    getState: () => sharedState.encode(),
    getMacros: () => sharedState.encodeMacros(),
    sendAction: relay.sendControlApiAction,
    clock,
    listen,
  });
  // There is room for one function here: whoever assigns another takes the event streams their
  // news.
  sharedState.onChange = server.updateState;

  const queue = new FileQueue();
  const inTurn = <Result>(job: () => Promise<Result>) => queue.run(file, job);
  // Stopping waits its turn too, else a configure still under way could open the server again
  // afterwards.
  shutdown.add(() => inTurn(server.stop));

  const requests = {
    getControlApiStatus: () => ({ ok: true, status: server.status() }),

    configureControlApi: {
      refused: () => ({ status: server.status() }),
      serve: (_, wanted) =>
        inTurn(async () => {
          // Fields that are left out fall back to `config`, so a window may send nothing but
          // `rotateToken`.
          const { enabled, port, lanEnabled, scopes, rotateToken } = asObject(wanted);
          // Only its hash stays here: the window shows the token once.
          let token: string | undefined;
          try {
            // A token is made on request, and also while no hash is stored. 32 random bytes become
            // 43 characters of base64url.
            const made = rotateToken || !config.tokenHash ? randomBytes(32).toString('base64url') : undefined;
            const next = {
              ...config,
              enabled: flagOr(enabled, config.enabled),
              port: portOf(port ?? config.port),
              lanEnabled: flagOr(lanEnabled, config.lanEnabled),
              tokenHash: made === undefined ? config.tokenHash : tokenHash(made),
              scopes: Array.isArray(scopes) ? scopes.map(asText) : config.scopes,
            };
            // Written before `config` changes: when this fails, the old settings stay in force and
            // the answer carries no token.
            await savePrivateConfig(file, next);
            config = next;
            // It counts from now on, also when the server can't start.
            token = made;
            return { ...(await server.configure(config)), token };
          } catch (error) {
            return { ok: false, status: server.status(), token, error: explain(error) };
          }
        }),
    },

    setControlApiCatalog: (_, catalog) => {
      server.setActionCatalog(catalog);
      return { ok: true };
    },
    completeControlApiAction: (_, requestId, result) =>
      relay.completeControlApiAction(requestId, result) ? { ok: true } : { ok: false },
  } satisfies Partial<RequestHandlers>;

  return {
    requests,
    /** Listens when the settings say so. */
    start(): void {
      // `config` is read when the turn comes, so a change that was queued earlier counts.
      inTurn(() => server.configure(config)).catch((error) => {
        console.warn('Could not start the Kestrane control API:', error);
      });
    },
  };
}
