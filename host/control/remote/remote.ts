import { join } from 'node:path';
import { asObject } from '../../../domain/core/read';
import { events, type MavrinConfig } from '../../bridge/channels';
import type { RequestHandlers } from '../../bridge/requests';
import { FileQueue } from '../../files';
import { listNetworkInterfaces } from '../../output/network-interfaces';
import type { RuntimeShutdown } from '../../runtime-shutdown';
import { APPLICATION_NAME } from '../../settings/build';
import type { SecureStorage } from '../../shell/types';
import type { Windows } from '../../windows/windows';
import type { PhoneDeskOptions } from './desk';
import { DeviceFile } from './device-file';
import { createMavrinServer } from './server';

interface RemoteOptions
  extends Pick<PhoneDeskOptions, 'pageFolder' | 'clock' | 'listen'>,
    Partial<Pick<PhoneDeskOptions, 'listNetworkInterfaces' | 'readMedia'>> {
  userData: string;
  windows: Pick<Windows, 'primary'>;
  shutdown: Pick<RuntimeShutdown, 'add'>;
  secureStorage(): Promise<SecureStorage>;
}

/** The phone remote. The primary window decides whether it runs, and does what phones ask for. */
export function createRemote({ userData, windows, shutdown, secureStorage, ...options }: RemoteOptions) {
  const file = new DeviceFile(join(userData, 'mavrin-devices.json'), secureStorage);
  const server = createMavrinServer({
    listNetworkInterfaces,
    ...options,
    appName: APPLICATION_NAME,
    sendToRenderer: (event) => windows.primary()?.send(events.onMavrinEvent.channel, event),
    devices: file.read(),
    storeDevices: (devices) => file.write(devices),
  });

  const queue = new FileQueue();
  const inTurn = <Result>(job: () => Promise<Result>) => queue.run('server', job);
  shutdown.add(async () => {
    await inTurn(server.close);
    await file.written;
  });

  let hasTokens = false;

  async function configure(config: MavrinConfig) {
    if (config.enabled && !hasTokens) {
      server.restoreTokens(await file.readTokens());
      hasTokens = true;
    }
    return server.configure(config);
  }

  const refused = () => ({ status: server.status().status });

  const requests = {
    getMavrinStatus: () => server.status(),
    configureMavrin: { refused, serve: (_, config) => inTurn(() => configure(asObject(config))) },
    updateMavrinState: (_, state) => {
      server.updateState(state);
      return { ok: true };
    },
    approveMavrinDevice: { refused, serve: (_, id, permission) => server.approveDevice(id, permission) },
    forgetMavrinDevice: { refused, serve: (_, id) => server.forgetDevice(id) },
    disconnectMavrinDevice: { refused, serve: (_, id) => server.disconnectDevice(id) },
    refreshMavrinPairing: { refused, serve: () => server.refreshPairing() },
  } satisfies Partial<RequestHandlers>;

  return { requests };
}
