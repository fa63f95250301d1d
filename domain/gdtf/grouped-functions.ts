import { groupBy } from '../core/maps';
import type { GdtfChannelSet, ParsedGdtfChannel } from '../records/gdtf';
import { normalisedWords, spacedGdtfName } from './attribute-names';
import { dmxToPercent, highestDmx } from './channels';

const baseOf = (row: ParsedGdtfChannel) => row.baseAttribute || row.attribute;

/** What people read on a function. */
export const channelFunctionLabel = (row: ParsedGdtfChannel) =>
  spacedGdtfName(row.functionName) || spacedGdtfName(row.displayName) || spacedGdtfName(row.attribute) || 'Function';

/** Makes one row of all functions that share a channel at one place. */
export function groupChannelFunctions(rows: readonly ParsedGdtfChannel[]): ParsedGdtfChannel[] {
  const groups = groupBy(rows, (row) => JSON.stringify([row.dmxBreak, row.geometry, row.offsets, baseOf(row)]));
  return [...groups.values()].map((group) => (group.length === 1 ? group[0] : mergeRows(group)) as ParsedGdtfChannel);
}

const collator = new Intl.Collator();

function mergeRows(group: readonly ParsedGdtfChannel[]): ParsedGdtfChannel {
  const rows = group.toSorted(
    (a, b) =>
      a.functionDmxFrom - b.functionDmxFrom || collator.compare(channelFunctionLabel(a), channelFunctionLabel(b)),
  );
  const first = rows[0] as ParsedGdtfChannel;
  const name = groupedFunctionName(rows);
  return {
    ...first,
    attribute: baseOf(first),
    displayName: name,
    functionName: name,
    defaultDmx: (rows.find((row) => row.isInitial) ?? first).defaultDmx,
    functionDmxTo: Math.max(...rows.map((row) => row.functionDmxTo)),
    channelSets: mergeGroupedChannelSets(rows),
    groupedFunctions: rows,
  };
}

function groupedFunctionName(rows: readonly ParsedGdtfChannel[]): string {
  const [first] = rows;
  const base = spacedGdtfName((first && (baseOf(first) || first.displayName)) || 'Attribute');
  const originals = new Set(rows.flatMap((row) => row.originalAttribute ?? []));
  const original = originals.size === 1 ? spacedGdtfName([...originals][0] ?? '') : '';

  const names = rows.flatMap((row) => [row.attribute, row.displayName, row.functionName]);
  const words = new Set(normalisedWords([base, original, ...names].join(' ')).split(' '));
  if (words.has('shutter') && words.has('strobe')) {
    return `${original && !/^shutter( \d+)?$/i.test(original) ? original : 'Shutter'} / Strobe`;
  }
  return original && normalisedWords(original) !== normalisedWords(base) ? original : base;
}

/** An open shutter is no preset of its own. */
function isPlainOpening(row: ParsedGdtfChannel): boolean {
  const words = normalisedWords([row.baseAttribute, row.attribute, row.displayName, row.functionName].join(' '));
  const labels = row.channelSets.map((set) => set.label.trim().toLowerCase()).filter(Boolean);
  return /\bshutter \d/.test(words) && labels.length <= 1 && labels.every((label) => label === 'open');
}

function mergeGroupedChannelSets(rows: readonly ParsedGdtfChannel[]): GdtfChannelSet[] {
  const merged = new Map<string, GdtfChannelSet>();
  for (const row of rows) {
    if (isPlainOpening(row)) continue;
    const rowLabel = channelFunctionLabel(row);
    for (const set of row.channelSets) {
      const own = set.label.trim();
      if (!own) continue;
      const isClear = row.channelSets.length === 1 || normalisedWords(own).includes(normalisedWords(rowLabel));
      const label = isClear ? own : `${rowLabel} ${own}`;
      const key = `${normalisedWords(label)} ${dmxToPercent(set.dmxFrom, highestDmx(row.offsets)).toFixed(4)}`;
      if (!merged.has(key)) merged.set(key, { ...set, label });
    }
  }
  return [...merged.values()];
}
