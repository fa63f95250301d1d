import { playbackCue, playbackLevel } from '../../../domain/engine/playbacks';
import { allCellTargetIds, allPersonalityAttributes } from '../../../domain/patch/attribute-targets';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import { describeLook } from '../../../domain/playback/contents';
import type { Cue, CueValues } from '../../../domain/records/cues';
import type { Attribute } from '../../../domain/records/fixture-types';
import type { ChannelSource } from '../../../domain/records/light';
import type { Fixture } from '../../../domain/records/patch';
import { fixturePersonality } from '../../../domain/show/show-index';
import { activeGobosFromDmx } from '../../../domain/visualiser/beam-from-dmx';
import type { ReadPercent } from '../../../domain/visualiser/light-from-dmx';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { drivingSource } from '../programmer/driving-source';
import { findPlayback } from './levels';
import { tellOnce } from './say-once';

/**
 * What was white when it was recorded comes back blue when a hand has made its lamps blue since, and what had no gobo with
 * that of a later cue; heads point to where an earlier look has sent them. Nobody remembers that, but once it was said of a
 * lamp, people know. `values` are all that the look brings, also from cues before it: the lamps may not follow them yet.
 */
export function describeHeldLooks(
  app: App,
  cue: Cue,
  values = cue.values,
  name = `cue ${cue.number}`,
): string | undefined {
  for (const { parts, fixtures } of findMissingParts(app, cue, values, ({ source }) => source === 'LTP hold')) {
    const subjects = fixtures.flatMap(({ id }) => parts.map((part) => `${part} held in ${id}`));
    const words = tellOnce(app, subjects, () => {
      const [first, ...others] = fixtures.map(fixtureDisplayLabel);
      const more = others.length > 0 ? ` and ${others.length} more` : '';
      const stays = parts.length > 1 ? 'the last ones stay' : 'the last one stays';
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

/** Whether what drives an attribute of a lamp now has nothing to do with the look. */
type IsForeign = (driver: ChannelSource) => boolean;

interface MissingParts {
  parts: string[];
  fixtures: Fixture[];
}

/** What lamps that a cue lights show at this moment and `values` don't give them. Those that lack the same are together. */
export function findMissingParts(app: App, cue: Cue, values: CueValues, isForeign: IsForeign): MissingParts[] {
  const found = new Map<string, MissingParts>();
  for (const fixture of app.show.getState().show.fixtures) {
    const { value = 0 } = cue.values[fixture.id]?.dimmer ?? {};
    const parts = value > 0 ? missingParts(app, fixture, values, isForeign) : [];
    if (parts.length === 0) continue;
    const alike = found.get(listed(parts));
    if (alike) alike.fixtures.push(fixture);
    else found.set(listed(parts), { parts, fixtures: [fixture] });
  }
  return [...found.values()];
}

export const listed = (parts: readonly string[]) => parts.join(', ').replace(/, ([^,]*)$/, ' or $1');

/** They aren't those in which the lamp begins. */
function missingParts(app: App, fixture: Fixture, values: CueValues, isForeign: IsForeign): string[] {
  const { show } = app.show.getState();
  const output = latestOutput(app);
  const personality = fixturePersonality(show, fixture);
  const shown = ({ key, homeValue }: Attribute) => output.value(fixture.id, key) ?? homeValue;
  const isInLook = ({ key }: Attribute) =>
    [fixture.id, ...allCellTargetIds(fixture, personality, key)].some((id) => values[id]?.[key] !== undefined);
  const isMissing = (attribute: Attribute) => {
    if (Math.abs(shown(attribute) - attribute.homeValue) <= 1 || isInLook(attribute)) return false;
    const driver = drivingSource(show, output, fixture.id, attribute.key);
    return driver !== undefined && isForeign(driver);
  };

  // Of a colour that is there in part, the rest has a name.
  const missing = (part: string, attributes: readonly Attribute[]) => {
    const names = attributes.filter(isMissing).map(({ name }) => name);
    return names.length === 0 || attributes.some(isInLook) ? names : [part];
  };
  const attributes = allPersonalityAttributes(personality);
  const colours = attributes.filter(({ group }) => group === 'colour');
  const directions = attributes.filter(({ key }) => key === 'pan' || key === 'tilt');
  const widths = attributes.filter(({ key }) => key === 'zoom' || key === 'iris');
  // Not every value of a wheel brings a gobo into the beam, and the cue may have one on another wheel.
  const gobos = (read: ReadPercent) => activeGobosFromDmx(personality.attributes, read).length;
  const withoutMissing = (attribute: Attribute) => (isMissing(attribute) ? attribute.homeValue : shown(attribute));
  const hasGobo = gobos(shown) > 0 && gobos(withoutMissing) === 0;
  return [
    ...missing('colour', colours),
    ...(hasGobo ? ['gobo'] : []),
    ...missing('beam width', widths),
    ...missing('position', directions),
  ];
}
