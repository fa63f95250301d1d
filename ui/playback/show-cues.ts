import type { ShowCue } from '../../domain/cues/records';
import {
  armShowCueSong,
  goShowCueSong,
  pauseShowCue,
  type ShowCueStage,
  startShowCue,
  stopShowCue,
} from '../../domain/cues/show-cues';
import type { App } from '../app/app';
import { updateShowRuntime } from '../app/show-changes';

export type ShowCueCommand = 'run' | 'pause' | 'stop' | 'go-song' | 'jump-song';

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
