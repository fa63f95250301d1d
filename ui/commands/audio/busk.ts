import { counted } from '../../../domain/core/text';
import { hasInternalClock, pauseCueListTimecode } from '../../../domain/cues/clock';
import { seekCueListToTime } from '../../../domain/cues/seek';
import { detachCueListFromShowCue } from '../../../domain/cues/show-cues';
import { hasEndedWithRelease } from '../../../domain/cues/transport';
import { sharedOutputSnapshotStore } from '../../../domain/engine/snapshot-store';
import { addBuskCues, type BuskEvent, readBuskState, tidyBuskEvents } from '../../../domain/playback/busk';
import type { CueListReleaseState } from '../../../domain/records/cues';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { updateShow, updateShowRuntime } from '../../app/show-changes';
import { createStore, watch } from '../../app/store';
import { isPrimary } from '../../app/window-context';
import { audioElementFor, audioElementSource } from '../../shared/page/audio-elements';
import { findCueList } from '../playback/cue-lists';
import { playCueListAudio } from './song';

// Playing along: the faders and flash keys that an operator moves while a song plays become cues of its list.

interface LiveBuskRecording {
  cueListId: string;
  /** Seconds. */
  timelineStart: number;
  startedAtMonotonicMs: number;
  /** Whether the music plays in this window. What goes along with its clock is played by the primary one. */
  hasMusic: boolean;
  events: BuskEvent[];
  lastSignature?: string;
  /** When the level moved that the next picture will show. */
  pendingTime?: number;
  /** Of the list before the recording: only a later release ends it. */
  releaseState?: CueListReleaseState;
  stops: (() => void)[];
}

const running = perApp((): { recording?: LiveBuskRecording } => ({}));

/** The list that is recorded in this window. */
export const buskRecording = perApp(() =>
  createStore<{ buskRecordingCueListId: string | null }>(() => ({ buskRecordingCueListId: null })),
);

export function startLiveBuskRecording(app: App, cueListId: string, time: number): void {
  stopLiveBuskRecording(app);
  const cueList = findCueList(app, cueListId);
  if (!cueList) return;
  const isOnClock = cueList.mode === 'timecode' && hasInternalClock(cueList);
  const recording: LiveBuskRecording = {
    cueListId,
    timelineStart: time,
    startedAtMonotonicMs: app.clock.monotonic(),
    hasMusic: isPrimary(app) || !isOnClock || cueList.audioTimeline?.settings.runWithTimecode !== true,
    events: [],
    releaseState: cueList.releaseState,
    stops: [
      watch(
        app.playback,
        ({ levels }) => levels,
        () => {
          recording.pendingTime = cueListAudioTime(app, recording);
        },
      ),
      // The show is read as it is when the light has followed.
      sharedOutputSnapshotStore.subscribe(() => {
        if (recording.pendingTime !== undefined) sampleLiveBuskRecording(app, recording.pendingTime);
      }, false),
      app.show.subscribe(() => endWithList(app, recording)),
    ],
  };
  running(app).recording = recording;
  buskRecording(app).setState({ buskRecordingCueListId: cueListId });
  if (isOnClock && !cueList.timecodeRunning) startClock(app, cueListId, time);
  if (recording.hasMusic) void playCueListAudio(app, cueListId, time, true);
  sampleLiveBuskRecording(app, time);
  app.status.say('Live busk recording started');
}

/** The music leads; without any, the clock does. */
function cueListAudioTime(app: App, recording: LiveBuskRecording): number {
  const { cueListId, timelineStart, startedAtMonotonicMs, hasMusic } = recording;
  const time = hasMusic && audioElementSource(cueListId) ? audioElementFor(cueListId)?.currentTime : undefined;
  if (time !== undefined && Number.isFinite(time)) return Math.max(0, time);
  return timelineStart + (app.clock.monotonic() - startedAtMonotonicMs) / 1000;
}

/** Notes where the playbacks stand, if that is something new. */
function sampleLiveBuskRecording(app: App, time?: number): void {
  const { recording } = running(app);
  if (!recording) return;
  recording.pendingTime = undefined;
  const { show } = app.show.getState();
  if (!findCueList(app, recording.cueListId)) return;
  const state = readBuskState(show, app.playback.getState().levels, recording.cueListId);
  const signature = JSON.stringify(state);
  if (signature === recording.lastSignature) return;
  recording.lastSignature = signature;
  recording.events.push({ time: Math.max(0, time ?? cueListAudioTime(app, recording)), state });
}

export function stopLiveBuskRecording(app: App): void {
  const { recording } = running(app);
  if (!recording) return;
  sampleLiveBuskRecording(app);
  const { cueListId, events } = recording;
  const time = cueListAudioTime(app, recording);
  end(app, recording);
  const cueList = findCueList(app, cueListId);
  if (!cueList) return;
  // A list whose clock goes on would start the music again.
  stopClock(app, cueListId, time);
  const cues = tidyBuskEvents(cueList, events);
  if (cues.length === 0) {
    app.status.say('Live busk recording contained no output changes');
    return;
  }
  updateShow(app, (show) => addBuskCues(show, cueListId, cues), 'Record live busk to audio timeline');
  app.status.say(`Recorded ${counted(cues.length, 'playback-reference cue')}`);
}

/** The cues that the song has already come as they will when it is played again. */
function startClock(app: App, cueListId: string, time: number): void {
  const now = app.clock.now();
  updateShowRuntime(app, (show) => {
    const list = show.cueLists.find(({ id }) => id === cueListId);
    if (!list) return;
    detachCueListFromShowCue(show, list, now);
    list.timecodeRunning = true;
    seekCueListToTime(list, time, now);
  });
}

function stopClock(app: App, cueListId: string, time: number): void {
  if (!findCueList(app, cueListId)?.timecodeRunning) return;
  updateShowRuntime(app, (show) => {
    const list = show.cueLists.find(({ id }) => id === cueListId);
    if (!list) return;
    pauseCueListTimecode(list, app.clock.now());
    list.timecodePausedAt = time;
  });
}

/** A list that is released or deleted takes its recording along: nothing of it is kept. */
function endWithList(app: App, recording: LiveBuskRecording): void {
  const cueList = findCueList(app, recording.cueListId);
  if (cueList && !(hasEndedWithRelease(cueList) && cueList.releaseState !== recording.releaseState)) return;
  end(app, recording);
  const audio = audioElementSource(recording.cueListId) ? audioElementFor(recording.cueListId) : undefined;
  if (audio) audio.currentTime = 0;
}

function end(app: App, { cueListId, stops }: LiveBuskRecording): void {
  running(app).recording = undefined;
  for (const stop of stops) stop();
  buskRecording(app).setState({ buskRecordingCueListId: null });
  if (audioElementSource(cueListId)) audioElementFor(cueListId)?.pause();
}
