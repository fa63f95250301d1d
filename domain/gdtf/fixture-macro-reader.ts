import { childElements, type XmlElement } from '../core/xml';
import type { FixtureMacro, FixtureMacroValue, ParsedGdtfChannel } from '../records/gdtf';
import { channelPlace } from './channels';
import { readText } from './xml-values';

type Target = Pick<ParsedGdtfChannel, 'dmxBreak' | 'offsets'>;

/** What can't be read stays in the steps in a form that nothing runs, so that a macro is never played in part. */
export function parseFixtureMacros(mode: XmlElement, channels: readonly ParsedGdtfChannel[]): FixtureMacro[] {
  const macros = childElements(mode, 'FTMacros').flatMap((list) => childElements(list, 'FTMacro'));
  if (macros.length === 0) return [];
  const targets = new Map<string, Map<string, Target>>();
  for (const { sourceChannel, dmxBreak, offsets } of channels) {
    const places = targets.get(sourceChannel) ?? new Map<string, Target>();
    places.set(channelPlace(dmxBreak, offsets), { dmxBreak, offsets });
    targets.set(sourceChannel, places);
  }
  const nowhere: Target[] = [{ dmxBreak: 1, offsets: [] }];
  return macros.map((macro, index) => ({
    id: `${readText(mode, 'Name')}:fixture-macro:${index}`,
    name: readText(macro, 'Name') || `Macro ${index + 1}`,
    steps: childElements(macro, 'MacroDMX')
      .flatMap((sequence) => childElements(sequence, 'MacroDMXStep'))
      .map((step) => ({
        duration: Number(step.getAttribute('Duration') ?? 1),
        values: childElements(step, 'MacroDMXValue').flatMap((value) =>
          [...(targets.get(readText(value, 'DMXChannel'))?.values() ?? nowhere)].map((target) =>
            readValue(readText(value, 'Value'), target),
          ),
        ),
      })),
  }));
}

/** "128/1" is scaled to the resolution of the channel, "128/1s" is moved up to its first byte. */
function readValue(text: string, { dmxBreak, offsets }: Target): FixtureMacroValue {
  const bytes = Math.max(1, offsets.length);
  const [, number, writtenFor, shifted] = /^\s*(-?\d+)\/([1-4])(s?)\s*$/.exec(text) ?? [];
  const written = Number(number ?? Number.NaN);
  const from = Number(writtenFor);
  const value = shifted
    ? written * 2 ** (8 * (bytes - from))
    : (written * (2 ** (8 * bytes) - 1)) / (2 ** (8 * from) - 1);
  return { offsets, break: dmxBreak, value: Math.floor(value), bytes };
}
