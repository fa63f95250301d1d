import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { DocumentThread } from './documents/document-thread';
import { explain } from './files';
import { type Host, startHost } from './host';
import { keepRunning } from './keep-running';
import { LightProcess } from './output/light-process';
import { loadSourceId } from './output/source-id';
import { systemSockets } from './output/system-sockets';
import { APPLICATION_NAME, developmentPages } from './settings/build';
import { defaultUserData } from './settings/folders';
import { lockSingleInstance, startShell } from './shell';

// The application's process: `main.js [--headless] [--user-data FOLDER]`, beside the built pages in `site`.

const { values: options } = parseArgs({
  options: { headless: { type: 'boolean', default: false }, 'user-data': { type: 'string' } },
});
const userData = resolve(options['user-data'] ?? defaultUserData());
process.title = APPLICATION_NAME;

keepRunning();

let host: Host | undefined;
const lock = await lockSingleInstance(userData, () => {
  if (host?.isEnding) return 'ending';
  host?.comeForward().catch((error) => console.warn('Could not come forward:', error));
  return 'here';
}).catch((error) => {
  console.error(`Kestrane can not work in the folder ${userData}: ${explain(error)}`);
  process.exit(1);
});
if (!lock) {
  console.log('Kestrane is running already.');
  process.exit(0);
}

for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
  process.once(signal, () => {
    setTimeout(() => process.exit(1), 10_000).unref();
    if (host) host.end();
    else process.exit(0);
  });
}

const thread = new DocumentThread(new URL('./document-worker.js', import.meta.url), userData);
const lightProcess = new LightProcess(
  fileURLToPath(new URL('./light-worker.js', import.meta.url)),
  await loadSourceId(join(userData, 'sacn-source.json')),
);
try {
  host = await startHost({
    userData,
    site: developmentPages() ?? fileURLToPath(new URL('./site', import.meta.url)),
    remotePage: fileURLToPath(new URL('./remote', import.meta.url)),
    headless: options.headless,
    startShell,
    documents: thread.documents,
    onDocumentsLost: (listener) => {
      thread.onLost = listener;
    },
    light: lightProcess.light,
    connectLight: (connection) => lightProcess.connect(connection),
    openSocket: systemSockets().openSocket,
    exit: async (code) => {
      await thread.close();
      process.exit(code);
    },
  });
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
