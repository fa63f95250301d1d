import { shownName } from '../../domain/show-file/file-name';
import { followActiveView } from '../app/active-view';
import type { App } from '../app/app';
import { autosave } from '../app/files/autosave';
import {
  adoptImportedTypes,
  keepFixtureLibrary,
  loadFixtureLibrary,
  takeSharedTypes,
} from '../app/files/fixture-library';
import { checkRecovery } from '../app/files/recovery';
import { keepShowPath } from '../app/files/show-path';
import { storedForm } from '../app/files/stored-form';
import { keepSettings } from '../app/keep-settings';
import { goOnFromLastLight } from '../app/output/go-on';
import { startOutput } from '../app/output/start-output';
import { followPreferences } from '../app/preferences';
import { watch } from '../app/store';
import { keepNumbersApart } from '../app/sync/keep-numbers-apart';
import { followWindowChrome } from '../app/window-chrome';
import { restoreWindowCount } from '../app/window-count';
import { serveActions } from '../commands/actions/relay';
import { startControllers } from '../commands/control/start';
import { followMissingTypes } from '../commands/fixture-types/missing-types';
import { refreshOlderImports } from '../commands/fixture-types/older-imports';
import { endAbandonedFixtureMacros } from '../commands/macros/fixture-macros';
import { endLostFlashes } from '../commands/playback/flashes';
import { followShowIdentity } from '../commands/playback/release';
import { startRemote } from '../commands/remote/start';
import { startWatchers } from '../commands/watchers/watchers';
import { followSpeech } from '../commands/words/speech';

/** A part of the start. It answers with the way to stop what it began, if that goes on. */
type Step = (app: App) => (() => void) | undefined;

/** In this order. Answers of the host come later, each guarded by what it needs. */
const steps: Step[] = [
  goOnFromLastLight,
  startOutput,
  startWatchers,
  keepSettings,
  followWindowChrome,
  followPreferences,
  followPanelWindow,
  answerPrepareToClose,
  (app) => app.bridge?.onHostStatus((text) => app.status.say(text)),
  followShowIdentity,
  checkRecovery,
  keepShowPath,
  (app) => app.sync.start(),
  keepNumbersApart,
  restoreWindowCount,
  loadLibraryOnce,
  keepFixtureLibrary,
  adoptImportedTypes,
  takeSharedTypes,
  followMissingTypes,
  refreshOlderImports,
  endAbandonedFixtureMacros,
  endLostFlashes,
  followActiveView,
  autosave,
  serveActions,
  startControllers,
  startRemote,
  followSpeech,
];

/** Begins everything that a window does by itself. One part that fails does not keep the others from running. */
export function startApp(app: App): () => void {
  const stops = steps.map((step) => {
    try {
      return step(app);
    } catch (error) {
      console.error('A part of the console did not start:', error);
      return undefined;
    }
  });
  return () => {
    for (const stop of stops) stop?.();
  };
}

/** The window is worth looking at: whatever picture stood in its place may go. */
export function isStarted(app: App): boolean {
  const { context, sharedStateReady, fixtureLibraryLoaded, recoveryCheckDone } = app.window.getState();
  const isAsking = app.dialogs.getState().recovery?.mode === 'startup';
  return context !== null && sharedStateReady && fixtureLibraryLoaded && (recoveryCheckDone || isAsking);
}

/** A cue list that was chosen in the tracking sheet's own window is chosen here too. */
function followPanelWindow(app: App) {
  return app.bridge?.onPanelCueListSelected((selectedCueListId) => app.playback.setState({ selectedCueListId }));
}

/** Before it quits, the host asks for the show as it would be saved. */
function answerPrepareToClose(app: App) {
  return app.bridge?.onPrepareToClose(async () => {
    const { show, path } = app.show.getState();
    const showName = shownName(show.name, path);
    return { show: await app.showWriter.forHost(show, storedForm(app)), currentShowPath: path, showName };
  });
}

function loadLibraryOnce(app: App) {
  const load = () => {
    if (app.window.getState().context === null || began) return;
    began = true;
    loadFixtureLibrary(app);
  };
  let began = app.bridge === undefined;
  load();
  return watch(app.window, ({ context }) => context, load);
}
