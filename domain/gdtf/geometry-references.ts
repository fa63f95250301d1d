import { groupBy } from '../core/maps';
import { childElements, descendantElements, type XmlElement } from '../core/xml';
import { lastNamePart, normaliseGeometryName } from './geometries';
import { optionalAttribute, parseNumber, readText } from './xml-values';

// A bar of ten equal cells describes one cell and refers to it ten times. Every reference says where the channels of
// its cell begin, for each of the DMX breaks that the cell uses.

interface Break {
  number: string;
  offset: number;
}

interface GeometryReferenceBreak {
  referencedGeometry: string;
  /** The names of the reference and of what lies below it, joined by full stops. */
  instanceGeometry: string;
  /** The first offset of each break. */
  dmxOffsets: ReadonlyMap<string, number>;
  /** The one that counts for channels with the break "Overwrite". */
  lastBreak: Break | undefined;
}

/** One place at which a channel of the description exists. */
export interface ChannelInstance {
  offsets: number[];
  geometry: string;
  dmxBreak: number;
}

type FindBreaks = (geometry: string) => readonly GeometryReferenceBreak[];

const deepestNesting = 64;

/** References to references may unfold a small file into any number of parts. */
const mostInstances = 100_000;

const matchName = (name: string | null | undefined) => lastNamePart(normaliseGeometryName(name));

type Breaks = Pick<GeometryReferenceBreak, 'dmxOffsets' | 'lastBreak'>;

function readBreaks(reference: XmlElement, outer?: ReadonlyMap<string, number>): Breaks {
  const breaks = childElements(reference, 'Break').flatMap((element): Break[] => {
    const offset = Math.round(parseNumber(element.getAttribute('DMXOffset')) ?? 0);
    const number = readText(element, 'DMXBreak').trim() || '1';
    return offset >= 1 ? [{ number, offset: (outer?.get(number) ?? 1) + offset - 1 }] : [];
  });
  return {
    dmxOffsets: new Map(breaks.toReversed().map(({ number, offset }) => [number, offset])),
    lastBreak: breaks.at(-1),
  };
}

/** Every place at which a referenced geometry stands in the mode that begins at this root. */
export function collectGeometryReferenceBreaks(
  geometries: XmlElement | undefined,
  rootName: string,
): GeometryReferenceBreak[] {
  const root =
    geometries && rootName
      ? childElements(geometries).find((element) => matchName(element.getAttribute('Name')) === matchName(rootName))
      : undefined;
  if (!geometries || !root) return [];

  const byName = new Map<string, XmlElement>();
  for (const element of descendantElements(geometries)) {
    const name = matchName(element.getAttribute('Name'));
    if (name && !byName.has(name)) byName.set(name, element);
  }
  const found: GeometryReferenceBreak[] = [];
  const add = (referencedGeometry: string, instanceGeometry: string, breaks: Breaks) => {
    if (found.length >= mostInstances) throw new Error('The GDTF file has too many geometry references.');
    found.push({ referencedGeometry, instanceGeometry, ...breaks });
  };

  const above = new Set<XmlElement>();
  const walk = (element: XmlElement, path: string, breaks: Breaks): void => {
    if (above.has(element) || above.size > deepestNesting) return;
    above.add(element);
    add(readText(element, 'Name'), path, breaks);
    const referenced =
      element.localName === 'GeometryReference' ? byName.get(matchName(element.getAttribute('Geometry'))) : undefined;
    if (referenced) walk(referenced, path, readBreaks(element, breaks.dmxOffsets));
    for (const child of childElements(element)) {
      const name = child.localName === 'Break' ? '' : readText(child, 'Name');
      if (name) walk(child, `${path}.${name}`, breaks);
    }
    above.delete(element);
  };

  for (const reference of descendantElements(root, 'GeometryReference')) {
    const geometry = optionalAttribute(reference, 'Geometry');
    const name = optionalAttribute(reference, 'Name');
    const breaks = readBreaks(reference);
    if (!geometry || !name || !breaks.lastBreak) continue;
    const referenced = byName.get(matchName(geometry));
    if (referenced) walk(referenced, name, breaks);
    else add(geometry, name, breaks);
  }
  return found;
}

export function indexBreaks(breaks: readonly GeometryReferenceBreak[]): FindBreaks {
  const byGeometry = groupBy(breaks, ({ referencedGeometry }) => matchName(referencedGeometry));
  return (geometry) => byGeometry.get(matchName(geometry)) ?? [];
}

const breakNumber = (text: string) => parseNumber(text) ?? 1;

/** A channel exists once, or once for every reference to its geometry. */
export function instantiateDmxChannel(channel: XmlElement, findBreaks: FindBreaks): ChannelInstance[] {
  const offsets = readText(channel, 'Offset')
    .split(',')
    .map(parseNumber)
    .flatMap((offset) => (offset === undefined ? [] : [Math.max(1, Math.round(offset))]));
  const geometry = readText(channel, 'Geometry');
  const ownBreak = readText(channel, 'DMXBreak').trim() || '1';
  const asWritten = { offsets, geometry, dmxBreak: breakNumber(ownBreak) };
  if (offsets.length === 0 || !geometry) return [asWritten];

  const instances = findBreaks(geometry).flatMap(({ instanceGeometry, dmxOffsets, lastBreak }): ChannelInstance[] => {
    const number = ownBreak === 'Overwrite' ? lastBreak?.number : ownBreak;
    const first = ownBreak === 'Overwrite' ? lastBreak?.offset : dmxOffsets.get(ownBreak);
    if (number === undefined || first === undefined) return [];
    const own = offsets.map((offset) => first + offset - 1);
    return [{ offsets: own, geometry: instanceGeometry, dmxBreak: breakNumber(number) }];
  });
  return instances.length > 0 ? instances : [asWritten];
}
