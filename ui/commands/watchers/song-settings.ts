import type { AudioTimeline } from '../../../domain/records/audio';
import type { CueList } from '../../../domain/records/cues';
import type { App } from '../../app/app';
import { audioElementFor, audioElementSource, releaseAudioElement } from '../../shared/page/audio-elements';

/** Music that plays hears at once what is set for it, in whichever window that happens. */
export function keepSongSettings(app: App): () => void {
  return app.show.subscribe(({ show }, { show: before }) => {
    if (show.cueLists === before.cueLists || show.id !== before.id) return;
    const earlier = new Map<string, CueList>();
    for (const cueList of before.cueLists) if (audioElementSource(cueList.id)) earlier.set(cueList.id, cueList);
    if (earlier.size === 0) return;
    for (const { id, audioTimeline } of show.cueLists) {
      const old = earlier.get(id)?.audioTimeline;
      if (old && old !== audioTimeline) follow(id, old, audioTimeline);
    }
  });
}

function follow(cueListId: string, before: AudioTimeline, now: AudioTimeline | undefined): void {
  const { asset, settings } = now ?? {};
  if (asset?.path !== before.asset?.path || asset?.dataUrl !== before.asset?.dataUrl) {
    releaseAudioElement(cueListId);
    return;
  }
  const audio = audioElementFor(cueListId);
  if (!audio || !settings) return;
  audio.muted = settings.muted === true;
  if (before.settings.runWithTimecode && !settings.runWithTimecode) audio.pause();
}
