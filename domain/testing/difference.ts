/*
 * Compares two engine results part by part and describes the first mismatch in words. Bytes come
 * first, then active values, position bases, values before options and at last the sources of the
 * channels; a later part is looked at only if all before it agree. Numbers must be exactly equal,
 * with no tolerance for rounding.
 */
import type { ChannelSource, EngineResult } from '../records/light';

/** Says where two results differ; nothing when they are the same in every byte, value and label. */
export function findDifference(plain: EngineResult, fast: EngineResult): string | undefined {
  return (
    differentBytes(plain, fast) ??
    differentValues('value', plain.activeSources, fast.activeSources) ??
    differentValues('position base', positions(plain), positions(fast)) ??
    differentValues('value before options', plain.valuesBeforeOptions, fast.valuesBeforeOptions) ??
    differentSources(plain, fast)
  );
}

function differentBytes(plain: EngineResult, fast: EngineResult): string | undefined {
  for (const [place, { universe, channels }] of plain.frames.entries()) {
    // Frames are matched by their place in the list. Where the fast result has none, the first
    // channel is already reported, against undefined.
    const other = fast.frames[place]?.channels;
    for (let channel = 0; channel < 512; channel++) {
      if (channels[channel] === other?.[channel]) continue;
      // Channels count from 0 in the bytes but from 1 in the sources, so index 0 belongs to
      // address 1.
      const sources = [plain, fast].map((result) => JSON.stringify(result.frames[place]?.sources[channel + 1]));
      return `channel ${universe}.${channel + 1}: ${channels[channel]} is ${other?.[channel]} (${sources.join(' / ')})`;
    }
  }
  return undefined;
}

const positions = ({ positionBaseValues }: EngineResult) => positionBaseValues as unknown as Values;

type Values = Record<string, Readonly<Record<string, number | undefined>>>;

function differentValues(what: string, plain: Values, fast: Values): string | undefined {
  // One pass sees only the keys of its first record, so the second pass, with the sides swapped,
  // finds what only the fast engine has.
  return extraValue(what, plain, fast) ?? extraValue(what, fast, plain);
}

/** A value of the first that the second does not have. These records have no prototype. */
function extraValue(what: string, first: Values, second: Values): string | undefined {
  for (const id in first) {
    const values = first[id];
    const others = second[id];
    for (const key in values) {
      // A key that holds undefined equals a missing one, but 0 against a missing key is a
      // difference.
      if (values[key] !== others?.[key]) return `${what} ${id} ${key}: ${values[key]} and ${others?.[key]}`;
    }
  }
  return undefined;
}

/**
 * Only these fields decide; others may differ, though the message prints the whole source.
 */
const fields = ['fixtureId', 'attribute', 'source', 'valueSource', 'valueGenerator', 'value'] as const;

function differentSources(plain: EngineResult, fast: EngineResult): string | undefined {
  for (const [place, { universe, sources }] of plain.frames.entries()) {
    const others = fast.frames[place]?.sources ?? {};
    // Addresses from either side are checked, so a label that only one engine gives is found.
    // Object keys are strings, hence the conversion back to numbers.
    for (const address of new Set([...Object.keys(sources), ...Object.keys(others)])) {
      const [first, second]: (ChannelSource | undefined)[] = [sources[Number(address)], others[Number(address)]];
      if (fields.some((field) => first?.[field] !== second?.[field])) {
        return `source ${universe}.${address}: ${JSON.stringify(first)} is ${JSON.stringify(second)}`;
      }
    }
  }
  return undefined;
}
