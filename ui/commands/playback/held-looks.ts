import { playbackCue, playbackLevel } from '../../../domain/engine/playbacks';
import { allCellTargetIds, allPersonalityAttributes } from '../../../domain/patch/attribute-targets';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { Cue, CueValues } from '../../../domain/records/cues';
import type { Attribute } from '../../../domain/records/fixture-types';
import type { Fixture } from '../../../domain/records/patch';
import { fixturePersonality } from '../../../domain/show/show-index';
import { activeGobosFromDmx } from '../../../domain/visualiser/beam-from-dmx';
import type { ReadPercent } from '../../../domain/visualiser/light-from-dmx';
import type { App } from '../../app/app';
import { drivingSource } from '../programmer/driving-source';
import { latestOutput } from '../programmer/latest-output';
import { findPlayback } from './levels';
import { sayOnce } from './say-once';

/**
 * What was white when it was recorded comes back blue when a hand has made its lamps blue since, and what had no gobo with
 * that of a later cue; heads point to where an earlier look has sent them. Nobody remembers that. `values` are all that the
 * look brings, also from cues before it: the lamps may not follow them yet.
 */
export function describeHeldLooks(app: App, cue: Cue, values = cue.values): string | undefined {
  const { fixtures } = app.show.getState().show;
  const held = fixtures.flatMap((fixture) => {
    const { value = 0 } = cue.values[fixture.id]?.dimmer ?? {};
    const parts = value > 0 ? heldParts(app, fixture, values) : [];
    return parts.length > 0 ? { fixture, parts, text: listed(parts) } : [];
  });
  const [first] = held;
  if (!first) return undefined;
  const others = held.filter(({ text }) => text === first.text).length - 1;
  const more = others > 0 ? ` and ${others} more` : '';
  const stays = first.parts.length > 1 ? 'the last ones stay' : 'the last one stays';
  return `No ${first.text} in cue ${cue.number} for ${fixtureDisplayLabel(first.fixture)}${more}: ${stays}`;
}

/** The same of a look on a fader that has come up. Says so once. False when nothing was said. */
export function noteHeldLook(app: App, playbackId: string): boolean {
  const playback = findPlayback(app, playbackId);
  const cue = playback && playbackCue(app.show.getState().show, playback);
  if (!cue || playbackLevel(playback, app.playback.getState().levels) === 0) return false;
  return sayOnce(app, `held look of ${cue.id}`, () => describeHeldLooks(app, cue));
}

const listed = (parts: readonly string[]) => parts.join(', ').replace(/, ([^,]*)$/, ' or $1');

/** Neither cue nor hand gives them, and they aren't those in which the lamp begins. */
function heldParts(app: App, fixture: Fixture, values: CueValues): string[] {
  const { show } = app.show.getState();
  const output = latestOutput(app);
  const personality = fixturePersonality(show, fixture);
  const shown = ({ key, homeValue }: Attribute) => output.value(fixture.id, key) ?? homeValue;
  const isInLook = ({ key }: Attribute) =>
    [fixture.id, ...allCellTargetIds(fixture, personality, key)].some((id) => values[id]?.[key] !== undefined);
  const isHeld = (attribute: Attribute) =>
    Math.abs(shown(attribute) - attribute.homeValue) > 1 &&
    drivingSource(show, output, fixture.id, attribute.key)?.source === 'LTP hold' &&
    !isInLook(attribute);

  // Of a colour that is there in part, the rest has a name.
  const missing = (part: string, attributes: readonly Attribute[]) => {
    const held = attributes.filter(isHeld).map(({ name }) => name);
    return held.length === 0 || attributes.some(isInLook) ? held : [part];
  };
  const attributes = allPersonalityAttributes(personality);
  const colours = attributes.filter(({ group }) => group === 'colour');
  const directions = attributes.filter(({ key }) => key === 'pan' || key === 'tilt');
  // Not every value of a wheel brings a gobo into the beam, and the cue may have one on another wheel.
  const gobos = (read: ReadPercent) => activeGobosFromDmx(personality.attributes, read).length;
  const withoutHeld = (attribute: Attribute) => (isHeld(attribute) ? attribute.homeValue : shown(attribute));
  const hasGobo = gobos(shown) > 0 && gobos(withoutHeld) === 0;
  return [...missing('colour', colours), ...(hasGobo ? ['gobo'] : []), ...missing('position', directions)];
}
