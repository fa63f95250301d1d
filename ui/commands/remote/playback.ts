/*
 * Carries out what a phone asks of playbacks, cue lists, their music, the master and macros. Most
 * commands call the desk's playback functions directly, while master, blackout and macros go
 * through dispatchAction, marked as coming from Mavrin. Commands for music work on a cue list
 * looked up at that moment, and play, pause, stop and seek all end in seekCueListTimecode with a
 * position and whether the clock runs.
 */
import { isRecord } from '../../../domain/core/maps';
import { clampNumber, isFiniteNumber, toNumber } from '../../../domain/core/numbers';
import { messageOf } from '../../../domain/core/text';
import { cueListTimecodePosition } from '../../../domain/cues/clock';
import type { CueList } from '../../../domain/records/cues';
import type { MavrinCommandType } from '../../../domain/remote/commands';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { audioElementFor, audioElementSource } from '../../shared/page/audio-elements';
import { dispatchAction } from '../actions/dispatch';
import { chooseTimecodeClock } from '../audio/clocks';
import { seekCueListTimecode } from '../audio/timeline';
import {
  findCueList,
  jumpCueList,
  onBackCueList,
  onGoCueList,
  pauseCueList,
  resumeCueList,
  updateCueList,
} from '../playback/cue-lists';
import { movePlaybackFader } from '../playback/faders';
import { holdPlaybackFlash } from '../playback/flashes';
import { findPlayback } from '../playback/levels';
import { releasePlayback } from '../playback/release';
import { type CommandHandlers, levelOf, withText } from './handler';

const onCueList = (run: (app: App, cueListId: string) => void) => withText('cueListId', run);

/**
 * Finds the list anew for each command, so that run works on its present state. An id without a
 * list does nothing.
 */
const onExistingList = (run: (app: App, cueList: CueList, value: unknown) => void) =>
  withText('cueListId', (app, cueListId, { value }) => {
    const cueList = findCueList(app, cueListId);
    if (cueList) run(app, cueList, value);
  });

const positionOf = (app: App, cueList: CueList) => cueListTimecodePosition(cueList, app.clock.now());

/**
 * Play and pause both seek to where the list stands now. Only the running flag differs, so the
 * position doesn't jump.
 */
const runClock = (running: boolean) =>
  onExistingList((app, cueList) => seekCueListTimecode(app, cueList.id, positionOf(app, cueList), running));

/** Turns a setting of the list's music over, and says what it is now. */
function toggleMusicSetting(app: App, { id, audioTimeline }: CueList, key: 'muted' | 'runWithTimecode'): boolean {
  // A list without music reports false, the same as a setting that was just turned off.
  if (!audioTimeline) return false;
  const isOn = !audioTimeline.settings[key];
  const settings = { ...audioTimeline.settings, [key]: isOn };
  updateCueList(app, id, { audioTimeline: { ...audioTimeline, settings } }, 'Edit cue-list audio timeline');
  return isOn;
}

/**
 * Undefined for a list whose audio has no source, and the callers then leave the sound alone.
 */
const loadedMusic = ({ id }: CueList) => (audioElementSource(id) ? audioElementFor(id) : undefined);

/** The key of a cue list gives it a GO. */
const flash = withText('playbackId', (app, playbackId, { value }) => {
  const playback = findPlayback(app, playbackId);
  const cueList = playback?.assignedType === 'cue-list' ? findCueList(app, playback.assignedId) : undefined;
  const level = levelOf(value);
  // Only the press gives the GO: a value of 1 becomes level 100. Letting go sends 0, which falls
  // through to holdPlaybackFlash, for cue lists too.
  if (cueList && level > 0) {
    onGoCueList(app, cueList.id);
    return;
  }
  holdPlaybackFlash(app, playbackId, level);
});

/** What it refuses is not the phone's to know. */
function dispatch(app: App, action: string, input: Record<string, unknown>): void {
  // The empty catch keeps a refusal from surfacing as an unhandled rejection.
  dispatchAction(app, action, input, { origin: 'mavrin' }).catch(() => {});
}

export const playbackCommands: CommandHandlers<
  Extract<MavrinCommandType, `playback.${string}` | `cue.${string}` | 'master.set' | 'blackout.set' | 'macro.run'>
> = {
  'playback.level': withText('playbackId', (app, id, { value }) => movePlaybackFader(app, id, levelOf(value))),
  'playback.flash': flash,
  'playback.release': withText('playbackId', (app, id) => releasePlayback(app, id)),
  'master.set': (app, { value }) => dispatch(app, 'output.grandMaster.set', { value: levelOf(value) }),
  'blackout.set': (app, { value }) => dispatch(app, 'output.blackout.set', { value: Boolean(value) }),

  'cue.go': onCueList(onGoCueList),
  'cue.back': onCueList(onBackCueList),
  'cue.pause': onCueList(pauseCueList),
  'cue.resume': onCueList(resumeCueList),
  'cue.jump': withText('cueListId', (app, cueListId, { stepId }) => {
    // The step must belong to this very list. The strict comparison also drops a missing stepId.
    const isThere = findCueList(app, cueListId)?.steps.some(({ id }) => id === stepId);
    if (isThere) jumpCueList(app, cueListId, String(stepId));
  }),
  'cue.timecode.source': withText('cueListId', (app, cueListId, { clockId }) => {
    const clock = byId(app.show.getState().show.timecodeClocks ?? []).get(String(clockId));
    // An unknown clock id is ignored. The word internal, when no clock has it as its id, is passed
    // on as undefined.
    if (clock || clockId === 'internal') chooseTimecodeClock(app, cueListId, clock?.id);
  }),
  'cue.audio.play': runClock(true),
  'cue.audio.pause': runClock(false),
  'cue.audio.stop': onCueList((app, cueListId) => seekCueListTimecode(app, cueListId, 0, false, true)),
  'cue.audio.seek': onExistingList((app, cueList, value) => {
    if (!isFiniteNumber(value)) return;
    // The phone sends a fraction of the length: 0.25 of a duration of 240 seeks to 60, and 1.2 is
    // held at 240. Without a known duration each seek goes to 0.
    const duration = cueList.audioTimeline?.asset?.duration ?? 0;
    // The running flag is handed back as it was, so seeking neither starts nor stops the clock.
    seekCueListTimecode(app, cueList.id, clampNumber(value * duration, 0, duration), Boolean(cueList.timecodeRunning));
  }),
  'cue.audio.mute': onExistingList((app, cueList) => {
    const isMuted = toggleMusicSetting(app, cueList, 'muted');
    // The stored setting alone wouldn't be heard at once, so an element that is already loaded is
    // set to match.
    const music = loadedMusic(cueList);
    if (music) music.muted = isMuted;
  }),
  'cue.audio.timecode': onExistingList((app, cueList) => {
    const isOn = toggleMusicSetting(app, cueList, 'runWithTimecode');
    // Turning the setting off pauses loaded music right away. Turning it on starts nothing here.
    if (!isOn) loadedMusic(cueList)?.pause();
  }),

  'macro.run': (app, { macroId, number, arguments: given }) => {
    // A macroId that is text goes before a number, and the number is then not passed on.
    const macro = typeof macroId === 'string' ? { macroId } : { number: toNumber(number) };
    const input = { ...macro, ...(isRecord(given) && { arguments: given }) };
    // Unlike the master and blackout, a macro that fails is reported in the desk's status line.
    dispatchAction(app, 'macro.run', input, { origin: 'mavrin' }).catch((error) => {
      app.status.say(`Mavrin macro failed: ${messageOf(error)}`);
    });
  },
};
