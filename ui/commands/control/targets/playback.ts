/*
 * Maps controls to playbacks, pages, masters and executors. A playback is reached either through a
 * handle, which is resolved on the active page at the moment of use, or by its own id; both ways
 * then share the same helpers for fader, flash and timed flash. For a cue list the flash key means
 * go and the timed flash key means go back. A flash that has begun is remembered per mapping in
 * litFlashes, so its release reaches the same playback after a change of page.
 */
import { writeTarget } from '../../../../domain/control/target-forms';
import { clampPercent } from '../../../../domain/core/numbers';
import { playbackAtHandle } from '../../../../domain/playback/handles';
import { masterControlLevel } from '../../../../domain/playback/master-levels';
import type { MidiMapping } from '../../../../domain/records/control';
import type { Playback } from '../../../../domain/records/playback';
import { byId } from '../../../../domain/show/show-index';
import type { App } from '../../../app/app';
import { perApp } from '../../../app/per-app';
import { onBackCueList, onGoCueList } from '../../playback/cue-lists';
import { fireExecutor, pressFlashExecutor } from '../../playback/executors';
import { movePlaybackFader } from '../../playback/faders';
import { setPlaybackFlash, timedFlashPlayback } from '../../playback/flashes';
import { currentLevel, findPlayback } from '../../playback/levels';
import { setMasterLevel } from '../../playback/masters';
import { markPlaybackPageForDelete, selectPlaybackPage, stepPlaybackPage } from '../../playback/pages';
import { pressForMode, pressPlaybackHandle } from '../../playback/press';
import { releasePlayback } from '../../playback/release';
import { type ControlInput, hasNoState, isOff, type TargetRow, type TargetRows } from './row';

const showOf = (app: App) => app.show.getState().show;

/**
 * Reads the active page on every call, so the same handle number may mean another playback on the
 * next input.
 */
const atHandle = (app: App, { number }: { number: number }) =>
  playbackAtHandle(showOf(app).playbacks, app.playback.getState().activePageId, number);
const withId = (app: App, { id }: { id: string }) => findPlayback(app, id);

/**
 * The id of the cue list, or undefined for a playback of another kind. The callers use it both as
 * the test and as the value.
 */
const cueListOf = ({ assignedType, assignedId }: Playback) => (assignedType === 'cue-list' ? assignedId : undefined);

/** The playback that each mapping has lit, until its key is let go. */
const litFlashes = perApp(() => new Map<string, string>());

/**
 * A note that does not come from OSC is let go as soon as it is no longer pressed, whatever its
 * value. Other messages, and notes from OSC, are let go at a value of 0 or below: a fader at 64
 * still holds, whether or not it counts as pressed.
 */
const isLetGo = ({ messageType, source }: MidiMapping, { value, pressed }: ControlInput) =>
  value <= 0 || (messageType === 'note' && source !== 'osc' && !pressed);

/**
 * The key of a handle means the playback on the active page. When the page changes while it is held, the playback that it
 * lit has to go dark, not the one that is there now.
 */
function flash(app: App, playback: Playback | undefined, input: ControlInput): void {
  const { mapping, value, pressEdge } = input;
  const lit = litFlashes(app);
  // What this mapping lit goes before what the handle means now. If A was lit on page one and the
  // handle now means B, a release with value 0 finds A, forgets it and sets A to 0, while B is not
  // touched.
  const held = findPlayback(app, lit.get(mapping.id) ?? '');
  const flashed = held ?? playback;
  if (!flashed) return;
  // A held flash is not taken for a cue list, so the release runs through to setPlaybackFlash
  // below and does not end in the branch for go.
  const cueListId = held ? undefined : cueListOf(flashed);
  if (cueListId !== undefined) {
    // Both press and release arrive here. Only the press edge may count, or one stroke of the key
    // would move the cue list on more than once.
    if (pressEdge) onGoCueList(app, cueListId);
    return;
  }
  // A mode takes the press for itself, but not the release of a flash that was lit before the mode
  // was switched on; that playback could otherwise stay lit.
  if (!held && app.modes.getState().globalMode !== 'none') {
    if (pressEdge) pressPlaybackHandle(app, flashed);
    return;
  }
  // The note in the map is settled before the level is sent, and the level is sent on a release as
  // well, since that is what takes the flash down.
  if (isLetGo(mapping, input)) lit.delete(mapping.id);
  else lit.set(mapping.id, flashed.id);
  setPlaybackFlash(app, flashed.id, clampPercent(value));
}

function timedFlash(app: App, playback: Playback | undefined): void {
  // The cue list is tested first, so its key goes back even while a mode is on. For other
  // playbacks pressForMode is asked first, and the timed flash runs only if it did not take the
  // press.
  const cueListId = playback && cueListOf(playback);
  if (cueListId !== undefined) onBackCueList(app, cueListId);
  else if (playback && !pressForMode(app, playback)) timedFlashPlayback(app, playback.id);
}

const moveFader = (app: App, playback: Playback | undefined, { value }: ControlInput) =>
  playback && movePlaybackFader(app, playback.id, value);

const levelOf = (app: App, playback: Playback | undefined, channel: 'fader' | 'flash') =>
  playback && currentLevel(app, playback, channel);

/** The keys that a cue list has in place of a flash are never lit. */
function flashAtHandle(app: App, parameters: { number: number }) {
  // False for a cue list means "there, but dark"; an empty handle gives undefined through levelOf.
  const playback = atHandle(app, parameters);
  return playback && cueListOf(playback) !== undefined ? false : levelOf(app, playback, 'flash');
}

/**
 * Makes the rows for go and go back, which differ only in the command. A playback that holds no
 * cue list ignores the press. The state is undefined for an unknown playback and false for a known
 * one.
 */
const cueListKey = (press: (app: App, cueListId: string) => void): TargetRow<'playback:<id>:go'> => ({
  press(app, parameters) {
    const playback = withId(app, parameters);
    const cueListId = playback && cueListOf(playback);
    if (cueListId !== undefined) press(app, cueListId);
  },
  state: (app, parameters) => withId(app, parameters) && false,
});

const executorOf = (app: App, number: number) => showOf(app).executors.find((executor) => executor.number === number);

export const playbackRows: TargetRows<
  | 'playback-page:<direction>'
  | 'playback-page:<id>:select'
  | 'playback-handle:<number>:level'
  | 'playback-handle:<number>:flash'
  | 'playback-handle:<number>:timed-flash'
  | 'playback:<id>:select'
  | 'playback:<id>:level'
  | 'playback:<id>:flash'
  | 'playback:<id>:timed-flash'
  | 'playback:<id>:release'
  | 'playback:<id>:go'
  | 'playback:<id>:go-back'
  | 'master:<masterType>:<number>:level'
  | 'executor:<number>:fire'
> = {
  'playback-page:<direction>': {
    press: (app, { direction }) => stepPlaybackPage(app, direction === 'next' ? 1 : -1),
    state: isOff,
  },
  'playback-page:<id>:select': {
    press(app, { id }) {
      // A mapping can name a page that has since been deleted, and without this test that id would
      // be selected or marked.
      if (!byId(showOf(app).playbackPages).has(id)) return;
      if (app.modes.getState().globalMode === 'delete') markPlaybackPageForDelete(app, id);
      else selectPlaybackPage(app, id);
    },
    state: (app, { id }) => app.playback.getState().activePageId === id,
  },

  'playback-handle:<number>:level': {
    follow: (app, parameters, input) => moveFader(app, atHandle(app, parameters), input),
    state: (app, parameters) => levelOf(app, atHandle(app, parameters), 'fader'),
  },
  'playback-handle:<number>:flash': {
    follow: (app, parameters, input) => flash(app, atHandle(app, parameters), input),
    state: flashAtHandle,
  },
  'playback-handle:<number>:timed-flash': {
    press: (app, parameters) => timedFlash(app, atHandle(app, parameters)),
    state: flashAtHandle,
  },

  'playback:<id>:select': {
    press(app, parameters) {
      const playback = withId(app, parameters);
      if (playback) pressPlaybackHandle(app, playback);
    },
    state: (app, { id }) => findPlayback(app, id) && app.playback.getState().selectedPlaybackId === id,
  },
  'playback:<id>:level': {
    follow: (app, parameters, input) => moveFader(app, withId(app, parameters), input),
    state: (app, parameters) => levelOf(app, withId(app, parameters), 'fader'),
  },
  'playback:<id>:flash': {
    follow: (app, parameters, input) => flash(app, withId(app, parameters), input),
    // Looks at the level alone, without the exception for cue lists that the handle keys make.
    state: (app, parameters) => levelOf(app, withId(app, parameters), 'flash'),
  },
  'playback:<id>:timed-flash': {
    press: (app, parameters) => timedFlash(app, withId(app, parameters)),
    state: (app, parameters) => levelOf(app, withId(app, parameters), 'flash'),
  },
  'playback:<id>:release': { press: (app, { id }) => releasePlayback(app, id), state: hasNoState },
  'playback:<id>:go': cueListKey(onGoCueList),
  'playback:<id>:go-back': cueListKey(onBackCueList),

  'master:<masterType>:<number>:level': {
    // Masters count from 1, so a number of 0 is taken as the first one.
    follow: (app, { masterType, number }, { value }) => setMasterLevel(app, masterType, Math.max(1, number), value),
    state: (app, parameters) =>
      masterControlLevel(
        showOf(app),
        writeTarget('master:<masterType>:<number>:level', parameters),
        app.playback.getState().levels,
      ),
  },
  'executor:<number>:fire': {
    follow(app, { number }, { value, pressed, pressEdge }) {
      const executor = executorOf(app, number);
      // Anything but a flash fires once at the press edge and ignores the further values and the
      // release. An executor number that does not exist also ends here, without effect.
      if (executor?.action !== 'flash') {
        if (executor && pressEdge) fireExecutor(app, number);
        return;
      }
      // A macro runs once for each press, however the fader goes on.
      const holdsMacro = findPlayback(app, executor.playbackId ?? '')?.assignedType === 'macro';
      // A flash follows the control: values of 30 and then 60 are both passed on, and letting go
      // sends 0. When it holds a macro, the same two values lead to one call, at the press edge.
      if (pressEdge || !holdsMacro) pressFlashExecutor(app, number, pressed ? value : 0);
    },
    state(app, { number }) {
      const executor = executorOf(app, number);
      const playback = findPlayback(app, executor?.playbackId ?? '');
      if (!executor || !playback) return undefined;
      // A toggle is shown as on or off by its fader, so any level above 0 lights it. The other
      // actions return the flash level itself, which lets the control show how far it is up.
      if (executor.action === 'toggle') return currentLevel(app, playback, 'fader') > 0;
      return currentLevel(app, playback, 'flash');
    },
  },
};
