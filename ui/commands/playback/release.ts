import { dark } from '../../../domain/playback/handles';
import { heldCueList, stopCueList } from '../../../domain/playback/levels';
import type { App } from '../../app/app';
import { stopAllMotion, stopMotion } from '../../app/motion';
import { watch } from '../../app/store';
import { openedShow } from '../../app/stores/show';
import { recordMacroAction } from '../actions/recording';
import { pauseAudioOfStoppedLists } from './audio';
import { linkPlaybackExecutor } from './executor-links';
import { changePlayback } from './faders';
import { findPlayback, setPlaybackRuntimeLevel } from './levels';

/** Takes a playback off the stage at once, and with it its cue list unless that is still played elsewhere. */
export function releasePlayback(app: App, playbackId: string, { preserveCueList = false } = {}): void {
  if (!findPlayback(app, playbackId)) return;
  const before = app.show.getState().show;
  stopMotion(app, playbackId);
  for (const channel of ['fader', 'flash'] as const) {
    linkPlaybackExecutor(app, playbackId, channel, 0);
    setPlaybackRuntimeLevel(app, playbackId, channel, 0);
  }
  changePlayback(app, playbackId, (playback, show, now) => {
    Object.assign(playback, dark);
    const cueList = preserveCueList ? undefined : heldCueList(show, playback);
    if (cueList) stopCueList(cueList, now);
  });
  pauseAudioOfStoppedLists(app, before);
  recordMacroAction(app, 'playback.release', { playbackId });
}

/**
 * A show that is opened starts with its own stored levels, and nothing of the last one goes on moving them, also when it is
 * the same show again. One that came from another window brings its live levels along.
 */
export function followShowIdentity(app: App): () => void {
  const stopWatching = watch(app.show, openedShow, () => {
    stopAllMotion(app);
    // Nobody has chosen one of its handles or lists yet, although most shows have the same.
    app.playback.setState({ selectedPlaybackId: null, selectedCueListId: null });
    if (app.show.getState().lastChange === 'received') return;
    app.playback.setState({ levels: {}, effectPhaseOffsets: {}, layerPhaseOffsets: {} });
  });
  return () => {
    stopWatching();
    stopAllMotion(app);
  };
}
