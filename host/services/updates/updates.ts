import { join } from 'node:path';
import { events } from '../../bridge/channels';
import type { RequestHandlers } from '../../bridge/requests';
import type { RuntimeShutdown } from '../../runtime-shutdown';
import { APPLICATION_VERSION, isProductionBuild, MAKER_SERVICES } from '../../settings/build';
import type { Shell } from '../../shell/types';
import type { Windows } from '../../windows/windows';
import { safeFetch } from '../safe-fetch';
import { FeedUpdates } from './feed-updates';
import { UpdateManager } from './manager';
import { createMenuCheck } from './menu-check';
import { updatePlatform } from './service';

export interface UpdatesOptions {
  shell: Shell;
  windows: Windows;
  shutdown: RuntimeShutdown;
  userData: string;
  /** Asks about unsaved changes and then stops everything that runs; false when the operator wants to stay. */
  prepareToEnd(): Promise<boolean>;
  end(): Promise<void>;
  /** Runs these commands one after the other once the application has ended, then starts it again. */
  runAfterExit(...commands: string[][]): Promise<void>;
}

/** Newer versions of the console, as Settings and the menu offer them. */
export function createUpdates(options: UpdatesOptions) {
  const { shell, windows, shutdown, userData, prepareToEnd, end, runAfterExit } = options;
  const { updateFeed, updateKey, updates: serviceAddress } = MAKER_SERVICES;
  const facility = new FeedUpdates({
    feedAddress: process.env.KESTRANE_UPDATE_FEED_URL || updateFeed,
    platform: updatePlatform(),
    version: APPLICATION_VERSION,
    publicKey: updateKey,
    folder: join(userData, 'updates'),
    fetch: safeFetch,
    runAfterExit,
  });
  shutdown.add(() => facility.cancel());
  const manager = new UpdateManager({
    version: APPLICATION_VERSION,
    isPackaged: isProductionBuild(),
    serviceAddress,
    facility,
    tell: (state) => windows.sendToAll(events.onUpdateEvent.channel, state),
    prepareInstall: prepareToEnd,
    // The window first gets its answer.
    quit: () => void setTimeout(end, 200),
    startAnew: async (reason) => {
      await shell
        .showMessageBox(windows.focusedOrPrimary(), {
          type: 'error',
          title: 'Update Installation Failed',
          message: reason,
          detail: 'Kestrane now starts again without the update.',
          buttons: ['OK'],
        })
        .catch(() => {});
      await runAfterExit().catch((error) => console.error('Kestrane could not start itself again:', error));
      await end();
    },
  });
  const menuCheck = createMenuCheck({
    shell,
    manager,
    version: APPLICATION_VERSION,
    owner: () => windows.focusedOrPrimary(),
  });

  const requests = {
    checkForUpdates: () => manager.check(),
    downloadUpdate: () => manager.download(),
    installUpdate: () => manager.install(),
  } satisfies Partial<RequestHandlers>;

  return {
    requests,
    /** Absent when the build names no update service. */
    checkFromMenu: serviceAddress
      ? () => void menuCheck().catch((error) => console.warn('Could not check for updates:', error))
      : undefined,
  };
}
