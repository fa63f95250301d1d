import { playbackCue, playbackLevel } from '../../../domain/engine/playbacks';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import { describeLook } from '../../../domain/playback/contents';
import type { Cue } from '../../../domain/records/cues';
import type { App } from '../../app/app';
import { findPlayback } from './levels';
import { findMissingParts, listed } from './missing-parts';
import { tellOnce } from './say-once';

/**
 * What was white when it was recorded comes back blue when a hand has made its lamps blue since, and what had no gobo with
 * that of a later cue; heads point to where an earlier look has sent them. Nobody remembers that, but once it was said of a
 * lamp, people know, until a hand or a look on a fader leaves something else in it. `values` are all that the look brings,
 * also from cues before it: the lamps may not follow them yet.
 */
export function describeHeldLooks(
  app: App,
  cue: Cue,
  values = cue.values,
  name = `cue ${cue.number}`,
): string | undefined {
  for (const { parts, fixtures, left } of findMissingParts(app, cue, values, ({ source }) => source === 'LTP hold')) {
    const words = tellOnce(app, left, () => {
      const [first, ...others] = fixtures.map(fixtureDisplayLabel);
      const more = others.length > 0 ? ` and ${others.length} more` : '';
      const stays =
        parts.length > 1 ? 'the last ones stay until you set others' : 'the last one stays until you set another';
      return `No ${listed(parts)} in ${name} for ${first}${more}: ${stays}`;
    });
    if (words) return words;
  }
  return undefined;
}

/** The same of a look on a fader that has come up. False when nothing was said. */
export function noteHeldLook(app: App, playbackId: string): boolean {
  const { show } = app.show.getState();
  const playback = findPlayback(app, playbackId);
  const cue = playback && playbackCue(show, playback);
  if (!cue || playbackLevel(playback, app.playback.getState().levels) === 0) return false;
  const words = describeHeldLooks(app, cue, cue.values, describeLook(show, playback, cue));
  if (words) app.status.say(words);
  return words !== undefined;
}
