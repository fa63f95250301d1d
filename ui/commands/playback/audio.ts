import type { Show } from '../../../domain/records/show';
import type { App } from '../../app/app';
import { stopMotion } from '../../app/motion';
import { audioElementFor, audioElementSource } from '../../shared/page/audio-elements';
import { setPlaybackRuntimeLevel } from './levels';

/** To be called after a change that may have stopped cue lists: their music stops with them. `before` is the show before it. */
export function pauseAudioOfStoppedLists(app: App, before: Show): void {
  const running = new Set(before.cueLists.filter(({ active }) => active).map(({ id }) => id));
  const { cueLists } = app.show.getState().show;
  for (const { id, active } of cueLists) if (!active && running.has(id)) pauseAudio(id);
}

/** Takes cue lists off the stage that a change has just deleted or shortened: their music, and the faders that hold them. */
export function stopCueListAudio(app: App, cueListIds: readonly string[]): void {
  for (const id of cueListIds) pauseAudio(id);
  for (const { id, assignedType, assignedId = '' } of app.show.getState().show.playbacks) {
    if (assignedType !== 'cue-list' || !cueListIds.includes(assignedId)) continue;
    stopMotion(app, id);
    setPlaybackRuntimeLevel(app, id, 'fader', 0);
    setPlaybackRuntimeLevel(app, id, 'flash', 0);
  }
}

function pauseAudio(cueListId: string): void {
  if (audioElementSource(cueListId)) audioElementFor(cueListId)?.pause();
}
