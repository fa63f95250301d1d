import { isFiniteNumber } from '../core/numbers';
import { freeName } from '../core/text';
import { childElements, type XmlElement } from '../core/xml';
import type { Attribute, ChannelFunction, ChannelSet } from '../records/fixture-types';
import type { GdtfWheel } from '../records/gdtf';
import { ensureAttributeDefinition, gdtfAttributeName } from './attribute-definitions';
import { normalisedWords, spacedGdtfName } from './attribute-names';
import { highestDmx, percentToDmx } from './channels';
import type { FormerChannel } from './former-modes';
import { addRename, followLink, type LinkRenames } from './link-renames';
import { findSlotPlace } from './optics-writer';
import { addElement, copyElement, removeChildren, setAttributes } from './xml-editing';
import { readDmx, readText } from './xml-values';

/** What a channel of the written mode is made of. */
export interface ChannelPlan {
  /** All that share these channels. */
  attributes: readonly Attribute[];
  first: Attribute;
  offsets: readonly number[];
  dmxBreak: number;
  /** The name of the part that it belongs to, and its path in the fixture type. */
  geometry: string;
  path: string;
  /** The same channel as the retained description has it. */
  former: FormerChannel | undefined;
  wheels: readonly GdtfWheel[];
}

type WrittenFunction = Omit<ChannelFunction, 'label'> & { label: string; owner: Attribute };

/** The console puts the part behind the names of equal attributes, which the file says elsewhere. */
function ownName({ name, gdtf }: Attribute): string {
  const plain = spacedGdtfName(gdtf?.attributeName ?? '');
  return plain && name.startsWith(`${plain} · `) ? plain : name;
}

/** What the file called its only function, unless somebody has named it since. */
function functionName(attribute: Attribute): string {
  const { displayName, functionName: former, attributeName = '' } = attribute.gdtf ?? {};
  const name = ownName(attribute);
  const isUnchanged = attribute.name === displayName || normalisedWords(name) === normalisedWords(attributeName);
  return (isUnchanged && former) || name;
}

function functionsOf(owner: Attribute, highest: number): WrittenFunction[] {
  const { gdtf, defaultValue } = owner;
  if (gdtf?.channelFunctions?.length) return gdtf.channelFunctions.map((own) => ({ ...own, owner }));
  return [
    {
      ...gdtf,
      owner,
      label: functionName(owner),
      attributeName: gdtfAttributeName(owner),
      dmxFrom: gdtf?.dmxFrom ?? 0,
      dmxTo: gdtf?.dmxTo ?? highest,
      value: defaultValue,
    },
  ];
}

/** Functions of the same condition share the range of the channel. */
const conditionOf = ({ modeMaster, modeFrom, modeTo }: WrittenFunction) =>
  JSON.stringify([modeMaster, modeFrom, modeTo]);

function listFunctions(attributes: readonly Attribute[], highest: number): WrittenFunction[] {
  const byIdentity = new Map<string, WrittenFunction>();
  for (const own of attributes.flatMap((attribute) => functionsOf(attribute, highest))) {
    const identity = JSON.stringify([own.dmxFrom, own.attributeName, conditionOf(own)]);
    if (!byIdentity.has(identity)) byIdentity.set(identity, own);
  }
  return [...byIdentity.values()].sort((a, b) => a.dmxFrom - b.dmxFrom);
}

/** Where the file has nothing of its own, presets are places on the channel. */
function setsOf({ channelSets, owner, dmxFrom, dmxTo }: WrittenFunction, highest: number): ChannelSet[] {
  const sets =
    channelSets ??
    (
      owner.gdtf?.channelSets ??
      owner.presets?.map(({ label, value }) => {
        const raw = percentToDmx(value, highest);
        return { label, value, dmxFrom: raw, dmxTo: raw };
      }) ??
      []
    ).filter((set) => set.dmxFrom >= dmxFrom && set.dmxFrom <= dmxTo);
  return sets.toSorted((a, b) => a.dmxFrom - b.dmxFrom);
}

/** Adds the channel, and notes which of the former links now mean it. */
export function writeDmxChannel(
  channels: XmlElement,
  definitions: XmlElement,
  plan: ChannelPlan,
  renames: LinkRenames,
): XmlElement {
  const { attributes, first, offsets, geometry, path, former } = plan;
  const highest = highestDmx(offsets);
  const dmx = (value: number) => `${Math.round(value)}/${offsets.length}`;
  const attributeName = gdtfAttributeName(first);
  const channelName = `${geometry}_${attributeName}`;
  const channel = former ? copyElement(former.element, false) : addElement(channels, 'DMXChannel');
  channels.appendChild(channel);
  setAttributes(channel, {
    DMXBreak: plan.dmxBreak,
    Offset: offsets.join(','),
    Geometry: geometry,
    Default: undefined,
    Highlight: dmx(percentToDmx(first.highlightValue ?? first.locateValue, highest)),
  });
  if (former) addRename(renames, former.name, { name: channelName, geometry: path });
  const logicalChannel = addElement(channel, 'LogicalChannel', {
    Attribute: attributeName,
    Snap: first.gdtf?.snap || first.gdtf?.fade === false ? 'Yes' : 'No',
    Master: first.group === 'intensity' ? 'Grand' : 'None',
  });

  const functions = listFunctions(attributes, highest);
  const names = new Set<string>();
  const takeName = (wanted: string) => {
    const name = freeName(wanted, names, ' ');
    names.add(name);
    return name;
  };
  const addPlaceholder = (from: number, { owner, modeMaster, modeFrom, modeTo }: WrittenFunction) => {
    ensureAttributeDefinition(definitions, 'NoFeature', owner);
    addElement(logicalChannel, 'ChannelFunction', {
      Attribute: 'NoFeature',
      Name: takeName(`Unused ${from}`),
      DMXFrom: dmx(from),
      Default: dmx(from),
      ModeMaster: modeMaster,
      ModeFrom: modeFrom === undefined ? undefined : dmx(modeFrom),
      ModeTo: modeTo === undefined ? undefined : dmx(modeTo),
    });
  };

  const conditions = functions.map(conditionOf);
  functions.forEach((own, index) => {
    const { owner, dmxFrom, dmxTo, value = 0, modeFrom, modeTo, unit = owner.gdtf?.unit } = own;
    const condition = conditions[index] ?? '';
    if (dmxFrom > 0 && conditions.indexOf(condition) === index) addPlaceholder(0, own);
    const functionAttribute = own.attributeName || gdtfAttributeName(owner);
    ensureAttributeDefinition(definitions, functionAttribute, owner, unit);
    const formerFunction = former && findFormerFunction(former, own, functionAttribute);
    const element = formerFunction
      ? copyElement(formerFunction.element)
      : addElement(logicalChannel, 'ChannelFunction');
    logicalChannel.appendChild(element);
    const name = takeName(own.label || ownName(owner));
    if (formerFunction) {
      addRename(renames, formerFunction.link, { name: `${channelName}.${attributeName}.${name}`, geometry: path });
    }
    setAttributes(element, {
      Name: name,
      Attribute: functionAttribute,
      // The reader says by itself that a shutter has a strobe.
      OriginalAttribute: functions.length > 1 ? functionName(owner).replace(/\s*\/\s*strobe$/i, '') : ownName(owner),
      DMXFrom: dmx(dmxFrom),
      DMXTo: undefined,
      Default: dmx(Math.min(Math.max(percentToDmx(value, highest), dmxFrom), Math.max(dmxFrom, dmxTo))),
      PhysicalFrom: own.physicalFrom,
      PhysicalTo: own.physicalTo,
      Wheel: own.wheel || undefined,
      Emitter: own.emitter || undefined,
      ModeMaster: own.modeMaster || undefined,
      ModeFrom: modeFrom === undefined ? undefined : dmx(modeFrom),
      ModeTo: modeTo === undefined ? undefined : dmx(modeTo),
    });
    const sets = setsOf(own, highest).map((set) => ({ ...set, slot: findSlotPlace(plan.wheels, own.wheel, set) }));
    writeChannelSets(element, formerFunction?.element, sets, dmxTo, dmx);

    const next = conditions.indexOf(condition, index + 1);
    if (dmxTo < (functions[next]?.dmxFrom ?? highest + 1) - 1) addPlaceholder(dmxTo + 1, own);
  });
  ensureAttributeDefinition(
    definitions,
    attributeName,
    first,
    first.gdtf?.channelFunctions?.length ? undefined : first.gdtf?.unit,
  );
  writeDefault(channel, logicalChannel, plan, percentToDmx(first.defaultValue, highest), renames);
  return channel;
}

/** Several functions may begin at the same value, each for another state of their master. */
function findFormerFunction({ functions }: FormerChannel, own: WrittenFunction, attribute: string) {
  const starting = functions.filter(({ element }) => (readDmx(element, 'DMXFrom') ?? 0) === own.dmxFrom);
  const fitting = starting.filter(
    ({ element }) =>
      readText(element, 'ModeMaster') === (own.modeMaster ?? '') &&
      (readDmx(element, 'ModeFrom') ?? 0) === (own.modeFrom ?? 0) &&
      (readDmx(element, 'ModeTo') ?? 0) === (own.modeTo ?? 0),
  );
  const isSame = ({ element }: { element: XmlElement }) => readText(element, 'Attribute') === attribute;
  return fitting.find(isSame) ?? fitting[0] ?? starting.find(isSame) ?? starting[0];
}

function writeChannelSets(
  element: XmlElement,
  former: XmlElement | undefined,
  sets: readonly (ChannelSet & { slot: number | undefined })[],
  functionEnd: number,
  dmx: (value: number) => string,
): void {
  const formerSets = former ? childElements(former, 'ChannelSet') : [];
  removeChildren(element, 'ChannelSet');
  const before = childElements(element)[0] ?? null;
  sets.forEach(({ label, dmxFrom, dmxTo, physicalFrom, physicalTo, slot }, index) => {
    const formerSet = formerSets.find((set) => (readDmx(set, 'DMXFrom') ?? 0) === dmxFrom);
    const set = formerSet ? copyElement(formerSet, false) : addElement(element, 'ChannelSet', { WheelSlotIndex: slot });
    element.insertBefore(set, before);
    setAttributes(set, {
      Name: label,
      DMXFrom: dmx(dmxFrom),
      DMXTo: undefined,
      PhysicalFrom: isFiniteNumber(physicalFrom) ? physicalFrom : undefined,
      PhysicalTo: isFiniteNumber(physicalTo) ? physicalTo : undefined,
    });
    const next = sets[index + 1];
    if (dmxTo < (next ? next.dmxFrom - 1 : functionEnd)) {
      addElement(element, 'ChannelSet', { Name: '', DMXFrom: dmx(dmxTo + 1) }, before);
    }
  });
}

/** A channel begins with the default of its initial function: the one in whose range it lies. */
function writeDefault(
  channel: XmlElement,
  logicalChannel: XmlElement,
  { offsets, path, former }: ChannelPlan,
  value: number,
  renames: LinkRenames,
): void {
  const functions = childElements(logicalChannel, 'ChannelFunction');
  const link = (element: XmlElement) =>
    `${readText(channel, 'Geometry')}_${readText(logicalChannel, 'Attribute')}.${readText(logicalChannel, 'Attribute')}.${readText(element, 'Name')}`;
  const text = `${value}/${offsets.length}`;
  const real = functions.filter((element) => readText(element, 'Attribute') !== 'NoFeature');

  // The maker's choice stands until somebody changes the default.
  const formerInitial = former?.initialFunction && followLink(renames, former.initialFunction, path);
  const kept = former?.defaultDmx === value ? functions.find((element) => link(element) === formerInitial) : undefined;
  const starting = real.filter((element) => (readDmx(element, 'DMXFrom') ?? 0) <= value);
  const initial = kept ?? starting.at(-1) ?? real[0] ?? functions[0];
  if (!initial) return;
  if (!kept) initial.setAttribute('Default', text);
  channel.setAttribute('InitialFunction', link(initial));
}
