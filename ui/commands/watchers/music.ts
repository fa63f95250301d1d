import { anchoredClockTime, cueListTimecodePosition, hasInternalClock } from '../../../domain/cues/clock';
import { hasEndedWithRelease } from '../../../domain/cues/transport';
import type { CueList } from '../../../domain/records/cues';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { isPrimary } from '../../app/window-context';
import { audioElementFor, releaseAudioElement } from '../../shared/page/audio-elements';
import { buskRecording } from '../audio/busk';
import { cueListMusic, playCueListAudio } from '../audio/song';

/** Seconds by which music may be off. While it plays, a jump is worse than a small difference. */
const tolerance = { playing: 0.25, stopped: 0.01 };

interface Wanted {
  time: number;
  isPlaying: boolean;
}

/** The music of a cue list plays with its clock, and ends with the list. */
export function followMusic(app: App): () => void {
  return app.show.subscribe(({ show }, { show: before }) => {
    if (show.cueLists === before.cueLists && show.id === before.id) return;
    const ids = new Set(show.id === before.id ? show.cueLists.map(({ id }) => id) : []);
    for (const { id } of before.cueLists) if (!ids.has(id)) releaseAudioElement(id);
    for (const cueList of show.cueLists) {
      if (!cueList.audioTimeline?.asset) continue;
      // Somebody plays along to it: it goes on while the list stands still.
      if (cueList.id === buskRecording(app).getState().buskRecordingCueListId) continue;
      if (hasEndedWithRelease(cueList)) rewind(cueList.id);
      else {
        const wanted = wantedMusic(cueList, app.clock.now());
        if (wanted && isPrimary(app)) follow(app, cueList, wanted);
        else if (!wanted && losesMusic(byId(before.cueLists).get(cueList.id), cueList)) {
          audioElementFor(cueList.id)?.pause();
        }
      }
    }
  });
}

function rewind(cueListId: string): void {
  const music = cueListMusic(cueListId);
  if (!music || (!music.isPlaying && music.time === 0)) return;
  const audio = audioElementFor(cueListId);
  audio?.pause();
  if (audio) audio.currentTime = 0;
}

/** Who takes a list over from its show cue by hand has stopped the song; timecode from outside brings its own music. */
function losesMusic(before: CueList | undefined, cueList: CueList): boolean {
  if (!before || !cueListMusic(cueList.id)?.isPlaying) return false;
  return before.showCuePlayback !== undefined || (hasInternalClock(before) && !hasInternalClock(cueList));
}

function follow(app: App, cueList: CueList, wanted: Wanted): void {
  const music = cueListMusic(cueList.id);
  if (!music && !wanted.isPlaying) return;
  // What has come to its end would begin again.
  const length = music?.length || cueList.audioTimeline?.asset?.duration;
  if (wanted.isPlaying && length && wanted.time >= length) return;
  const isSame = music?.isPlaying === wanted.isPlaying;
  const allowed = wanted.isPlaying ? tolerance.playing : tolerance.stopped;
  if (isSame && Math.abs(music.time - wanted.time) <= allowed) return;
  void playCueListAudio(app, cueList.id, wanted.time, wanted.isPlaying);
}

/** Where the clock of the list wants its music; nothing when the two have nothing to do with each other. */
function wantedMusic(cueList: CueList, now: number): Wanted | undefined {
  const { showCuePlayback: song, mode, paused, timecodeRunning, manualTimecodeStep, audioTimeline } = cueList;
  const goesAlong = audioTimeline?.settings.runWithTimecode === true;
  if (song) return { time: anchoredClockTime(song, now), isPlaying: song.running && goesAlong };
  if (mode !== 'timecode') return undefined;
  // Timecode from outside leads its music on, whatever the cues do.
  const isLed = timecodeRunning === true && !hasInternalClock(cueList);
  if (manualTimecodeStep && !isLed) return { time: cueList.timecodePausedAt, isPlaying: false };
  if (!goesAlong) return undefined;
  return { time: cueListTimecodePosition(cueList, now), isPlaying: timecodeRunning === true && !paused };
}
