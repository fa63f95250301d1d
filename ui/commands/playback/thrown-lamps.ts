import { effectiveValueTiming } from '../../../domain/cues/cue-timing';
import { playbackCue } from '../../../domain/engine/playbacks';
import { isColourMixKey } from '../../../domain/fixtures/attributes';
import type { Playback } from '../../../domain/records/playback';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { perApp } from '../../app/per-app';
import { drivingSource } from '../programmer/driving-source';
import { findPlayback } from './levels';
import { sayOnce } from './say-once';

interface Shown {
  id: string;
  key: string;
  value: number;
}

const before = perApp(() => new Map<string, Shown[]>());

const isTurn = (key: string) => key === 'pan' || key === 'tilt';

/** Of a look whose fader leaves 0: what its lit lamps show that it will change without a fade. */
export function noteLitLamps(app: App, playback: Playback): void {
  const cue = playbackCue(app.show.getState().show, playback);
  if (!cue || playback.faderMode === 'fade-to-fader') return;
  const output = latestOutput(app);
  const isLit = (id: string) => (output.value(id, 'dimmer') ?? output.value(baseFixtureId(id), 'dimmer') ?? 0) > 0;
  const shown = Object.entries(cue.values).flatMap(([id, inner]) => {
    if (!isLit(id)) return [];
    return Object.entries(inner).flatMap(([key, stored]) => {
      const value = isTurn(key) || isColourMixKey(key) ? output.value(id, key) : undefined;
      const fades = effectiveValueTiming(cue, undefined, id, stored).fadeTime > 0;
      return value === undefined || fades ? [] : [{ id, key, value }];
    });
  });
  before(app).set(playback.id, shown);
}

/** The first percent takes heads and colours all the way, before an audience. Says so once. False when nothing was said. */
export function noteThrownLamps(app: App, playbackId: string): boolean {
  const { show } = app.show.getState();
  const playback = findPlayback(app, playbackId);
  const cue = playback && playbackCue(show, playback);
  const shown = before(app).get(playbackId);
  before(app).delete(playbackId);
  if (!cue || !shown) return false;
  const name = playback.label || cue.name;
  const output = latestOutput(app);
  const thrown = shown.filter(
    ({ id, key, value }) =>
      Math.abs((output.value(id, key) ?? value) - value) > 1 && drivingSource(show, output, id, key)?.source === name,
  );
  if (thrown.length === 0) return false;
  const what = thrown.some(({ key }) => isTurn(key)) ? 'moved lit heads' : 'coloured lit lamps';
  return sayOnce(app, `thrown lamps of ${cue.id}`, () => `${name} ${what} at once. Edit it: fader mode Fade To Fader`);
}
