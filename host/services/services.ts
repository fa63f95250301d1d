/*
 * Builds the host's services once and returns the table of handlers through which windows reach
 * them. The handlers are thin: they choose the window that owns a dialog and pass the work to the
 * modules for printing, audio, speech, accounts and updates. Song paths go through one shared
 * `SongServers`, so an import and a later load agree on which servers are known. What depends on
 * the current window is looked up at the time of a call, because windows come and go.
 */
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { events } from '../bridge/channels';
import type { RequestHandlers } from '../bridge/requests';
import type { Documents } from '../documents/document-thread';
import { APPLICATION_VERSION, GDTF_SHARE_ADDRESS, isProductionBuild, MAKER_SERVICES } from '../settings/build';
import { loadServiceSettings } from '../settings/service-settings';
import type { ShellWindow } from '../shell/types';
import { aiServiceRequests } from './ai-service';
import { importAudioAsset, loadAudioAsset, offerAudioAsset } from './audio-assets';
import { inspectAudioInputChannels } from './audio-inputs';
import { exportMidiMappings, importMidiMappings } from './controller-mappings';
import { openEmbeddedMedia } from './embedded-media';
import { createGdtfShareClient } from './gdtf-share';
import { gdtfShareRequests } from './gdtf-share-requests';
import { exportHtmlPdf, printHtmlDocument } from './printing';
import { SongServers } from './song-servers';
import { SpeechRecognition } from './speech';
import { runAfterExit } from './updates/installers';
import { createUpdates, type UpdatesOptions } from './updates/updates';
import { createUsageTelemetry, type UsageEvent } from './usage-telemetry';

/**
 * `runAfterExit` is left out because `createServices` supplies it itself.
 */
interface ServicesOptions extends Omit<UpdatesOptions, 'runAfterExit'> {
  documents: Documents;
}

/** Beside the built host: helper programs in `bin/`, and the program that outlives it. */
const BUILT = import.meta.dirname;

/** What a window asks of the machine besides shows and light: printing, files, helper programs, updates. */
export function createServices(options: ServicesOptions) {
  const { shell, windows, documents, shutdown, userData } = options;
  const maker = MAKER_SERVICES;
  // A sender that is no longer among the windows cannot own a dialog, so the primary window takes
  // its place.
  const ownerFor = (sender: ShellWindow) => (windows.has(sender) ? sender : windows.primary());

  // Events go to the primary window, whichever window started the recognition, and are dropped
  // while there is none.
  const speech = new SpeechRecognition(join(BUILT, 'bin', 'kestrane-speech'), (event) =>
    windows.primary()?.send(events.onSpeechEvent.channel, event),
  );
  shutdown.addImmediate('Failed to stop speech process:', () => speech.kill());

  const usageAddress = isProductionBuild() ? maker.usage.production : maker.usage.development;
  // Without an address there is no client, and `recordUsage` below then does nothing.
  const usage = usageAddress
    ? createUsageTelemetry({ userData, appVersion: APPLICATION_VERSION, baseAddress: usageAddress })
    : null;

  const updates = createUpdates({
    ...options,
    // The commands are handed to a separate program, since this process will be gone when they
    // run.
    runAfterExit: (...commands) => runAfterExit(join(BUILT, 'after-exit-worker.js'), commands),
  });

  const songServers = new SongServers({ shell, userData, owner: () => windows.focusedOrPrimary() });
  const serviceSettings = loadServiceSettings(userData);
  const aiService = aiServiceRequests({
    stored: serviceSettings.macroAi,
    userData,
    secureStorage: () => shell.secureStorage(),
  });
  const gdtfShare = gdtfShareRequests({
    client: createGdtfShareClient({ baseAddress: process.env.KESTRANE_GDTF_SHARE_URL || GDTF_SHARE_ADDRESS }),
    stored: serviceSettings.gdtfShare,
    userData,
    secureStorage: () => shell.secureStorage(),
    onConnected: (sender) => windows.sendToAll(events.onGdtfShareConnected.channel, undefined, sender),
  });

  // `satisfies` checks the handlers against `RequestHandlers` but keeps their exact types, and
  // `Partial` lets this table answer just some of the requests. The groups spread in at the end
  // would replace a handler of the same name above them.
  const requests = {
    // Printing gets the asking window itself, without the fallback to the primary one that the PDF
    // export uses.
    printHtml: (sender, html, options) => printHtmlDocument(shell, sender, html, options),
    exportHtmlPdf: (sender, html, options) =>
      exportHtmlPdf(
        { shell, writeFile: (path, bytes) => documents.exportFile(path, bytes, undefined) },
        ownerFor(sender),
        html,
        options,
      ),

    importAudioAsset: async (sender, mode) => {
      const audioAssetDirectory = join(userData, 'audio-assets');
      const imported = await importAudioAsset({ shell, audioAssetDirectory }, ownerFor(sender), mode);
      // Awaited before the answer, so that loading this path next raises no question. A path
      // without a server, such as `C:\Songs\a.wav`, is ignored.
      if (imported.ok) await songServers.trust(imported.path);
      return imported;
    },
    // The read is passed as a function, because even looking for the file contacts the server. It
    // runs only if the path names no server, or one that is known or has just been allowed.
    loadAudioAsset: (_, path) => songServers.look(path, () => loadAudioAsset(path)),
    offerAudioAsset: (_, path) => songServers.look(path, () => offerAudioAsset(shell, path)),
    openEmbeddedMedia: (_, request) =>
      openEmbeddedMedia(
        { folder: join(tmpdir(), 'kestrane-media'), openFile: (path) => shell.openExternal(path) },
        request,
      ),
    inspectAudioInputChannels: () => inspectAudioInputChannels(join(BUILT, 'bin', 'kestrane-audio-devices')),
    startSpeechRecognition: () => speech.start(),
    stopSpeechRecognition: () => {
      speech.stop();
      return { ok: true };
    },

    // Both mapping dialogs belong to the primary window, whoever asks, so the sender is not used.
    exportMidiMappings: (_, mappings) => exportMidiMappings(shell, windows.primary(), mappings),
    importMidiMappings: () => importMidiMappings(shell, windows.primary()),

    ...gdtfShare,
    ...aiService,

    ...updates.requests,
  } satisfies Partial<RequestHandlers>;

  return {
    requests,
    checkForUpdates: updates.checkFromMenu,
    /** Never fails, and waits for the network no longer than the limit. */
    recordUsage: async (event: UsageEvent['eventType'], timeLimit?: number): Promise<void> => {
      await usage?.recordAndFlush(event, timeLimit);
    },
  };
}
