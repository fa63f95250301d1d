/*
 * Says the tempo of a master and keeps that line up to date while the master moves. `sayTempo`
 * remembers per app what it said, and `renewTempo` speaks again only while that very text is still
 * in the status line.
 */
import { resolveMasterLevel } from '../../../domain/engine/masters';
import { masterLevelToTempo } from '../../../domain/playback/master-levels';
import type { Master } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { perApp } from '../../app/per-app';

const said = perApp(() => ({ masterId: '', text: '' }));

export function sayTempo(app: App, { id, name }: Master, bpm: number): void {
  const text = `${name}: ${Math.round(bpm)} BPM`;
  Object.assign(said(app), { masterId: id, text });
  app.status.say(text);
}

/** A master has moved. Where the status line still tells its tempo, that follows. */
export function renewTempo(app: App, masterId: string | undefined): void {
  const last = said(app);
  // Anything said since ends the updating. An undefined id stops here too, even before the first
  // tempo, since the remembered id starts as an empty string.
  if (last.masterId !== masterId || last.text !== app.status.store.getState().text) return;
  const { show } = app.show.getState();
  const master = byId(show.masters).get(masterId);
  const level = resolveMasterLevel(show, masterId, app.playback.getState().levels);
  if (master && level !== undefined) sayTempo(app, master, masterLevelToTempo(level));
}
