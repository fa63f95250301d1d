import { effectiveValueTiming } from '../../../domain/cues/cue-timing';
import { withEffectColours } from '../../../domain/engine/effect-outputs';
import { playbackCue } from '../../../domain/engine/playbacks';
import { isColourMixKey } from '../../../domain/fixtures/attributes';
import { describeLook } from '../../../domain/playback/contents';
import type { Cue } from '../../../domain/records/cues';
import type { Playback } from '../../../domain/records/playback';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { perApp } from '../../app/per-app';
import { drivingSource } from '../programmer/driving-source';
import { findPlayback } from './levels';
import { sayOnce, tellOnce } from './say-once';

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
  const shown = unfadedValues(cue).flatMap(({ id, key }) => {
    const value = isLit(id) ? output.value(id, key) : undefined;
    return value === undefined ? [] : [{ id, key, value }];
  });
  before(app).set(playback.id, shown);
}

/** Where a look sends heads and colours without a fade. */
function unfadedValues(cue: Cue): Pick<Shown, 'id' | 'key'>[] {
  return Object.entries(cue.values).flatMap(([id, inner]) =>
    Object.entries(inner).flatMap(([key, stored]) => {
      if (!isTurn(key) && !isColourMixKey(key)) return [];
      return effectiveValueTiming(cue, undefined, id, stored).fadeTime > 0 ? [] : [{ id, key }];
    }),
  );
}

/**
 * Whether a look that is to replace others needs Fade To Fader as well, or it throws their lamps. Whoever asks says so, and
 * nobody has to read it again.
 */
export function needsFadeToFader(app: App, { faderMode }: Playback, cue: Cue): boolean {
  const values = withEffectColours(app.show.getState().show, cue);
  if (faderMode === 'fade-to-fader' || unfadedValues({ ...cue, values }).length === 0) return false;
  tellOnce(app, thrownLampsOf(cue), () => '');
  return true;
}

const thrownLampsOf = ({ id }: Cue) => `thrown lamps of ${id}`;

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
  const look = describeLook(show, playback, cue);
  return sayOnce(app, thrownLampsOf(cue), () => `${look} ${what} at once. Edit it: fader mode Fade To Fader`);
}
