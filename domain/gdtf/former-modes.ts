import { childElements, type XmlElement } from '../core/xml';
import { findGeometries } from './body';
import { channelPlace } from './channels';
import { channelFunctionLink } from './function-links';
import { collectGeometryReferenceBreaks, indexBreaks, instantiateDmxChannel } from './geometry-references';
import { childrenOrDescendants, firstDescendant, readDmx, readText } from './xml-values';

// What a kept description says about its modes, before they are written anew.

interface FormerFunction {
  element: XmlElement;
  /** What links call it. */
  link: string;
}

export interface FormerChannel {
  element: XmlElement;
  /** Among the channels of the mode. */
  position: number;
  name: string;
  functions: FormerFunction[];
  attributes: ReadonlySet<string>;
  initialFunction: string;
  /** What this console took for the channel's default. */
  defaultDmx: number;
  /** The paths of the parts at which it exists without an address. */
  virtualPaths: readonly string[];
}

export interface FormerMode {
  element: XmlElement;
  channels: FormerChannel[];
  /** By DMX break and offsets: the channels there, each with the path of the part that it belongs to. */
  places: Map<string, { channel: FormerChannel; path: string }[]>;
}

export function readFormerModes(fixtureType: XmlElement): Map<string, FormerMode> {
  const list = firstDescendant(fixtureType, 'DMXModes') ?? fixtureType;
  const modes = childElements(list, 'DMXMode').map((element, index): [string, FormerMode] => [
    element.getAttribute('Name') ?? `Mode ${index + 1}`,
    readFormerMode(element, fixtureType),
  ]);
  return new Map(modes.reverse());
}

function readFormerMode(element: XmlElement, fixtureType: XmlElement): FormerMode {
  const findBreaks = indexBreaks(
    collectGeometryReferenceBreaks(findGeometries(fixtureType), readText(element, 'Geometry')),
  );
  const places: FormerMode['places'] = new Map();
  const list = firstDescendant(element, 'DMXChannels') ?? element;
  const channels = childElements(list, 'DMXChannel').map((channelElement, position) => {
    const instances = instantiateDmxChannel(channelElement, findBreaks);
    const isVirtual = instances.every(({ offsets }) => offsets.length === 0);
    const geometry = readText(channelElement, 'Geometry');
    const paths = isVirtual ? findBreaks(geometry).map(({ instanceGeometry }) => instanceGeometry) : [];
    const virtualPaths = isVirtual && paths.length === 0 ? [geometry] : paths;
    const channel = readFormerChannel(channelElement, position, virtualPaths);
    for (const { dmxBreak, offsets, geometry: path } of instances) {
      const key = channelPlace(dmxBreak, offsets);
      const place = { channel, path };
      const there = places.get(key);
      if (there) there.push(place);
      else places.set(key, [place]);
    }
    return channel;
  });
  return { element, channels, places };
}

function readFormerChannel(element: XmlElement, position: number, virtualPaths: readonly string[]): FormerChannel {
  const logicalChannels = childrenOrDescendants(element, 'LogicalChannel');
  const [first] = logicalChannels;
  const name = `${readText(element, 'Geometry')}_${first ? readText(first, 'Attribute') : ''}`;
  const functions = logicalChannels.flatMap((logicalChannel) =>
    childrenOrDescendants(logicalChannel, 'ChannelFunction').map(
      (own, index): FormerFunction => ({
        element: own,
        link: channelFunctionLink(name, logicalChannel, own, index),
      }),
    ),
  );
  const initialFunction = readText(element, 'InitialFunction');
  const [lowest] = functions
    .map(({ element: own }) => own)
    .filter((own) => readText(own, 'Attribute') !== 'NoFeature')
    .sort((a, b) => (readDmx(a, 'DMXFrom') ?? 0) - (readDmx(b, 'DMXFrom') ?? 0));
  const starting = functions.find(({ link }) => link === initialFunction)?.element ?? lowest;
  return {
    element,
    position,
    name,
    functions,
    attributes: new Set(
      [...logicalChannels, ...functions.map(({ element: own }) => own)].map((own) => readText(own, 'Attribute')),
    ),
    initialFunction,
    defaultDmx: (starting && readDmx(starting, 'Default')) ?? readDmx(element, 'Default') ?? 0,
    virtualPaths,
  };
}
