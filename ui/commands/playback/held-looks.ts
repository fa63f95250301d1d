import { capitalise } from '../../../domain/core/text';
import { playbackCue, playbackLevel } from '../../../domain/engine/playbacks';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import { describeLook } from '../../../domain/playback/contents';
import type { Cue } from '../../../domain/records/cues';
import type { Fixture } from '../../../domain/records/patch';
import type { ProgrammerValues } from '../../../domain/records/programmer';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { findPlayback } from './levels';
import { findLeftParts, findMissingParts, listed } from './missing-parts';
import { tellOnce } from './say-once';

/** A rehearsal later nobody knows why a look has another colour. */
const FORGOTTEN_MS = 120_000;

/**
 * What was white when it was recorded comes back blue when a hand has made its lamps blue since, and what had no gobo with
 * that of a later cue; heads point to where an earlier look has sent them. Nobody remembers that, but once it was said of a
 * lamp, people know for a while, until a hand or a look on a fader leaves something else in it. `values` are all that the
 * look brings, also from cues before it: the lamps may not follow them yet.
 */
export function describeHeldLooks(
  app: App,
  cue: Cue,
  values = cue.values,
  name = `cue ${cue.number}`,
): string | undefined {
  for (const { parts, fixtures, left } of findMissingParts(app, cue, values, ({ source }) => source === 'LTP hold')) {
    const words = tellOnce(
      app,
      left,
      () => {
        const stays =
          parts.length > 1 ? 'the last ones stay until you set others' : 'the last one stays until you set another';
        return `No ${listed(parts)} in ${name} for ${nameFirst(fixtures)}: ${stays}`;
      },
      FORGOTTEN_MS,
    );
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

/** Heads stay where a hand has left them, and that is no surprise. */
const places = ['pan', 'tilt', 'zoom', 'iris'];

/** What lit lamps keep of the values that a hand has let go of, as no look gives them anything else. */
export function describeLeftByHand(app: App, values: ProgrammerValues): string | undefined {
  const { fixtures: all, palettes } = app.show.getState().show;
  const held = new Set(Object.keys(values).map(baseFixtureId));
  const [found, ...rest] = findLeftParts(
    app,
    all.filter(({ id }) => held.has(id)),
    ({ source, fixtureId, attribute }) =>
      source === 'LTP hold' && !places.includes(attribute) && values[fixtureId]?.[attribute] !== undefined,
  );
  if (!found) return undefined;
  const { parts, fixtures, left } = found;
  const others = rest.reduce((sum, group) => sum + group.fixtures.length, 0);
  const hasPalette =
    others === 0 && `${parts}` === 'gobo' && palettes.some(({ type, name }) => type === 'gobo' && name === 'No Gobo');
  const way = hasPalette ? 'the palette No Gobo' : 'Reset in the Attribute Editor';
  const stay = parts.length > 1 ? 'stay' : 'stays';
  const them = parts.length > 1 || others > 0 ? 'them' : 'it';
  const where = nameFirst(fixtures) + (others > 0 ? `, something in ${others} other${others > 1 ? 's' : ''}` : '');
  const words = `${capitalise(listed(parts, 'and'))} ${stay} in ${where}: ${way} takes ${them} out`;
  // The next GO need not say it again.
  tellOnce(app, left, () => words);
  return words;
}

function nameFirst(fixtures: readonly Fixture[]): string {
  const [first, ...others] = fixtures.map(fixtureDisplayLabel);
  return others.length > 0 ? `${first} and ${others.length} more` : `${first}`;
}
