import type { ActionScope } from './actions/action';
import type { MacroEnvironment } from './expressions';

/** Who asks for an action. It decides whether the action is recorded and as whose work its values count. */
export type ActionOrigin = 'ui' | 'macro' | 'api' | 'midi' | 'mavrin';

export interface ActionContext {
  /** The operator at this window, unless told otherwise. */
  origin?: ActionOrigin;
  /** What the caller may do: everything when absent, nothing when empty. */
  scopes?: readonly ActionScope[];
  /** False for what must not become a step of the macro that is being recorded. */
  record?: boolean;
  /** In which references and calculated values are resolved. */
  environment?: MacroEnvironment;
}

/** Actions that fail throw. Only a cancelled macro run answers without `ok`. */
export interface ActionResult {
  ok: boolean;
  error?: string;
  [field: string]: unknown;
}
