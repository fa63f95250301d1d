/*
 * Words the question that the operator answers before a delete. The items are counted by kind: a
 * selection of nothing but cue lists gets a text of its own, which also reports the handles left
 * empty, while anything else gets the general text, where `emptiedHandles` goes unmentioned. Names
 * and executors both pass through `listNames`, which shortens long lists.
 */
import { counted } from '../core/text';

/** So many are read at once. */
const mostNames = 5;

/**
 * What the operator reads before these items are deleted; they come by their kind. `emptiedHandles` counts the playback
 * handles that lose their cue list; `executors` will have nothing to play.
 */
export function describeDeleteConfirmation(
  items: Readonly<Record<string, readonly unknown[] | undefined>>,
  emptiedHandles = 0,
  names: readonly string[] = [],
  executors: readonly string[] = [],
): { title: string; description: string } {
  const count = (category: string) => items[category]?.length ?? 0;
  const total = Object.keys(items).reduce((sum, category) => sum + count(category), 0);
  const cueLists = count('cue-list');
  const [name] = names;
  const only = total === 1 && name ? `Delete ${name}?` : undefined;
  const free = executors.length > 0 ? ` ${listNames(executors)} will be empty too.` : '';
  const which = total > 1 && name ? `${listNames(names)}. ` : '';
  // Two cue lists among three items give 2 < 3 and so the general text, since the other one speaks
  // of cue stacks alone.
  if (cueLists === 0 || cueLists < total) {
    return {
      title: only ?? `Delete ${counted(total, 'item')}?`,
      description: `${which}Only the selected items will be deleted or cleared. Unselected fixtures, pages, patch locations, and stored items will be retained.${free}`,
    };
  }
  const noun = cueLists === 1 ? 'cue stack' : 'cue stacks';
  return {
    title: only ?? `Delete ${cueLists === 1 ? noun : `${cueLists} ${noun}`}?`,
    description: `${which}Only the selected ${noun} will be deleted.${describeHandles(emptiedHandles)}${free}`,
  };
}

function listNames(names: readonly string[]): string {
  // Seven names leave 2 over and read as “A, B, C, D, E and 2 more”; five or fewer are read in
  // full.
  const left = names.length - mostNames;
  const read = left > 0 ? [...names.slice(0, mostNames), `${left} more`] : names;
  return new Intl.ListFormat('en-GB').format(read);
}

function describeHandles(count: number): string {
  if (count === 0) return '';
  return count === 1
    ? ' A playback handle that references it will remain in place and become empty.'
    : ` ${count} playback handles that reference them will remain in place and become empty.`;
}
