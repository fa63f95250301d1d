import { ownValue } from '../core/maps';
import type { ActionRow } from './actions/action';
import { actionRows } from './catalogue';

const rows: Readonly<Record<string, ActionRow<string>>> = actionRows;

/**
 * What an action's input lacks, before anything is looked up in the show. A stored macro may hold references in place
 * of lists: what they stand for is known only when it runs.
 */
export function validateActionInput(
  actionId: string,
  input: Readonly<Record<string, unknown>>,
  { allowReferences = false }: { allowReferences?: boolean } = {},
): string[] {
  const checks = ownValue(rows, actionId)?.checks ?? [];
  return checks.flatMap((check) => {
    const message = check(input, allowReferences);
    return message === undefined ? [] : [`${actionId} ${message}`];
  });
}
