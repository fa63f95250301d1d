/*
 * Applies an edited draft to one playback as a single titled change of the show, then brings
 * running levels, audio and the status line in line with it. The show from before the change is
 * kept, because the level of the chosen master and the search for stopped lists both start from
 * it.
 */
import { resolveMasterLevel } from '../../../domain/engine/masters';
import { applyPlaybackDraft, type PlaybackDraft } from '../../../domain/playback/editing';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { pauseAudioOfStoppedLists } from './audio';
import { missingColour, missingLamps } from './dark-cues';
import { findPlayback, takeStoredLevels } from './levels';

/** Stores what the editor of a handle has made of it. */
export function savePlaybackDraft(app: App, playbackId: string, draft: PlaybackDraft): void {
  const before = app.show.getState().show;
  const now = app.clock.now();
  const masterLevel = resolveMasterLevel(before, draft.master.id ?? '', app.playback.getState().levels);
  let hasNewLevels = false;
  updateShow(
    app,
    (show) => {
      // The result leaves through an outer variable, so the steps below rely on updateShow having
      // run this callback when it returns.
      hasNewLevels = applyPlaybackDraft(show, playbackId, draft, now, masterLevel);
    },
    `Edit playback ${draft.handleNumber}`,
  );
  if (hasNewLevels) takeStoredLevels(app, [playbackId]);
  pauseAudioOfStoppedLists(app, before);
  const isMaster = draft.contents === 'master';
  const updated = isMaster ? `Updated ${draft.master.name.trim()}` : `Updated playback ${draft.handleNumber}`;
  const playback = findPlayback(app, playbackId);
  const missing = playback && (missingColour(app, playback) ?? missingLamps(app, playback));
  app.status.say(missing ? `${updated}. It ${missing}` : updated);
}
