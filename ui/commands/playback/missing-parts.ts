import { storedLevel } from '../../../domain/cues/stored-level';
import { isMixOfLights } from '../../../domain/engine/attributes';
import { resolvePaletteValue } from '../../../domain/engine/palette-values';
import { isColourMixKey } from '../../../domain/fixtures/attributes';
import { isColourWheel, letsMixThrough } from '../../../domain/fixtures/colour-wheels';
import { allPersonalityAttributes } from '../../../domain/fixtures/fixture-units';
import { framingPartOf } from '../../../domain/fixtures/framing-parts';
import { allCellTargetIds } from '../../../domain/patch/attribute-targets';
import { attributeFamily } from '../../../domain/programmer/attribute-banks';
import type { Cue, CueValues } from '../../../domain/records/cues';
import type { Attribute, AttributeGroup } from '../../../domain/records/fixture-types';
import type { ChannelSource } from '../../../domain/records/light';
import type { Fixture } from '../../../domain/records/patch';
import { baseFixtureId, fixturePersonality } from '../../../domain/show/show-index';
import { sentTo, whatIsMissing } from '../../../domain/visualiser/display-colour';
import { computeFramingBlades } from '../../../domain/visualiser/framing-blades';
import { type LampOptics, readOptics, type WheelState } from '../../../domain/visualiser/lamp-optics';
import type { ReadPercent } from '../../../domain/visualiser/light-from-dmx';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { drivingSource } from '../programmer/driving-source';
import { framesOf } from '../programmer/live-light';
import { leftSince } from './left-values';

/** Whether what drives an attribute of a lamp now has nothing to do with the look. */
type IsForeign = (driver: ChannelSource) => boolean;

/** The earlier cue from which a value of the look tracks in; nothing for the look's own. */
export type TracksFrom = (targetId: string, key: string) => Cue | undefined;

interface MissingParts {
  parts: string[];
  fixtures: Fixture[];
  /** The cues that give the lamps something else. Empty where nothing does. */
  cues: Set<Cue>;
  /** Each part in each lamp, and since when it has been left there. */
  left: string[];
}

/**
 * What lamps of a cue show at this moment and `values` don't give them, if those light them. What tracks in counts as missing
 * where it differs from what is seen.
 */
export function findMissingParts(
  app: App,
  cue: Cue,
  values: CueValues,
  isForeign: IsForeign,
  tracksFrom: TracksFrom = () => undefined,
): MissingParts[] {
  const own = new Set(Object.keys(cue.values).map(baseFixtureId));
  // The dimmer of many a moving head belongs to a cell.
  const lit = new Set(
    Object.keys(values)
      .filter((id) => (storedLevel(values, id) ?? 0) > 0)
      .map(baseFixtureId),
  );
  const fixtures = app.show.getState().show.fixtures.filter(({ id }) => own.has(id) && lit.has(id));
  return groupAlike(fixtures, (fixture) => missingParts(app, fixture, values, isForeign, tracksFrom));
}

/** Tells of each lamp whether it gives light at this moment. */
export function shiningNow(app: App): (fixture: Fixture) => boolean {
  const { show } = app.show.getState();
  const frames = framesOf({ engine: latestOutput(app) });
  return (fixture) => whatIsMissing(fixturePersonality(show, fixture), sentTo(frames, fixture)) === undefined;
}

/** What those of the lamps that shine at this moment have in their light from something that is over. */
export function findLeftParts(app: App, fixtures: readonly Fixture[], isLeft: IsForeign): MissingParts[] {
  const shines = shiningNow(app);
  return groupAlike(fixtures, (fixture) => {
    const parts = missingParts(app, fixture, {}, isLeft, () => undefined);
    return parts.length > 0 && shines(fixture) ? parts : [];
  });
}

/** Lamps that lack the same are together. What everybody sees comes before heads that point elsewhere. */
function groupAlike(fixtures: readonly Fixture[], missingIn: (fixture: Fixture) => MissingPart[]): MissingParts[] {
  const found = new Map<string, MissingParts & { rank: number }>();
  for (const fixture of fixtures) {
    const { id } = fixture;
    const all = missingIn(fixture);
    for (const isReplaced of [false, true]) {
      const missing = all.filter(({ cues }) => cues.length > 0 === isReplaced);
      if (missing.length === 0) continue;
      const parts = missing.map(({ part }) => part);
      const name = `${parts} ${isReplaced}`;
      const rank = Math.min(...missing.map((each) => each.rank));
      const alike = found.get(name) ?? { parts, fixtures: [], cues: new Set(), left: [], rank };
      alike.fixtures.push(fixture);
      for (const each of missing.flatMap(({ cues }) => cues)) alike.cues.add(each);
      alike.left.push(...missing.map(({ part, since }) => `${part} held in ${id} since ${since}`));
      found.set(name, alike);
    }
  }
  return [...found.values()].sort((a, b) => a.rank - b.rank);
}

export const listed = (parts: readonly string[], last = 'or') => parts.join(', ').replace(/, ([^,]*)$/, ` ${last} $1`);

interface MissingPart {
  part: string;
  since: number;
  cues: Cue[];
  /** The lower, the more it is seen. */
  rank: number;
}

interface Replacement {
  cue: Cue;
  value: number;
}

/** What tracks in and isn't seen now. */
function findReplacement(
  app: App,
  values: CueValues,
  tracksFrom: TracksFrom,
  targetId: string,
  { key, homeValue }: Attribute,
): Replacement | undefined {
  const cue = tracksFrom(targetId, key);
  const stored = values[targetId]?.[key];
  if (!cue || !stored) return undefined;
  const output = latestOutput(app);
  // Effects move a lamp around its place.
  const place = key === 'pan' || key === 'tilt' ? output.positionBase(targetId)?.[key] : undefined;
  const now = place ?? output.storableValue(targetId, key) ?? homeValue;
  const value = resolvePaletteValue(app.show.getState().show, targetId, key, stored);
  return Math.abs(value - now) > 1 ? { cue, value } : undefined;
}

const slotsIn = (wheels: readonly WheelState[]) =>
  wheels.flatMap(({ number, slot }) => (slot ? `${number}.${slot.slot}` : []));

/** What lamps put into their beam, and which of it is there. */
const inserts: readonly (readonly [part: string, family: AttributeGroup, (optics: LampOptics) => string[]])[] = [
  ['gobo', 'gobo', ({ gobos }) => slotsIn(gobos)],
  ['animation wheel', 'gobo', ({ animations }) => slotsIn(animations)],
  ['prism', 'prism', ({ prisms }) => slotsIn(prisms)],
  ['frost', 'frost', ({ frost }) => (frost > 0.01 ? [`${frost}`] : [])],
];

/** What the lamp begins with is only missed where an earlier cue replaces it. */
function missingParts(
  app: App,
  fixture: Fixture,
  values: CueValues,
  isForeign: IsForeign,
  tracksFrom: TracksFrom,
): MissingPart[] {
  const { show } = app.show.getState();
  const output = latestOutput(app);
  const personality = fixturePersonality(show, fixture);
  const shown = ({ key, homeValue }: Attribute) => output.value(fixture.id, key) ?? homeValue;
  const targets = ({ key }: Attribute) => [fixture.id, ...allCellTargetIds(fixture, personality, key)];
  /** Whose values shine. What the whole lamp has is hidden where each cell has a value of its own. */
  const inLook = ({ key }: Attribute) => {
    const cells = allCellTargetIds(fixture, personality, key);
    const held = cells.filter((id) => values[id]?.[key]);
    return held.length < cells.length && values[fixture.id]?.[key] ? [fixture.id, ...held] : held;
  };
  const isOwn = (attribute: Attribute) => inLook(attribute).some((id) => !tracksFrom(id, attribute.key));

  const attributes = allPersonalityAttributes(personality);
  const colours = attributes.filter(({ group }) => group === 'colour');
  const inserted = attributes.filter((each) => inserts.some(([, family]) => family === attributeFamily(each)));
  const blades = attributes.filter((attribute) => framingPartOf(attribute));
  const directions = attributes.filter(({ key }) => key === 'pan' || key === 'tilt');
  const widths = attributes.filter(({ key }) => key === 'zoom' || key === 'iris');
  /** Each with what tracks in instead. */
  const left = new Map<Attribute, Replacement[]>();
  for (const attribute of [...colours, ...inserted, ...blades, ...directions, ...widths]) {
    const held = inLook(attribute);
    const replacements = held.flatMap((id) => findReplacement(app, values, tracksFrom, id, attribute) ?? []);
    const isLost = held.length === 0 && Math.abs(shown(attribute) - attribute.homeValue) > 1;
    if (!isLost && replacements.length === 0) continue;
    const driver = drivingSource(show, output, fixture.id, attribute.key);
    if (driver && isForeign(driver)) left.set(attribute, replacements);
  }
  if (left.size === 0) return [];

  const describe = (part: string, described: readonly Attribute[]) => {
    const times = described.flatMap((attribute) => targets(attribute).map((id) => leftSince(app, id, attribute.key)));
    const cues = described.flatMap((attribute) => left.get(attribute) ?? []).map(({ cue }) => cue);
    return { part, since: Math.max(...times), cues };
  };
  // Of a colour that is there in part, the rest has a name, which must not be read as a colour.
  const nameOf = ({ key, name }: Attribute) => (isColourMixKey(key) ? `${name} level` : name);
  const missing = (part: string, all: readonly Attribute[]) => {
    const some = all.filter((attribute) => left.has(attribute));
    if (some.length === 0) return [];
    return all.some(isOwn) ? some.map((each) => describe(nameOf(each), [each])) : [describe(part, all)];
  };
  const played = (attribute: Attribute) => {
    const replacements = left.get(attribute);
    return replacements ? (replacements[0]?.value ?? attribute.homeValue) : shown(attribute);
  };
  // Not every value of a wheel brings a gobo into the beam, and the cue may have one on another wheel.
  const insertsIn = (read: ReadPercent) => {
    const optics = readOptics(personality.attributes, read);
    return inserts.map(([, , inBeam]) => inBeam(optics));
  };
  const [now, then] = [insertsIn(shown), insertsIn(played)];
  const missingInserts = inserts.flatMap(([part, family], index) => {
    const all = inserted.filter((attribute) => attributeFamily(attribute) === family);
    const isReplaced = all.some((attribute) => left.get(attribute)?.length) && `${now[index]}` !== `${then[index]}`;
    return isReplaced || (now[index]?.length && !then[index]?.length) ? [describe(part, all)] : [];
  });
  // A frame can be turned without a blade in it.
  const isFramed = (read: ReadPercent) => {
    const { rotation, ...ends } = computeFramingBlades(blades, read);
    return Object.values(ends).some((depth) => depth > 0);
  };
  const isReadyColour = (wheel: Attribute) => {
    const [id = ''] = inLook(wheel);
    const stored = values[id]?.[wheel.key];
    const value = stored ? resolvePaletteValue(show, id, wheel.key, stored) : played(wheel);
    return isColourWheel(wheel) && !letsMixThrough(wheel, value);
  };
  // Nobody sees what the lights mix beneath a ready-made colour.
  const visible = colours.some(isReadyColour) ? colours.filter((colour) => !isMixOfLights(colour)) : colours;
  const seen = (attribute: Attribute) =>
    targets(attribute).flatMap((id) => output.value(id, attribute.key) ?? [])[0] ?? attribute.homeValue;
  // One that is still black has no colour to lose.
  const hasColour = whatIsMissing(personality, seen) !== 'colour';
  return [
    hasColour ? missing('colour', visible) : [],
    missingInserts,
    isFramed(shown) || isFramed(played) ? missing('blade', blades) : [],
    missing('beam width', widths),
    missing('position', directions),
  ].flatMap((parts, rank) => parts.map((each) => ({ ...each, rank })));
}
