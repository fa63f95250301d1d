import { clampNumber, isFiniteNumber } from '../../../domain/core/numbers';
import { type Fields, hasText } from '../../../domain/core/read';
import type { ActionOrigin } from '../../../domain/macros/action-context';
import type { ActionScope } from '../../../domain/macros/actions/action';
import type { ActionId, ActionInput } from '../../../domain/macros/catalogue';
import type { MacroEnvironment } from '../../../domain/macros/expressions';
import { resolveMacroValue } from '../../../domain/macros/values';
import type { App } from '../../app/app';

/** Who asks, and in which surroundings calculated values are worked out. */
export interface ActionCall {
  origin: ActionOrigin;
  scopes: readonly ActionScope[] | undefined;
  environment: MacroEnvironment;
}

/**
 * Carries an action out with the command that a key calls. Throws what the caller should read; answers with what there is
 * to tell besides `ok`.
 */
export type ActionHandler<Id extends ActionId> = (
  app: App,
  input: ActionInput<Id>,
  call: ActionCall,
) => Fields | undefined | Promise<Fields | undefined>;

/** A handler for each action of one file of the catalogue. */
export type ActionHandlers<Ids> = { [Id in ActionId & Ids]: ActionHandler<Id> };

/** By the first id that is given, else the one that fits. */
export function findItem<Item extends { id: string }>(
  what: string,
  items: readonly Item[],
  ids: readonly unknown[],
  fits: (item: Item) => boolean,
): Item {
  const wanted = ids.find(hasText);
  const item = items.find(wanted === undefined ? fits : ({ id }) => id === wanted);
  if (!item) throw new Error(`${what} was not found`);
  return item;
}

/** A level as the input says it, by itself or from where the level is. */
export function levelFrom(
  what: string,
  { value, current, max }: { value: unknown; current: number; max: number },
  { environment }: ActionCall,
): number {
  const level = resolveMacroValue(value, current, environment);
  if (!isFiniteNumber(level)) throw new Error(`${what} is not finite`);
  return clampNumber(level, 0, max);
}

/** On, off, or the other way round. Other programs and variables also write it as a text: "false" is no yes. */
export function switched(value: unknown, current: boolean): boolean {
  return value === 'toggle' ? !current : value !== 'false' && Boolean(value);
}
