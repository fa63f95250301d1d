import { quantiseCueTimes, snapTimelineTime } from '../../../domain/audio/snap';
import { snapSettingsOf } from '../../../domain/audio/snap-settings';
import { normaliseAudioTimeline } from '../../../domain/audio/timeline';
import { roundToThousandth } from '../../../domain/core/numbers';
import { counted } from '../../../domain/core/text';
import {
  cueListTimecodePosition,
  hasInternalClock,
  isOnOutsideTimecode,
  playByHand,
  stepTimecodeStart,
} from '../../../domain/cues/clock';
import { cueBeforeSong, keepLightOnStage, seekCueListToTime } from '../../../domain/cues/seek';
import { detachCueListFromShowCue } from '../../../domain/cues/show-cues';
import { songEnd } from '../../../domain/cues/step-times';
import { releaseOnClock } from '../../../domain/cues/transport';
import type { AudioAsset, AudioTimeline, AudioTimelineSettings } from '../../../domain/records/audio';
import type { CueList } from '../../../domain/records/cues';
import type { Show } from '../../../domain/records/show';
import type { AudioStorageMode } from '../../../host/bridge/channels';
import type { App } from '../../app/app';
import { updateShow, updateShowRuntime } from '../../app/show-changes';
import { isPrimary } from '../../app/window-context';
import { measureSong } from '../../shared/page/songs';
import { BY_HAND, findCueList, goOnWithTimecode, noteHeldLooks, sayClock } from '../playback/cue-lists';
import { updateAudioTimelineCues } from '../playback/cue-steps';
import { recordCueToCueList } from '../programmer/record/cue';
import { buskRecording } from './busk';
import { cueListMusic, playCueListAudio } from './song';
import { keepSong } from './song-files';
import { readSong, songKey, songWaves } from './song-picture';

// The song of a cue list: what stands on its timeline, and where it plays.

/** Where a list stands. Its music leads while it plays. */
export function cueListTime(app: App, cueList: CueList): number {
  const music = cueList.audioTimeline?.asset ? cueListMusic(cueList.id) : undefined;
  const leads = music?.isPlaying && (hasInternalClock(cueList) || isBusking(app, cueList.id));
  return leads ? music.time : cueListTimecodePosition(cueList, app.clock.now());
}

const isBusking = (app: App, cueListId: string) => buskRecording(app).getState().buskRecordingCueListId === cueListId;

type TimelineChange = (timeline: AudioTimeline) => AudioTimeline;

function changeCueList(cueListId: string, change: (cueList: CueList, show: Show) => void) {
  return (show: Show) => {
    const cueList = show.cueLists.find(({ id }) => id === cueListId);
    if (cueList) change(cueList, show);
  };
}

/** An edit of the timeline. A list that gets its first song follows its clock from now on. */
export function setCueListAudioTimeline(app: App, cueListId: string, timeline: AudioTimeline | undefined): void {
  const before = findCueList(app, cueListId);
  if (!before) return;
  updateShow(
    app,
    changeCueList(cueListId, (cueList) => {
      const isFirst = timeline?.asset !== undefined && !cueList.audioTimeline?.asset;
      cueList.audioTimeline = timeline;
      if (isFirst) cueList.mode = 'timecode';
      keepLightOnStage(cueList, before, app.clock.now());
    }),
    'Edit cue-list audio timeline',
  );
}

/** The same for what is no edit: how the timeline is looked at, and what was found in the song. */
function setCueListAudioTimelineRuntime(app: App, cueListId: string, timeline: AudioTimeline): void {
  if (!findCueList(app, cueListId)) return;
  updateShowRuntime(
    app,
    changeCueList(cueListId, (cueList) => {
      cueList.audioTimeline = timeline;
    }),
  );
}

const timelineOf = (app: App, cueListId: string) =>
  normaliseAudioTimeline(findCueList(app, cueListId)?.audioTimeline ?? {});

export function editTimeline(app: App, cueListId: string, change: TimelineChange): void {
  const timeline = timelineOf(app, cueListId);
  if (timeline) setCueListAudioTimeline(app, cueListId, change(timeline));
}

export function setTimelineView(app: App, cueListId: string, settings: Partial<AudioTimelineSettings>): void {
  const timeline = timelineOf(app, cueListId);
  if (!timeline) return;
  setCueListAudioTimelineRuntime(app, cueListId, { ...timeline, settings: { ...timeline.settings, ...settings } });
}

/**
 * Takes the list and its song to a time, playing or not. With `reset` the list goes off the stage. Timecode from outside lets
 * go of it until that starts anew.
 */
export function seekCueListTimecode(
  app: App,
  cueListId: string,
  position: number,
  running: boolean,
  reset = false,
): void {
  const found = findCueList(app, cueListId);
  // Whoever plays along needs the song as it goes.
  if (!found || isBusking(app, cueListId)) return;
  const now = app.clock.now();
  const isRunning = running && !reset;
  if (isRunning && !found.timecodeRunning && goOnWithTimecode(app, cueListId)) return;
  // Whoever presses Play after its end wants to hear it again.
  const isAgain = isRunning && !found.timecodeRunning && position >= (songEnd(found) ?? Number.POSITIVE_INFINITY);
  const time = reset || isAgain ? 0 : Math.max(0, position);
  updateShowRuntime(
    app,
    changeCueList(cueListId, (cueList, show) => {
      detachCueListFromShowCue(show, cueList, now);
      cueList.mode = 'timecode';
      playByHand(cueList);
      cueList.timecodeRunning = isRunning;
      if (reset && cueList.active) releaseOnClock(cueList, now);
      const { releaseState } = cueList;
      seekCueListToTime(cueList, time, now);
      if (!reset) return;
      Object.assign(cueList, { releaseState, active: false, paused: false, timecodePausedAt: 0 });
      cueList.timecodeStartedAt = undefined;
      cueList.stepStartedAt = undefined;
    }),
  );
  // Music that goes along with its clock is played by the primary window. From two of them it would be an echo.
  const playsHere = isPrimary(app) || found.audioTimeline?.settings.runWithTimecode !== true;
  void playCueListAudio(app, cueListId, time, isRunning && playsHere);
  const ran = found.timecodeRunning ?? false;
  const stops = reset && (ran || found.active);
  if (stops || isRunning !== ran || !hasInternalClock(found)) sayClock(app, cueListId, stops ? 'Stopped' : 'Paused');
  if (isRunning && !ran) noteHeldLooks(app, cueListId, isOnOutsideTimecode(found) ? BY_HAND : undefined);
}

/** To the beginning of the song. A list that has nothing else to show goes off the stage. */
export function rewindSong(app: App, cueListId: string): void {
  const cueList = findCueList(app, cueListId);
  if (!cueList) return;
  const { timecodeRunning = false } = cueList;
  seekCueListTimecode(app, cueListId, 0, timecodeRunning, !timecodeRunning && cueBeforeSong(cueList) === undefined);
}

/** Asks for a song and gives it to the list, in place of the one that it had. */
export async function importSong(app: App, cueListId: string, storageMode: AudioStorageMode): Promise<void> {
  const reply = await app.bridge?.importAudioAsset(storageMode);
  if (!reply) return;
  if (!reply.ok) {
    if (reply.error) app.status.say(reply.error);
    return;
  }
  const { name, path, mimeType, size } = reply;
  // The recording of a whole evening takes its time.
  app.status.say(`Reading ${name}`);
  const place = reply.storageMode === 'embedded' && 'dataUrl' in reply ? { dataUrl: reply.dataUrl } : { path };
  const address = await keepSong(app, place, reply);
  const duration = address ? await measureSong(address) : undefined;
  if (duration === undefined) {
    app.status.say(`${name} can't be played: it is damaged, or of an unknown kind`);
    return;
  }
  const asset: AudioAsset = { name, mimeType, size, duration, storageMode: reply.storageMode, ...place };
  editTimeline(app, cueListId, ({ analysis, settings, ...timeline }) => ({
    ...timeline,
    asset,
    settings: { ...settings, expanded: true, runWithTimecode: settings.runWithTimecode ?? true },
    analysis: { ...analysis, bpm: undefined, beatOffset: undefined, beats: [] },
  }));
  app.status.say(`Added ${name}`);
  await takeBeats(app, cueListId, asset, setCueListAudioTimelineRuntime);
}

export async function findBeatsAgain(app: App, cueListId: string): Promise<void> {
  const asset = findCueList(app, cueListId)?.audioTimeline?.asset;
  if (asset) await takeBeats(app, cueListId, asset, setCueListAudioTimeline);
}

async function takeBeats(
  app: App,
  cueListId: string,
  asset: AudioAsset,
  store: typeof setCueListAudioTimelineRuntime,
): Promise<void> {
  const beats = await readSong(app, asset, true);
  const timeline = timelineOf(app, cueListId);
  // Meanwhile the list may have got another song.
  if (!timeline?.asset || timeline.asset.name !== asset.name || timeline.asset.path !== asset.path) return;
  if (beats) store(app, cueListId, { ...timeline, analysis: { ...timeline.analysis, ...beats, beatsPerBar: 4 } });
  const wave = songWaves(app).getState()[songKey(asset)];
  if (beats) app.status.say(`${asset.name}: ${beats.bpm} BPM`);
  else if (wave === 'too long') app.status.say(`${asset.name} is too long to be drawn; it plays all the same`);
  else app.status.say(`No beats found in ${asset.name}`);
}

export function removeSong(app: App, cueListId: string): void {
  editTimeline(app, cueListId, ({ asset: _, ...timeline }) => timeline);
}

/** Where the song stands, or what is so near that it was meant. */
function timeOfPress(app: App, cueList: CueList): number {
  return roundToThousandth(snapTimelineTime(cueListTime(app, cueList), snapSettingsOf(cueList)));
}

/** The present look becomes a cue where the song stands. */
export function recordCueOnSong(app: App, cueListId: string): void {
  const cueList = findCueList(app, cueListId);
  if (cueList) recordCueToCueList(app, cueListId, { timecode: timeOfPress(app, cueList) });
}

/** A cue gets its place where the song stands. */
export function placeCueOnSong(app: App, cueListId: string, stepId: string): void {
  const cueList = findCueList(app, cueListId);
  if (!cueList) return;
  updateAudioTimelineCues(app, cueListId, [{ stepId, fields: { timecodeStart: timeOfPress(app, cueList) } }]);
}

/** Takes every cue that is near one to the beat, bar or whatever the timeline snaps to. */
export function snapAllCues(app: App, cueListId: string): void {
  const cueList = findCueList(app, cueListId);
  if (!cueList) return;
  const placed = cueList.steps.flatMap((step) => {
    const time = stepTimecodeStart(step);
    return time === undefined ? [] : [{ stepId: step.id, time, before: time }];
  });
  const moved = quantiseCueTimes(placed, { ...snapSettingsOf(cueList), cueTimes: [] }).filter(
    ({ time, before }) => time !== before,
  );
  if (moved.length === 0) {
    app.status.say('All cues are in place');
    return;
  }
  const changes = moved.map(({ stepId, time }) => ({ stepId, fields: { timecodeStart: time } }));
  updateAudioTimelineCues(app, cueListId, changes);
  app.status.say(`Moved ${counted(moved.length, 'cue')}`);
}
