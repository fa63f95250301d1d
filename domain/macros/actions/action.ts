import type { InputCheck } from './checks';

export type ActionScope =
  'state:read' | 'playback:control' | 'programmer:control' | 'show:write' | 'macro:run' | 'macro:write';

/** All that an action is, but for what it does. `Field` names everything that its input may hold. */
export interface ActionRow<Field extends string> {
  title: string;
  /** Read by people who write macros, by other programs and by the AI model. */
  description: string;
  /** What a caller must be allowed to do. */
  scope: ActionScope;
  /** Whether its use on the screen can become a macro step. */
  recordable: boolean;
  /** The input that a new macro step starts with. */
  example: { readonly [Name in Field]?: unknown };
  /** What must be right before anything is looked up in the show. */
  checks: readonly InputCheck<Field>[];
}

export function action<Field extends string = never>(row: ActionRow<Field>): ActionRow<Field> {
  return row;
}
