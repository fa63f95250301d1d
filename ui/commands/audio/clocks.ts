/*
 * Edits the timecode clocks of the show and keeps an audio input open for each LTC clock that is
 * to listen. The commands open and close nothing themselves: they change the show, and
 * `listenToClocks` watches it and brings the open inputs in line with it. What an input hears goes
 * on as frames with the id of its clock, while levels and status go to their own stores. A cue
 * list names its clock by id and holds a copy of its source, so edits of a clock must reach its
 * lists as well.
 */
import { createId } from '../../../domain/core/ids';
import { newName } from '../../../domain/core/text';
import { cueListTimecodePosition } from '../../../domain/cues/clock';
import type { CueList, TimecodeClock } from '../../../domain/records/cues';
import type { App } from '../../app/app';
import { updateShow, updateShowRuntime } from '../../app/show-changes';
import { watch } from '../../app/store';
import { isPrimary } from '../../app/window-context';
import { findCueList, updateCueList } from '../playback/cue-lists';
import { keepListening } from './listen';
import { readings } from './state';
import { handleTimecodeFrame, setClockStatus, waitingFor } from './timecode';

// The named timecode inputs of the show.

export function addTimecodeClock(app: App): void {
  updateShow(
    app,
    (show) => {
      // A show may come without any list of clocks, so it is made here at the first need.
      show.timecodeClocks ??= [];
      const name = newName('Timecode Clock', show.timecodeClocks);
      show.timecodeClocks.push({ id: createId('timecode-clock'), name, source: 'ltc', inputChannel: 1 });
    },
    'Add timecode clock',
  );
}

/** Another input starts with its first channel, and with another source nothing of the old one is left. Both stop the clock. */
export function changeTimecodeClock(app: App, clockId: string, fields: Partial<TimecodeClock>): void {
  const clock = app.show.getState().show.timecodeClocks?.find(({ id }) => id === clockId);
  if (!clock) return;
  // The key alone counts, so naming the same source again also resets the clock.
  const isOther = 'source' in fields;
  const stops = isOther || (clock.source === 'ltc' && ('inputId' in fields || 'inputChannel' in fields));
  // Must come before the edit: `setListening` ignores clocks that are not LTC, so after a change
  // to `mtc` the `listening` mark would stay.
  if (stops) stopTimecodeClock(app, clockId);
  updateShow(
    app,
    ({ timecodeClocks, cueLists }) => {
      const changed = timecodeClocks?.find(({ id }) => id === clockId);
      if (!changed) return;
      if (isOther) Object.assign(changed, { inputId: undefined, senderAddress: undefined });
      // Set before `fields` are applied, so a channel given in the same edit wins. With `inputId`
      // alone the channel becomes 1; with `inputId` and `inputChannel: 3` it becomes 3.
      if (isOther || 'inputId' in fields) changed.inputChannel = 1;
      Object.assign(changed, fields);
      // The copied source has to follow the clock, or the lists would wait for timecode of the old
      // kind.
      for (const cueList of cueLists) if (cueList.timecodeClockId === clockId) cueList.timecodeSource = changed.source;
    },
    `Edit ${clock.name}`,
  );
}

/** The list stands where its old clock has taken it, until the new one is heard. Without a clock it has its own. */
export function chooseTimecodeClock(app: App, cueListId: string, clockId: string | undefined): void {
  const cueList = findCueList(app, cueListId);
  if (!cueList) return;
  // An id that no clock has gives undefined, which ends in the same way as choosing none.
  const clock = app.show.getState().show.timecodeClocks?.find(({ id }) => id === clockId);
  const fields: Partial<CueList> = {
    timecodeClockId: clock?.id,
    timecodeSource: clock?.source ?? 'internal',
    playedByHand: undefined,
    timecodeRunning: false,
    timecodePausedAt: cueListTimecodePosition(cueList, app.clock.now()),
    timecodeStartedAt: undefined,
  };
  updateCueList(app, cueListId, fields, 'Change cue list timecode source');
}

/** What listened to it goes on with its own clock, which stands still. */
export function deleteTimecodeClock(app: App, clockId: string): void {
  const clock = app.show.getState().show.timecodeClocks?.find(({ id }) => id === clockId);
  if (!clock) return;
  // Done while the clock is still in the show, as `setListening` looks it up there.
  stopTimecodeClock(app, clockId);
  updateShow(
    app,
    (show) => {
      show.timecodeClocks = show.timecodeClocks?.filter(({ id }) => id !== clockId);
      for (const cueList of show.cueLists) {
        if (cueList.timecodeClockId !== clockId) continue;
        const none = { timecodeSource: 'internal', timecodeClockId: undefined, playedByHand: undefined } as const;
        Object.assign(cueList, none, { timecodeRunning: false });
      }
    },
    `Delete ${clock.name}`,
  );
}

/** The primary window listens for as long as the show says so, also after the next start. */
export function startTimecodeClock(app: App, clockId: string): void {
  setListening(app, clockId, true);
}

export function stopTimecodeClock(app: App, clockId: string): void {
  setListening(app, clockId, false);
}

function setListening(app: App, clockId: string, isOn: boolean): void {
  const clock = app.show.getState().show.timecodeClocks?.find(({ id }) => id === clockId);
  // Unknown clocks, other sources and a state that is already right end here, so the show is not
  // changed for nothing.
  if (clock?.source !== 'ltc' || (clock.listening === true) === isOn) return;
  updateShowRuntime(app, ({ timecodeClocks }) => {
    const changed = timecodeClocks?.find(({ id }) => id === clockId);
    // Off is stored as undefined, not as false.
    if (changed) changed.listening = isOn || undefined;
  });
}

/** Each LTC clock that is to listen has an input of its own, in the primary window only. */
export function listenToClocks(app: App): () => void {
  const listeners = new Map<string, { input: string; stop(): void }>();
  const follow = () => {
    // Any other window sees no clocks, so one that stops being the primary closes what it had
    // open.
    const clocks = isPrimary(app) ? (app.show.getState().show.timecodeClocks ?? []) : [];
    const wanted = new Map(
      clocks.flatMap((clock) => (clock.source === 'ltc' && clock.listening ? [[clock.id, clock] as const] : [])),
    );
    // Old inputs are closed before new ones are opened, so a clock that changes its channel never
    // holds two.
    for (const [id, { input, stop }] of listeners) {
      const clock = wanted.get(id);
      // An edit that leaves input and channel alone, such as a new name, does not interrupt the
      // listening.
      if (clock && inputOf(clock) === input) continue;
      stop();
      listeners.delete(id);
      setClockStatus(app, id, 'Stopped');
      // Only the level drops to 0; the last timecode text stays.
      readings(app).setState((before) => ({ [id]: { ...before[id], level: 0 } }));
    }
    for (const [id, clock] of wanted) {
      if (!listeners.has(id)) listeners.set(id, { input: inputOf(clock), stop: listen(app, clock) });
    }
  };
  const stops = [
    watch(app.show, ({ show }) => show.timecodeClocks, follow),
    watch(app.window, () => isPrimary(app), follow),
  ];
  // Clocks already marked as listening are opened now, without waiting for a change.
  follow();
  return () => {
    for (const stop of stops) stop();
    // The `listening` marks stay in the show, so a later call opens the same inputs again.
    for (const { stop } of listeners.values()) stop();
  };
}

/**
 * Tells whether an open input still fits its clock: channel 2 of `usb-1` gives `2:usb-1`.
 */
const inputOf = ({ inputId = '', inputChannel = 1 }: TimecodeClock) => `${inputChannel}:${inputId}`;

function listen(app: App, { id, inputId = '', inputChannel = 1 }: TimecodeClock): () => void {
  setClockStatus(app, id, 'Opening the audio input');
  return keepListening(
    app,
    inputId,
    { channel: inputChannel, task: 'timecode' },
    {
      hear({ level, frames = [] }) {
        // A message may carry frames without a level, and then the old level stays. A level of 0
        // is stored.
        if (level !== undefined) readings(app).setState((before) => ({ [id]: { ...before[id], level } }));
        for (const frame of frames) handleTimecodeFrame(app, { ...frame, source: 'ltc', inputId, clockId: id });
      },
      opened: (channelCount) => setClockStatus(app, id, waitingFor.ltc, channelCount),
      failed: (reason) => setClockStatus(app, id, reason),
    },
  );
}
