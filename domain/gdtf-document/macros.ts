/*
 * Reads the FTMacro nodes of one mode and turns them into records of steps, durations and channel
 * values. Each value names a channel; targetsOf resolves that name to one or more places, and
 * writeTo converts the text to a number of the width found there. Channels passed in by the caller
 * take precedence over what the mode itself says.
 */
import type { FixtureMacro, FixtureMacroValue, ParsedGdtfChannel } from '../records/gdtf';
import { readDmxText, scaleDmxValue } from './dmx-value';
import { channelName, channelsOfMode } from './links';
import type { GdtfDocument, GdtfNode } from './records';
import { attributeOf, childrenOf, collectSubtree, findGdtfNode, ownText } from './tree';

/** Where a value goes. */
type Target = Pick<FixtureMacroValue, 'offsets' | 'break'>;

type Channel = Pick<ParsedGdtfChannel, 'sourceChannel' | 'dmxBreak' | 'offsets'>;

/** The macros of a mode as the console plays them. The channels are those that it has read of the same mode. */
export function fixtureMacrosFromDocument(
  document: GdtfDocument,
  modeId: string,
  channels: readonly Channel[] = [],
): FixtureMacro[] {
  const mode = findGdtfNode(document, modeId);
  // An unknown mode id gives an empty list, not an error.
  if (!mode) return [];
  const nodes = collectSubtree(mode);
  const steps = (macro: GdtfNode) => collectSubtree(macro).filter(({ tag }) => tag === 'MacroDMXStep');
  // The index counts only macros, so a second macro without a name becomes "Macro 2".
  return nodes
    .filter(({ tag }) => tag === 'FTMacro')
    .map((macro, index) => ({
      id: macro.id,
      name: attributeOf(macro, 'Name') || `Macro ${index + 1}`,
      steps: steps(macro).map((step) => ({
        duration: Number(ownText(step, 'Duration') ?? 1),
        values: childrenOf(step, 'MacroDMXValue').flatMap((value) =>
          targetsOf(mode, attributeOf(value, 'DMXChannel'), channels).map((target) =>
            writeTo(target, attributeOf(value, 'Value')),
          ),
        ),
      })),
    }));
}

/** A channel of a part that is repeated exists at several places. */
function targetsOf(mode: GdtfNode, name: string, channels: readonly Channel[]): Target[] {
  // Keyed by break and offsets, so that channels at the same place yield one value: break 1 with
  // offsets 5 and 6 has the key "1:5,6".
  const places = new Map(
    channels
      .filter(({ sourceChannel }) => sourceChannel === name)
      .map(({ offsets, dmxBreak }) => [`${dmxBreak}:${offsets}`, { offsets, break: dmxBreak }]),
  );
  if (places.size > 0) return [...places.values()];
  const channel = channelsOfMode(mode).find((own) => channelName(own) === name);
  const offset = ownText(channel, 'Offset');
  // "1,2" becomes [1, 2]. A channel that isn't found has no offsets and break 1, so the value is
  // still listed.
  return [{ offsets: offset?.split(',').map(Number) ?? [], break: Number(ownText(channel, 'DMXBreak') ?? 1) }];
}

function writeTo(target: Target, text: string): FixtureMacroValue {
  // A target without offsets still gets a width of one byte.
  const bytes = Math.max(1, target.offsets.length);
  // Text that can't be read counts as zero.
  const written = readDmxText(text) ?? { value: 0, bytes: 1, isShifted: false };
  return { ...target, value: scaleDmxValue(written, bytes), bytes };
}
