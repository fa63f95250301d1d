import { groupBy } from '../core/maps';
import { freeName } from '../core/text';
import { childElements, descendantElements, type XmlElement } from '../core/xml';
import type { Attribute, Personality } from '../records/fixture-types';
import type { GdtfPower } from '../records/gdtf';
import { ensureAttributeDefinition, gdtfAttributeName, plainName } from './attribute-definitions';
import { type ChannelPlan, writeDmxChannel } from './channel-writer';
import { channelList, channelPlace } from './channels';
import type { FormerChannel, FormerMode } from './former-modes';
import { identityMatrixText, lastNamePart } from './geometries';
import { addRename, followLink, type LinkRenames, renameModeLinks } from './link-renames';
import { findPowerConsumer } from './power';
import { attributeScopes } from './scopes';
import { addElement, copyElement, removeChildren, setAttributes } from './xml-editing';
import { readDmx, readText } from './xml-values';

/** The description that the modes are written into. */
interface ModeSurroundings {
  modes: XmlElement;
  definitions: XmlElement;
  geometries: XmlElement;
  /** The geometries by name. */
  parts: Map<string, XmlElement>;
  /** What parts are called since references were unfolded, by their paths. */
  newNames: ReadonlyMap<string, string>;
  formerModes: ReadonlyMap<string, FormerMode>;
  power: GdtfPower | undefined;
  /** False when there was nothing to begin with. */
  isPatched: boolean;
}

export function writeMode(personality: Personality, surroundings: ModeSurroundings): void {
  const { geometries, parts, modes, definitions, newNames } = surroundings;
  const former = surroundings.formerModes.get(personality.mode);
  const mode = former ? copyElement(former.element) : addElement(modes, 'DMXMode');
  modes.appendChild(mode);
  const [firstPart] = childElements(geometries);
  const rootName =
    personality.metadata?.gdtfRootGeometry ||
    readText(mode, 'Geometry') ||
    (firstPart && readText(firstPart, 'Name')) ||
    'Body';
  const root = ensurePart(parts, geometries, 'Geometry', rootName);
  setAttributes(mode, { Name: personality.mode, Geometry: rootName });
  if (surroundings.power?.electricalPayloadWatts) writePower(root, parts, surroundings.power);

  for (const list of [mode, ...childElements(mode, 'DMXChannels')]) removeChildren(list, 'DMXChannel');
  const channels =
    childElements(mode, 'DMXChannels')[0] ?? addElement(mode, 'DMXChannels', {}, childElements(mode)[0] ?? null);
  const renames: LinkRenames = new Map();
  const paths = new Map<XmlElement, string>();
  const groups = groupAttributes(personality, surroundings.isPatched ? rootName : 'Beam');
  const breaks = Object.entries(personality.metadata?.gdtfBreakFootprints ?? {});
  const breakNumbers = [...groups.map(({ dmxBreak }) => dmxBreak), ...breaks.map(([dmxBreak]) => Number(dmxBreak))];
  const hasSeveralBreaks = new Set(breakNumbers).size > 1;
  const writtenBreak = (dmxBreak: number) => (hasSeveralBreaks ? dmxBreak : 1);
  const plans = groups.map(
    (group): ChannelPlan => ({
      ...group,
      dmxBreak: writtenBreak(group.dmxBreak),
      geometry: newNames.get(group.path) ?? lastNamePart(group.path),
      wheels: personality.metadata?.wheels ?? [],
      former: former && findFormerChannel(former, group),
    }),
  );
  // The first attribute of a kind gets the plain key when the file is read, and the first cell the first number. So the
  // order of the file stays, and that of the cells that shared a channel there.
  const positionOf = ({ former: channel }: ChannelPlan) => channel?.position ?? former?.channels.length ?? 0;
  const cells = new Map(
    (personality.segments ?? []).flatMap((cell, place) => cell.attributes.map((own) => [own, place])),
  );
  const cellOf = ({ former: channel, first }: ChannelPlan) => (channel && cells.get(first)) ?? -1;
  for (const plan of plans.sort((a, b) => positionOf(a) - positionOf(b) || cellOf(a) - cellOf(b))) {
    ensurePart(parts, root, 'Beam', plan.geometry);
    paths.set(writeDmxChannel(channels, definitions, plan, renames), plan.path);
  }
  for (const channel of former?.channels ?? []) {
    for (const path of channel.virtualPaths) {
      const geometry = newNames.get(path) ?? path;
      paths.set(writeVirtualChannel(channels, channel, geometry, path, renames), path);
    }
  }
  for (const [dmxBreak, footprint] of hasSeveralBreaks ? breaks : [[1, personality.footprint] as const]) {
    const used = plans.filter((plan) => plan.dmxBreak === Number(dmxBreak)).flatMap(({ offsets }) => offsets);
    if (footprint <= Math.max(0, ...used)) continue;
    ensureAttributeDefinition(definitions, 'NoFeature', { name: 'Unused', group: 'control' });
    writeUnusedChannel(channels, footprint, Number(dmxBreak), rootName);
  }
  renameMasters(channels, renames, paths);
  renameModeLinks(mode, renames);
}

function ensurePart(parts: Map<string, XmlElement>, parent: XmlElement, tag: string, name: string): XmlElement {
  const known = parts.get(name);
  if (known) return known;
  const part = addElement(parent, tag, { Name: name, Position: identityMatrixText });
  parts.set(name, part);
  return part;
}

function writePower(root: XmlElement, parts: Map<string, XmlElement>, power: GdtfPower): void {
  const connector = power.connectorType || power.connector;
  let consumer = findPowerConsumer(root);
  if (!consumer) {
    const name = freeName('KestranePower', parts, '_');
    consumer = addElement(root, 'WiringObject', {
      Name: name,
      Position: identityMatrixText,
      ComponentType: 'Consumer',
      SignalType: 'Power',
      ConnectorType: 'Power',
      PinCount: 3,
      SignalLayer: 0,
    });
    parts.set(name, consumer);
  }
  setAttributes(consumer, { ElectricalPayLoad: power.electricalPayloadWatts });
  if (connector) setAttributes(consumer, { ConnectorType: connector });
}

type AttributeGroup = Pick<ChannelPlan, 'attributes' | 'first' | 'dmxBreak' | 'offsets' | 'path'>;

const breakOf = ({ gdtf }: Attribute) => gdtf?.dmxBreak ?? 1;

/**
 * Attributes that share their channels are functions of one channel. Cells that do the same on the same channels still
 * have one each, or all but the first would stay dark elsewhere.
 */
function groupAttributes(personality: Personality, usualPath: string): AttributeGroup[] {
  const scopes = attributeScopes(personality);
  const placed = [
    ...personality.attributes
      .filter((_, index) => scopes[index] === 'root')
      .map((attribute) => ({ attribute, path: attribute.gdtf?.geometry })),
    ...(personality.segments ?? []).flatMap(({ id, attributes }) =>
      attributes.map((attribute) => ({ attribute, path: attribute.gdtf?.geometry || `Cell_${plainName(id)}` })),
    ),
  ]
    .filter(({ attribute }) => attribute.channel > 0)
    .sort((a, b) => a.attribute.channel - b.attribute.channel);
  const places = groupBy(placed, ({ attribute }) => channelPlace(breakOf(attribute), channelList(attribute)));
  return [...places.values()].flatMap((sharing) => {
    const sharedPath = sharing.find(({ path }) => path)?.path || usualPath;
    return [...groupBy(sharing, ({ path }) => path || sharedPath)].flatMap(([path, group]) => {
      const attributes = group.map(({ attribute }) => attribute);
      const [first] = attributes;
      return first ? { attributes, first, path, dmxBreak: breakOf(first), offsets: channelList(first) } : [];
    });
  });
}

/** An attribute keeps what the file said about it, wherever it was moved to; another on its channels takes that over. */
function findFormerChannel(
  { channels, places }: FormerMode,
  { first, dmxBreak, offsets, path }: AttributeGroup,
): FormerChannel | undefined {
  const name = gdtfAttributeName(first);
  const there = places.get(channelPlace(dmxBreak, offsets)) ?? [];
  const nearest = there.find((candidate) => candidate.path === path) ?? there[0];
  if (nearest?.channel.attributes.has(name)) return nearest.channel;
  const moved = channels.find(
    ({ element, attributes, virtualPaths }) =>
      virtualPaths.length === 0 &&
      attributes.has(name) &&
      readText(element, 'Geometry') === path &&
      (readDmx(element, 'DMXBreak') ?? 1) === dmxBreak,
  );
  return moved ?? nearest?.channel;
}

/** Other channels refer to those without an address, which no fixture type has. Older files have their default here. */
function writeVirtualChannel(
  channels: XmlElement,
  { element, name, initialFunction }: FormerChannel,
  geometry: string,
  path: string,
  renames: LinkRenames,
): XmlElement {
  const channel = copyElement(element);
  channels.appendChild(channel);
  for (const own of descendantElements(channel, 'ChannelFunction')) {
    if (!own.hasAttribute('Default')) own.setAttribute('Default', readText(element, 'Default', '0/1'));
  }
  const attribute = name.slice(readText(element, 'Geometry').length);
  addRename(renames, name, { name: `${geometry}${attribute}`, geometry: path });
  setAttributes(channel, {
    Geometry: geometry,
    Default: undefined,
    InitialFunction: initialFunction ? followLink(renames, initialFunction, path) : undefined,
  });
  return channel;
}

/** A last channel that does nothing belongs to the lamp as well: the next one must not be patched onto it. */
function writeUnusedChannel(channels: XmlElement, offset: number, dmxBreak: number, geometry: string): void {
  const unused = addElement(channels, 'DMXChannel', {
    DMXBreak: dmxBreak,
    Offset: offset,
    Geometry: geometry,
    Highlight: 'None',
    InitialFunction: `${geometry}_NoFeature.NoFeature.Unused 0`,
  });
  const logicalChannel = addElement(unused, 'LogicalChannel', { Attribute: 'NoFeature', Snap: 'No', Master: 'None' });
  addElement(logicalChannel, 'ChannelFunction', {
    Attribute: 'NoFeature',
    Name: 'Unused 0',
    DMXFrom: '0/1',
    Default: '0/1',
  });
}

/** The range in which a master lets a function apply is written at the resolution of the master. */
function renameMasters(channels: XmlElement, renames: LinkRenames, paths: ReadonlyMap<XmlElement, string>): void {
  const all = childElements(channels, 'DMXChannel').map((channel) => {
    const [logicalChannel] = childElements(channel, 'LogicalChannel');
    const name = `${readText(channel, 'Geometry')}_${logicalChannel ? readText(logicalChannel, 'Attribute') : ''}`;
    return { channel, name, functions: [...descendantElements(channel, 'ChannelFunction')] };
  });
  const bytes = new Map(
    all.map(({ name, functions: [first] }) => [name, first && readText(first, 'DMXFrom').split('/')[1]]),
  );
  for (const { channel, functions } of all) {
    for (const element of functions) {
      const link = element.getAttribute('ModeMaster');
      if (!link) continue;
      const master = followLink(renames, link, paths.get(channel) ?? readText(channel, 'Geometry'));
      element.setAttribute('ModeMaster', master);
      const masterBytes = bytes.get(master) ?? bytes.get(master.split('.')[0] ?? '');
      if (!masterBytes) continue;
      for (const name of ['ModeFrom', 'ModeTo']) {
        if (element.hasAttribute(name)) element.setAttribute(name, `${readDmx(element, name) ?? 0}/${masterBytes}`);
      }
    }
  }
}
