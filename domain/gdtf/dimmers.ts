import type { Attribute, Personality } from '../records/fixture-types';
import { normalisedWords } from './attribute-names';
import { type GeometryPlace, type GeometryPlaces, locateGeometries, standsOver } from './geometry-places';

/** A dimmer itself, not its curve. */
export const isDimmer = ({ group, gdtf, name }: Attribute) =>
  group === 'intensity' && /^dimmer( \d+)?$/.test(normalisedWords(gdtf?.attributeName || gdtf?.originalName || name));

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

/** In a lamp without cells: the channel that dims all its other dimmers, when one of those has all the light as well. */
export function masterDimmerChannel({ attributes, metadata }: Personality): number | undefined {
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
