import { childElements, descendantElements, type XmlElement } from '../core/xml';
import { normaliseGeometryName } from './geometries';
import { readText } from './xml-values';

const nameOf = (part: XmlElement) => normaliseGeometryName(readText(part, 'Name'));

/**
 * Some files describe a lamp's body once for each kind of mode, and hang channels on the body of another mode. The same
 * part of the mode's own one is meant: only that one has the places of this mode's cells.
 */
export function findOwnParts(geometries: XmlElement | undefined, rootName: string): (geometry: string) => string {
  const bodies = geometries ? childElements(geometries) : [];
  const root = bodies.find((body) => nameOf(body) === normaliseGeometryName(rootName));
  if (!geometries || !root || bodies.length < 2) return (geometry) => geometry;

  const references = [...descendantElements(geometries, 'GeometryReference')];
  const repeated = new Set(references.map((part) => normaliseGeometryName(readText(part, 'Geometry'))));
  const known = new Set([root, ...descendantElements(root)].map(nameOf));
  const ownParts = new Map<string, string>();
  const compare = (other: XmlElement, own: XmlElement | undefined): void => {
    if (own?.localName !== other.localName || readText(own, 'Model') !== readText(other, 'Model')) return;
    if (!known.has(nameOf(other))) ownParts.set(nameOf(other), readText(own, 'Name'));
    const parts = childElements(own);
    for (const [index, part] of childElements(other).entries()) compare(part, parts[index]);
  };
  for (const body of bodies) {
    if (body !== root && !repeated.has(nameOf(body))) compare(body, root);
  }
  return (geometry) => ownParts.get(normaliseGeometryName(geometry)) ?? geometry;
}
