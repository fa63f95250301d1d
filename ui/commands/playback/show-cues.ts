/*
 * Turns transport keys and edits of show cues into changes of the show, and says the result in the
 * status line. Transport commands go through `updateShowRuntime`, while creating, editing and
 * deleting go through `updateShow` with a label. An edit of a show cue that plays uses both: it is
 * paused as a runtime change first, then edited. The clock is read before each timed change and
 * handed to the domain functions.
 */
import { createId } from '../../../domain/core/ids';
import { normaliseShowCue, syncSongNamesWithCueLists } from '../../../domain/cues/show-cue-timeline';
import {
  applyShowCuePosition,
  armShowCueSong,
  goShowCueSong,
  pauseShowCue,
  type ShowCueStage,
  startShowCue,
  stopShowCue,
} from '../../../domain/cues/show-cues';
import type { ShowCue } from '../../../domain/records/cues';
import type { App } from '../../app/app';
import { updateShow, updateShowRuntime } from '../../app/show-changes';

export type ShowCueCommand = 'run' | 'pause' | 'stop' | 'go-song' | 'jump-song';

/**
 * The first three have no use for the song id. The two song functions take their arguments in this
 * same order and need no wrapper.
 */
const commands: Record<ShowCueCommand, (show: ShowCueStage, showCue: ShowCue, songId: string, now: number) => void> = {
  run: (show, showCue, _, now) => startShowCue(show, showCue, now),
  pause: (show, showCue, _, now) => pauseShowCue(show, showCue, now),
  stop: (show, showCue, _, now) => stopShowCue(show, showCue, now),
  'go-song': goShowCueSong,
  'jump-song': armShowCueSong,
};

/** Plays a show cue. The cue list of the song becomes the selected one. */
export function runShowCueCommand(app: App, showCueId: string, command: ShowCueCommand, songId = ''): void {
  const now = app.clock.now();
  updateShowRuntime(app, (show) => {
    const showCue = show.showCues.find(({ id }) => id === showCueId);
    if (showCue) commands[command](show, showCue, songId, now);
  });
  // Read again after the update, because `armedSongId` has to be the one the command left behind.
  // Without a matching song, as with the default empty id of run, pause and stop, the selection
  // stays as it is.
  const showCue = app.show.getState().show.showCues.find(({ id }) => id === showCueId);
  const song = showCue?.songs.find(({ id }) => id === songId);
  if (song) app.playback.setState({ selectedCueListId: song.cueListId });
  app.status.say(describe(command, song?.name, showCue?.armedSongId !== undefined));
}

function describe(command: ShowCueCommand, songName: string | undefined, isArmed: boolean): string {
  if (command === 'go-song') return `Manual Song: ${songName ?? ''}`;
  if (command !== 'jump-song') return `Show Cue ${command}`;
  return `Prepared ${songName ?? 'song'}${isArmed ? '; waiting for external timecode' : ''}`;
}

/** Answers with the id of the new show cue. */
export function createShowCue(app: App): string {
  const { showCues } = app.show.getState().show;
  const showCue = normaliseShowCue({ id: createId('show-cue') }, showCues.length);
  updateShow(app, (show) => show.showCues.push(showCue), 'Create Show Cue');
  return showCue.id;
}

/**
 * An edit stops the show cue where it stands, where it also stays when the edit is undone. One that doesn't play lights
 * nothing, whatever is changed in it.
 */
export function updateShowCue(app: App, showCueId: string, fields: Partial<ShowCue>): void {
  const now = app.clock.now();
  const before = app.show.getState().show.showCues.find(({ id }) => id === showCueId);
  // One that isn't running but still has an active song counts as well.
  const plays = before?.running || before?.activeSongId !== undefined;
  if (plays) {
    updateShowRuntime(app, (show) => {
      const showCue = show.showCues.find(({ id }) => id === showCueId);
      if (showCue) pauseShowCue(show, showCue, now);
    });
  }
  updateShow(
    app,
    (show) => {
      // The place serves twice: for normalising and for putting the edited cue back where it was.
      // An unknown id gives -1, so `showCue` is undefined and the edit ends there.
      const index = show.showCues.findIndex(({ id }) => id === showCueId);
      const showCue = show.showCues[index];
      if (!showCue) return;
      const songs = fields.songs
        ? syncSongNamesWithCueLists(showCue.songs, fields.songs, show.cueLists)
        : showCue.songs;
      // The order matters: `fields` win over the stored values, but `songs`, `id` and `running`
      // come after them, so that an edit can neither rename the id nor start the cue.
      const edited = normaliseShowCue({ ...showCue, ...fields, songs, id: showCueId, running: false }, index);
      show.showCues[index] = edited;
      // The mode is that of the edited cue, so one just switched to timecode is placed too. The
      // stage then matches the edited songs at the position it has kept.
      if (plays && edited.playbackMode === 'timecode') applyShowCuePosition(show, edited, edited.position, now);
    },
    'Edit Show Cue',
  );
  if (before?.running) app.status.say(describe('pause', undefined, false));
}

export function deleteShowCue(app: App, showCueId: string): void {
  const now = app.clock.now();
  updateShow(
    app,
    (show) => {
      const showCue = show.showCues.find(({ id }) => id === showCueId);
      // Stopped before the filter and within the same change, while its record is still there to
      // tell what it plays.
      if (showCue) stopShowCue(show, showCue, now);
      show.showCues = show.showCues.filter(({ id }) => id !== showCueId);
    },
    'Delete Show Cue',
  );
  app.status.say('Deleted Show Cue; referenced Cue Lists were kept');
}
