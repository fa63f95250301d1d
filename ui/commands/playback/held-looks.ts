import { storedLevel } from '../../../domain/cues/stored-level';
import { playbackCue, playbackLevel } from '../../../domain/engine/playbacks';
import { allCellTargetIds, allPersonalityAttributes } from '../../../domain/patch/attribute-targets';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import { describeLook } from '../../../domain/playback/contents';
import type { Cue, CueValues } from '../../../domain/records/cues';
import type { Attribute } from '../../../domain/records/fixture-types';
import type { ChannelSource } from '../../../domain/records/light';
import type { Fixture } from '../../../domain/records/patch';
import { baseFixtureId, fixturePersonality } from '../../../domain/show/show-index';
import { activeGobosFromDmx } from '../../../domain/visualiser/beam-from-dmx';
import type { ReadPercent } from '../../../domain/visualiser/light-from-dmx';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { drivingSource } from '../programmer/driving-source';
import { leftSince } from './left-values';
import { findPlayback } from './levels';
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

/** Whether what drives an attribute of a lamp now has nothing to do with the look. */
type IsForeign = (driver: ChannelSource) => boolean;

interface MissingParts {
  parts: string[];
  fixtures: Fixture[];
  /** Each part in each lamp, and since when it has been left there. */
  left: string[];
}

/**
 * What lamps of a cue show at this moment and `values` don't give them, if those light them. Lamps that lack the same are
 * together.
 */
export function findMissingParts(app: App, cue: Cue, values: CueValues, isForeign: IsForeign): MissingParts[] {
  const found = new Map<string, MissingParts>();
  const own = new Set(Object.keys(cue.values).map(baseFixtureId));
  // The dimmer of many a moving head belongs to a cell.
  const lit = new Set(
    Object.keys(values)
      .filter((id) => (storedLevel(values, id) ?? 0) > 0)
      .map(baseFixtureId),
  );
  for (const fixture of app.show.getState().show.fixtures) {
    const { id } = fixture;
    const missing = own.has(id) && lit.has(id) ? missingParts(app, fixture, values, isForeign) : [];
    if (missing.length === 0) continue;
    const parts = missing.map(({ part }) => part);
    const alike = found.get(listed(parts)) ?? { parts, fixtures: [], left: [] };
    alike.fixtures.push(fixture);
    alike.left.push(...missing.map(({ part, since }) => `${part} held in ${id} since ${since}`));
    found.set(listed(parts), alike);
  }
  return [...found.values()];
}

export const listed = (parts: readonly string[]) => parts.join(', ').replace(/, ([^,]*)$/, ' or $1');

interface MissingPart {
  part: string;
  since: number;
}

/** They aren't those in which the lamp begins. */
function missingParts(app: App, fixture: Fixture, values: CueValues, isForeign: IsForeign): MissingPart[] {
  const { show } = app.show.getState();
  const output = latestOutput(app);
  const personality = fixturePersonality(show, fixture);
  const shown = ({ key, homeValue }: Attribute) => output.value(fixture.id, key) ?? homeValue;
  const targets = ({ key }: Attribute) => [fixture.id, ...allCellTargetIds(fixture, personality, key)];
  const isInLook = (attribute: Attribute) => targets(attribute).some((id) => values[id]?.[attribute.key] !== undefined);
  const isMissing = (attribute: Attribute) => {
    if (Math.abs(shown(attribute) - attribute.homeValue) <= 1 || isInLook(attribute)) return false;
    const driver = drivingSource(show, output, fixture.id, attribute.key);
    return driver !== undefined && isForeign(driver);
  };

  const describe = (part: string, attributes: readonly Attribute[]): MissingPart => {
    const times = attributes.flatMap((attribute) => targets(attribute).map((id) => leftSince(app, id, attribute.key)));
    return { part, since: Math.max(...times) };
  };
  // Of a colour that is there in part, the rest has a name.
  const missing = (part: string, attributes: readonly Attribute[]) => {
    const left = attributes.filter(isMissing);
    if (left.length === 0) return [];
    return attributes.some(isInLook) ? left.map((each) => describe(each.name, [each])) : [describe(part, attributes)];
  };
  const attributes = allPersonalityAttributes(personality);
  const colours = attributes.filter(({ group }) => group === 'colour');
  const wheels = attributes.filter(({ group }) => group === 'gobo');
  const directions = attributes.filter(({ key }) => key === 'pan' || key === 'tilt');
  const widths = attributes.filter(({ key }) => key === 'zoom' || key === 'iris');
  // Not every value of a wheel brings a gobo into the beam, and the cue may have one on another wheel.
  const gobos = (read: ReadPercent) => activeGobosFromDmx(personality.attributes, read).length;
  const withoutMissing = (attribute: Attribute) => (isMissing(attribute) ? attribute.homeValue : shown(attribute));
  const hasGobo = gobos(shown) > 0 && gobos(withoutMissing) === 0;
  return [
    ...missing('colour', colours),
    ...(hasGobo ? [describe('gobo', wheels)] : []),
    ...missing('beam width', widths),
    ...missing('position', directions),
  ];
}
