import { highestValue, readDmxValueClamped } from '../../../domain/gdtf-document/dmx-value';
import type { GdtfDocument, GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, childrenOf, nodeAncestors, ownText } from '../../../domain/gdtf-document/tree';

// What each value of a channel does. A description says only where a range begins: its end follows from the next one.

interface RangeBlock {
  /** The function or set to go to. */
  node: GdtfNode;
  name: string;
  start: number;
  end: number;
  colour: string;
}

interface RangeGap {
  start: number;
  end: number;
}

const channelRangeColours: readonly string[] = [
  '#efb64d',
  '#eb8172',
  '#a987e8',
  '#45b8a8',
  '#5898df',
  '#d269a9',
  '#90ad5b',
  '#4db8c8',
];

const colourAt = (place: number) => channelRangeColours[place % channelRangeColours.length] ?? '';

const offsetsOf = (channel: GdtfNode | undefined) =>
  attributeOf(channel, 'Offset')
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);

/** How many bytes the channel has; one without DMX counts as one byte. */
export function channelBytes(channel: GdtfNode | undefined): number {
  const count = offsetsOf(channel).filter((part) => part !== 'None').length;
  return Math.min(4, Math.max(1, count));
}

const masterKey = (node: GdtfNode) =>
  JSON.stringify(['ModeMaster', 'ModeFrom', 'ModeTo'].map((name) => attributeOf(node, name)));

/** The functions of a logical channel, or one of them, as blocks with whatever is left over between them. */
export function channelRange(
  selected: GdtfNode,
  siblings: readonly GdtfNode[],
  bytes: number,
): (RangeBlock | RangeGap)[] {
  const highest = highestValue(bytes);
  const read = (node: GdtfNode, name: string, fallback: number) =>
    readDmxValueClamped(ownText(node, name), bytes, fallback);
  const isAlone = selected.tag === 'ChannelFunction';
  const functions = isAlone ? [selected] : childrenOf(selected, 'ChannelFunction');
  const sorted = functions.toSorted((one, other) => read(one, 'DMXFrom', 0) - read(other, 'DMXFrom', 0));
  const order = isAlone ? siblings.filter(({ tag }) => tag === 'ChannelFunction') : sorted;

  const blocks = sorted.flatMap((own, place): RangeBlock[] => {
    const later = order.slice(order.findIndex(({ id }) => id === own.id) + 1);
    const next = later.find((other) => masterKey(other) === masterKey(own));
    const nextStart = next ? read(next, 'DMXFrom', highest + 1) : highest + 1;
    const start = read(own, 'DMXFrom', 0);
    const end = Math.min(highest, Math.max(start, read(own, 'DMXTo', nextStart - 1)));
    const sets = childrenOf(own, 'ChannelSet').toSorted(
      (one, other) => read(one, 'DMXFrom', start) - read(other, 'DMXFrom', start),
    );
    if (sets.length === 0) {
      const name = attributeOf(own, 'Name') || attributeOf(own, 'Attribute') || 'Channel function';
      return [{ node: own, name, start, end, colour: colourAt(place) }];
    }
    return sets.map((set, index) => {
      const from = Math.max(start, read(set, 'DMXFrom', start));
      const following = sets[index + 1];
      const last = following ? read(following, 'DMXFrom', end + 1) - 1 : end;
      return {
        node: set,
        name: attributeOf(set, 'Name') || `Set ${index + 1}`,
        start: from,
        end: Math.max(from, Math.min(end, last)),
        colour: colourAt(place + index),
      };
    });
  });
  return blocks.length > 0 ? withGaps(blocks, highest) : [];
}

function withGaps(blocks: readonly RangeBlock[], highest: number): (RangeBlock | RangeGap)[] {
  const all: (RangeBlock | RangeGap)[] = [];
  let next = 0;
  for (const block of blocks.toSorted((one, other) => one.start - other.start)) {
    if (block.start > next) all.push({ start: next, end: block.start - 1 });
    all.push(block);
    next = Math.max(next, block.end + 1);
  }
  if (next <= highest) all.push({ start: next, end: highest });
  return all;
}

/** Where a function ends that doesn't say so itself, in the numbers as they are written. */
export function derivedChannelFunctionEnd(document: GdtfDocument, own: GdtfNode): number | undefined {
  const path = nodeAncestors(document, own.id);
  const logical = path.at(-1);
  const channel = path.findLast(({ tag }) => tag === 'DMXChannel');
  if (own.tag !== 'ChannelFunction' || logical?.tag !== 'LogicalChannel' || !channel) return undefined;
  const written = (node: GdtfNode) => Number.parseFloat((ownText(node, 'DMXFrom') ?? '0').split('/')[0] ?? '');
  const start = written(own);
  if (!Number.isFinite(start)) return undefined;
  const functions = childrenOf(logical, 'ChannelFunction');
  const later = functions.slice(functions.findIndex(({ id }) => id === own.id) + 1);
  const next = later.find((other) => ownText(other, 'DMXFrom') !== undefined);
  const end = next ? written(next) - 1 : highestValue(Math.max(1, offsetsOf(channel).length));
  return Number.isFinite(end) ? Math.max(start, end) : undefined;
}
