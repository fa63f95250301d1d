import type { ActionRow } from './actions/action';
import type { InputFields } from './actions/checks';
import { effectActions } from './actions/effects';
import { macroActions } from './actions/macros';
import { playbackActions } from './actions/playback';
import { programmerActions } from './actions/programmer';
import { showActions } from './actions/show';

/** Every action by its id, in the order in which pickers and other programs list them. */
export const actionRows = {
  ...programmerActions,
  ...playbackActions,
  ...effectActions,
  ...showActions,
  ...macroActions,
};

export type ActionId = keyof typeof actionRows;

/** What an action gets once its input has been checked. What the fields hold is still for the action to read. */
export type ActionInput<Id extends ActionId> =
  (typeof actionRows)[Id] extends ActionRow<infer Field> ? InputFields<Field> : never;

/** An operation that macros, scripts, controllers and other programs may ask for by its id. */
export interface ActionDefinition extends Omit<ActionRow<string>, 'checks'> {
  id: ActionId;
}

/** Plain records, which the host can be sent. */
export const actionCatalog: readonly ActionDefinition[] = Object.entries(actionRows).map(
  ([id, { checks, ...row }]) => ({ id: id as ActionId, ...row }),
);

export const actionCatalogById: ReadonlyMap<string, ActionDefinition> = new Map(
  actionCatalog.map((action) => [action.id, action]),
);
