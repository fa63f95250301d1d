import { mapUnchanged, withFields } from '../core/identity';
import type { Attribute, Personality } from '../records/fixture-types';
import { normalisedWords, spacedGdtfName } from './attribute-names';
import { type GeometryPlace, type GeometryPlaces, locateGeometries, standsOver } from './geometry-places';

/** A dimmer itself, not its curve. */
export const isDimmer = ({ group, gdtf, name }: Attribute) =>
  group === 'intensity' && /^dimmer( \d+)?$/.test(normalisedWords(gdtf?.attributeName || gdtf?.originalName || name));

/** By its own name, or by that of the part that shines. */
export const isOfLaser = ({ name, gdtf }: Attribute) =>
  /\blaser/i.test(`${name} ${spacedGdtfName(gdtf?.geometry ?? '')}`);

interface PlacedDimmer {
  attribute: Attribute;
  place: GeometryPlace;
}

/** The ones that stand over the most light, and over other dimmers, come first. */
export function placeDimmers(dimmers: readonly Attribute[], places: GeometryPlaces): PlacedDimmer[] {
  const depth = ({ path }: GeometryPlace) => path.split('.').length;
  return dimmers
    .flatMap((attribute): PlacedDimmer[] => {
      const place = places.find(attribute.gdtf?.geometry ?? '');
      return place ? [{ attribute, place }] : [];
    })
    .sort((a, b) => b.place.beams - a.place.beams || depth(a.place) - depth(b.place));
}

/**
 * Which dimmer is the dimmer of the lamp: the one over most of its light, and not that of an effect. Heads that have one
 * each follow the first as "dimmer-2" and so on (`fixtureUnits`).
 */
export function dimmerKeys(dimmers: readonly Attribute[], places: GeometryPlaces): Map<Attribute, string> {
  const placed = placeDimmers(dimmers, places);
  const [leading] = placed;
  const first = leading?.attribute ?? dimmers[0];
  const keys = new Map(first && [[first, 'dimmer']]);
  const leaders = placed.slice(0, 1);
  for (const other of placed.slice(1)) {
    const isBeside = leaders.every(
      ({ place }) =>
        place.path !== other.place.path && !standsOver(place, other.place) && !standsOver(other.place, place),
    );
    if (!isBeside || !leading || other.place.beams < Math.max(1, leading.place.beams / 2)) continue;
    leaders.push(other);
    keys.set(other.attribute, `dimmer-${leaders.length}`);
  }
  return keys;
}

const isPlainName = (name: string) => /^dimmer( \d+)?$/i.test(name);

/**
 * Files call every dimmer of a lamp alike. Here the lamp's own is "Dimmer", that of a part has the name of what it does or
 * else of the part, and equal ones are counted. Effects go by these names, too.
 */
export function dimmerNames(dimmers: readonly Attribute[], places: GeometryPlaces): Map<Attribute, string> {
  if (dimmers.length < 2) return new Map();
  const leaders = [...dimmerKeys(dimmers, places).keys()];
  const pathOf = ({ gdtf }: Attribute) => places.find(gdtf?.geometry ?? '')?.path;
  const leadingPath = leaders[0] && pathOf(leaders[0]);
  const isOfPart = (dimmer: Attribute) => {
    const path = pathOf(dimmer);
    return !leaders.includes(dimmer) && path !== undefined && path !== leadingPath;
  };
  const equal = [...new Set([...leaders, ...dimmers])].filter((dimmer) => !isOfPart(dimmer));
  return new Map(
    dimmers.map((dimmer) => {
      const { functionName = '', geometry = '' } = dimmer.gdtf ?? {};
      if (equal.includes(dimmer)) return [dimmer, equal.length > 1 ? `Dimmer ${equal.indexOf(dimmer) + 1}` : 'Dimmer'];
      const task = spacedGdtfName(functionName);
      return [dimmer, task && !isPlainName(task) ? task : `Dimmer · ${spacedGdtfName(geometry)}`];
    }),
  );
}

/** Also as what the file calls it: nobody has named it since. */
export const withImportedName = (attribute: Attribute, name = attribute.name): Attribute =>
  name === attribute.name ? attribute : { ...attribute, name, gdtf: { ...attribute.gdtf, displayName: name } };

/**
 * For types of earlier imports, which counted all dimmers. What somebody has named stays, and so do lamps in which "dimmer"
 * is the key of another than their own.
 */
export function renameCountedDimmers(type: Personality): Personality {
  const { attributes, segments = [], metadata } = type;
  const isCounted = ({ name, gdtf }: Attribute) => /^dimmer \d+$/i.test(name) && name === gdtf?.displayName;
  const dimmers = [...attributes, ...segments.flatMap((cell) => cell.attributes)].filter(isDimmer);
  if (dimmers.length < 2 || !attributes.some(isCounted)) return type;
  const places = locateGeometries(metadata?.gdtfGeometries, metadata?.gdtfRootGeometry);
  const [leading] = dimmerKeys(dimmers, places).keys();
  if (leading?.key !== 'dimmer') return type;
  const names = dimmerNames(dimmers, places);
  const rename = (attribute: Attribute) =>
    isCounted(attribute) ? withImportedName(attribute, names.get(attribute)) : attribute;
  return withFields(type, { attributes: mapUnchanged(attributes, rename) });
}

/** Those of parts whose light goes through another one as well. */
export function dimmersBehindOthers(
  all: readonly Attribute[],
  { metadata }: Pick<Personality, 'metadata'>,
): ReadonlySet<Attribute> {
  const dimmers = all.filter(isDimmer);
  if (dimmers.length < 2) return new Set();
  const placed = placeDimmers(dimmers, locateGeometries(metadata?.gdtfGeometries, metadata?.gdtfRootGeometry));
  const behind = placed.filter(({ place }) => placed.some((other) => standsOver(other.place, place)));
  return new Set(behind.map(({ attribute }) => attribute));
}

/** In a lamp without cells: the channel that dims all its other dimmers, when one of those has all the light as well. */
export function masterDimmerChannel({
  attributes,
  metadata,
}: Pick<Personality, 'attributes' | 'metadata'>): number | undefined {
  const dimmers = attributes.filter(isDimmer);
  if (dimmers.length < 2) return undefined;
  const places = locateGeometries(metadata?.gdtfGeometries, metadata?.gdtfRootGeometry);
  const [first, ...others] = placeDimmers(dimmers, places);
  const isMaster =
    first &&
    others.every(({ place }) => standsOver(first.place, place)) &&
    others.some(({ place }) => place.beams === first.place.beams);
  return isMaster ? first.attribute.channel : undefined;
}
