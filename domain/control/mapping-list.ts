import { groupBy } from '../core/maps';
import type { MidiMapping } from '../records/control';
import type { CatalogueTarget } from './catalogue';
import { compareControllableTargets } from './targets';

// The mappings of a show as they are listed: by what they drive.

type Describe = (targetId: string) => CatalogueTarget | undefined;

/** "CC 21 / Ch 1", or the address. */
export function mappingInput({ source, oscAddress, messageType, number, channel }: MidiMapping): string {
  if (source === 'osc') return `OSC ${oscAddress}`;
  return `${messageType === 'note' ? 'Note' : 'CC'} ${number} / Ch ${channel}`;
}

export const mappedLabel = ({ targetId, targetLabel }: MidiMapping, target: CatalogueTarget | undefined): string =>
  target?.label ?? (targetLabel || targetId);

function searchTextOf(mapping: MidiMapping, target: CatalogueTarget | undefined): string {
  const { messageType, number, channel, source, feedbackEnabled } = mapping;
  const type = messageType === 'note' ? 'note' : 'control change cc';
  return [
    ...[mapping.name, mapping.targetId, mapping.targetLabel],
    ...(target ? [target.label, target.group, target.subgroup, ...target.path] : []),
    ...[mapping.inputId, mapping.inputName, mapping.outputId, mapping.outputName],
    ...[type, `${type} ${number}`, `channel ${channel}`, `ch ${channel}`],
    feedbackEnabled ? 'feedback enabled' : 'feedback disabled',
    source === 'osc' ? mapping.oscAddress : '',
  ]
    .join(' ')
    .toLowerCase();
}

/** Those that have every word of the search somewhere. */
export function filterMappings(mappings: readonly MidiMapping[], search: string, describe: Describe): MidiMapping[] {
  const words = search.toLowerCase().split(/\s+/).filter(Boolean);
  if (words.length === 0) return [...mappings];
  return mappings.filter((mapping) => {
    const text = searchTextOf(mapping, describe(mapping.targetId));
    return words.every((word) => text.includes(word));
  });
}

export interface MappedTarget {
  targetId: string;
  label: string;
  mappings: MidiMapping[];
}

export interface MappedFunction {
  /** The first word of the targets' ids. */
  name: string;
  targets: MappedTarget[];
  count: number;
}

const functions = [
  ...['global', 'safety', 'workspace', 'fixture', 'group', 'palette', 'attribute', 'attribute-bank', 'playback'],
  ...['playback-handle', 'playback-page', 'effect', 'effects', 'ui'],
];
const placeOf = (name: string) => (functions.includes(name) ? functions.indexOf(name) : functions.length);

export function groupMappings(mappings: readonly MidiMapping[], describe: Describe): MappedFunction[] {
  const byFunction = groupBy(mappings, ({ targetId }) => targetId.split(':', 1)[0] || 'other');
  return [...byFunction]
    .map(([name, members]) => ({ name, targets: listTargets(members, describe), count: members.length }))
    .sort((a, b) => placeOf(a.name) - placeOf(b.name) || a.name.localeCompare(b.name));
}

function listTargets(mappings: readonly MidiMapping[], describe: Describe): MappedTarget[] {
  return [...groupBy(mappings, ({ targetId }) => targetId)]
    .map(([targetId, members]) => {
      const [first] = members;
      return { targetId, label: first ? mappedLabel(first, describe(targetId)) : targetId, mappings: members };
    })
    .sort(compareControllableTargets);
}
