import { clampNumber } from '../../../domain/core/numbers';
import {
  clampTempo,
  masterHandles,
  masterLevelToFader,
  setOwnMasterLevel,
  tappedTempo,
  tempoToMasterLevel,
} from '../../../domain/playback/master-levels';
import { masterMaximumLevel } from '../../../domain/playback/masters';
import type { Master, MasterType } from '../../../domain/playback/records';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';
import { produce } from '../../app/produce';
import { updateShow, updateShowRuntime } from '../../app/show-changes';
import { setPlaybackFader } from './faders';
import { findPlayback, rephasePixelMapperLayers, setPlaybackRuntimeLevel } from './levels';

/** A controller sets a master itself. Its faders on the screen follow. */
export function setMasterLevel(app: App, type: MasterType, number: number, value: number): void {
  const level = clampNumber(value, 0, masterMaximumLevel(type));
  const now = app.clock.now();
  const { show } = app.show.getState();
  const master = show.masters.find((candidate) => candidate.type === type && candidate.number === number);
  const set = ({ masters }: { masters: Master[] }) => setOwnMasterLevel(masters, { type, number }, level, now);
  if (master?.type === 'speed' && master.pixelLayerIds.length > 0) {
    rephasePixelMapperLayers(app, app.playback.getState().levels, now / 1000, produce(show, set));
  }
  updateShowRuntime(app, set);
  if (!master) return;
  for (const handle of masterHandles(show.playbacks, master.id)) {
    const fader = masterLevelToFader(handle, type, level);
    setPlaybackRuntimeLevel(app, handle.id, 'fader', fader, { preservePixelMapperPhase: false });
  }
}

/** The last tap on each speed master of this window, in monotonic milliseconds. */
const taps = perApp(() => new Map<string, number>());

/** The tempo keys of a speed master. */
export function adjustSpeedMasterTempo(app: App, playbackId: string, action: 'tap' | 'half' | 'double'): void {
  const playback = findPlayback(app, playbackId);
  if (playback?.assignedType !== 'master') return;
  const master = byId(app.show.getState().show.masters).get(playback.assignedId ?? '');
  if (master?.type !== 'speed') return;
  const present = master.bpm ?? 120;
  const bpm = action === 'tap' ? tapTempo(app, master.id) : clampTempo(action === 'half' ? present / 2 : present * 2);
  if (bpm === undefined) {
    app.status.say(`Tap ${master.name} again to set tempo`);
    return;
  }
  const now = app.clock.now();
  updateShow(
    app,
    ({ masters }) => {
      const changed = masters.find(({ id }) => id === master.id);
      if (changed) Object.assign(changed, { bpm, updatedAt: now });
    },
    `Set ${master.name} tempo`,
  );
  setPlaybackFader(app, playbackId, masterLevelToFader(playback, 'speed', tempoToMasterLevel(bpm)));
  app.status.say(`${master.name}: ${Math.round(bpm)} BPM`);
}

function tapTempo(app: App, masterId: string): number | undefined {
  const last = taps(app);
  const now = app.clock.monotonic();
  const before = last.get(masterId);
  last.set(masterId, now);
  return tappedTempo(before === undefined ? undefined : now - before);
}
