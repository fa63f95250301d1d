/*
 * Sets the level of a master and the tempo of a speed master. A value from a controller goes into
 * the show first and then out to the faders of the master's handles; a tempo key stores the BPM
 * and then moves the fader of the pressed handle, from which the level follows. Undo history is
 * recorded before the tempo changes, and the tempo line is written last.
 */
import { clampNumber } from '../../../domain/core/numbers';
import { resolveMasterLevel } from '../../../domain/engine/masters';
import {
  clampTempo,
  masterHandleRange,
  masterHandles,
  masterLevelToFader,
  masterLevelToTempo,
  setOwnMasterLevel,
  tappedTempo,
  tempoToMasterLevel,
} from '../../../domain/playback/master-levels';
import { masterMaximumLevel } from '../../../domain/playback/masters';
import type { MasterType, Playback } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { recordUndoHistory } from '../../app/history';
import { takeChannel } from '../../app/motion';
import { perApp } from '../../app/per-app';
import { asPartOf, presentMoment } from '../../app/run-on';
import { updateShow, updateShowRuntime } from '../../app/show-changes';
import { setPlaybackFader } from './faders';
import { findPlayback, isFaderOnItsWay, setPlaybackRuntimeLevel } from './levels';
import { renewTempo, sayTempo } from './tempo-line';

/** A controller sets a master itself. Its faders on the screen follow. */
export function setMasterLevel(app: App, type: MasterType, number: number, value: number): void {
  const level = clampNumber(value, 0, masterMaximumLevel(type));
  const now = app.clock.now();
  const { show } = app.show.getState();
  // Looked up before the update: a master that the update makes has no handles yet, so there is
  // nothing more to do for it.
  const master = show.masters.find((candidate) => candidate.type === type && candidate.number === number);
  updateShowRuntime(app, ({ masters }) => setOwnMasterLevel(masters, { type, number }, level, now));
  if (!master) return;
  renewTempo(app, master.id);
  for (const handle of masterHandles(show.playbacks, master.id)) {
    // Ends a fade still running on this fader, which would otherwise go on and overwrite the level
    // set next.
    takeChannel(app, handle.id, 'fader');
    setPlaybackRuntimeLevel(app, handle.id, 'fader', masterLevelToFader(handle, type, level));
  }
}

/** The last tap on each speed master of this window (monotonic milliseconds), and whether it has set the tempo. */
const taps = perApp(() => new Map<string, { at: number; hasSet: boolean }>());

/** The tempo keys of a speed master. */
export function adjustSpeedMasterTempo(app: App, playbackId: string, action: 'tap' | 'half' | 'double'): void {
  const playback = findPlayback(app, playbackId);
  if (playback?.assignedType !== 'master') return;
  const master = byId(app.show.getState().show.masters).get(playback.assignedId ?? '');
  if (master?.type !== 'speed') return;
  // All taps of one go are one undo step.
  const history = action !== 'tap' || !taps(app).get(master.id)?.hasSet;
  // A tap overwrites the entry of this master, so whether it has already set a tempo is read
  // above, before this.
  const bpm = action === 'tap' ? tapTempo(app, master.id) : scaledTempo(app, playback, action === 'half' ? 0.5 : 2);
  if (bpm === undefined) {
    app.status.say(`Tap ${master.name} again to set tempo`);
    return;
  }
  const now = app.clock.now();
  if (history) recordUndoHistory(app, `Set ${master.name} tempo`);
  updateShow(
    app,
    ({ masters }) => {
      const changed = masters.find(({ id }) => id === master.id);
      if (changed) Object.assign(changed, { bpm: clampTempo(bpm), updatedAt: now });
    },
    undefined,
    { history: false },
  );
  const fader = masterLevelToFader(playback, 'speed', tempoToMasterLevel(bpm));
  asPartOf(app, presentMoment(app), () => setPlaybackFader(app, playbackId, fader));
  sayTempo(app, master, bpm);
}

/** So many times what runs now, as far as the fader reaches. */
function scaledTempo(app: App, playback: Playback, factor: number): number {
  // While the fader moves, the live level is just a value in passing. Without it the level comes
  // from the show, so a second double during a fade from 24 to 48 BPM gives 96.
  const levels = isFaderOnItsWay(app, playback.id) ? {} : app.playback.getState().levels;
  const level = resolveMasterLevel(app.show.getState().show, playback.assignedId ?? '', levels) ?? 100;
  const { min, max } = masterHandleRange(playback, 'speed');
  return masterLevelToTempo(clampNumber(level * factor, min, max));
}

function tapTempo(app: App, masterId: string): number | undefined {
  const last = taps(app);
  const at = app.clock.monotonic();
  const before = last.get(masterId);
  const bpm = tappedTempo(before && at - before.at);
  // Kept even when no tempo came of it, so the next tap is measured from this one. After too long
  // a pause hasSet is false again, and the next tapped tempo gets an undo step of its own.
  last.set(masterId, { at, hasSet: bpm !== undefined });
  return bpm;
}
