/*
 * Reads stored data field by field and puts a default wherever a value has the wrong type.
 * Parameters and steps go through helpers that yield nothing for a useless entry, which `flatMap`
 * then drops, and steps call back into the list helper for their branches. Just the shape is
 * settled here: unknown action ids, bad expressions and odd variable names pass through for
 * validation to report.
 */
import { isRecord } from '../core/maps';
import { clampNumber, isFiniteNumber } from '../core/numbers';
import { asObject, type Fields, finiteOr, textOr } from '../core/read';
import { trimmedText } from '../core/text';
import type { Macro, MacroParameter, MacroStep, MacroValue } from '../records/macros';
import { macroVariablePath } from './references';
import { isMacroValueExpression } from './values';

const defaultTimeoutMs = 30_000;

/** Any stored or edited object as a well-formed macro. The index is its place in the show's list. */
export function normaliseMacro(stored: unknown, index: number): Macro {
  const macro = asObject(stored);
  // Settled first because the default id and name use it. -4 becomes 1, and without a number the
  // first macro in the list gets 1.
  const number = isFiniteNumber(macro.number) ? Math.max(1, Math.round(macro.number)) : index + 1;
  const aiPrompt = trimmedText(macro.aiPrompt);
  // Read once, so that a macro without times gets the same value for both.
  const now = Date.now();
  return {
    id: textOr(macro.id, `macro-${number}`),
    number,
    name: trimmedText(macro.name) || `Macro ${number}`,
    description: textOr(macro.description, ''),
    ...(aiPrompt && { aiPrompt }),
    mode: macro.mode === 'javascript' ? 'javascript' : 'steps',
    parameters: Array.isArray(macro.parameters) ? macro.parameters.flatMap(normaliseParameter) : [],
    steps: normaliseMacroSteps(macro.steps),
    script: textOr(macro.script, ''),
    timeoutMs: isFiniteNumber(macro.timeoutMs) ? clampNumber(macro.timeoutMs, 100, 300_000) : defaultTimeoutMs,
    errorPolicy: macro.errorPolicy === 'continue' ? 'continue' : 'stop',
    ...(typeof macro.trustedScriptHash === 'string' && { trustedScriptHash: macro.trustedScriptHash }),
    createdAt: finiteOr(macro.createdAt, now),
    updatedAt: finiteOr(macro.updatedAt, now),
  };
}

/**
 * The index counts unusable entries too: after a null, the second entry is still `parameter2`.
 */
function normaliseParameter(stored: unknown, index: number): MacroParameter[] {
  if (!isRecord(stored)) return [];
  const base = {
    id: textOr(stored.id, `macro-param-${index + 1}`),
    name: trimmedText(stored.name) || `parameter${index + 1}`,
    description: textOr(stored.description, ''),
  };
  const value = stored.defaultValue;
  if (stored.type === 'boolean') return [{ ...base, type: 'boolean', defaultValue: Boolean(value) }];
  if (stored.type === 'string') {
    // Numbers and booleans turn into their text, 5 into '5'. Objects, lists and null give an empty
    // text.
    const isText = typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean';
    return [{ ...base, type: 'string', defaultValue: isText ? String(value) : '' }];
  }
  // A type that is neither boolean nor string ends up as a number. '12' gives 12, while an object
  // is kept away from `Number`, which can throw if the object has fields such as `valueOf` and
  // `toString` that are no functions.
  const number = isRecord(value) ? Number.NaN : Number(value);
  return [{ ...base, type: 'number', defaultValue: Number.isFinite(number) ? number : 0 }];
}

function normaliseMacroSteps(stored: unknown): MacroStep[] {
  if (!Array.isArray(stored)) return [];
  // The default id is fixed before anything is dropped, so it tells the place in the stored list,
  // not in the result.
  return stored.flatMap((step, index) => normaliseMacroStep(step, `macro-step-${index + 1}`) ?? []);
}

/** Nothing for an entry that is no step: it is dropped from its list. */
function normaliseMacroStep(stored: unknown, defaultId: string): MacroStep | undefined {
  if (!isRecord(stored)) return undefined;
  const base = { id: textOr(stored.id, defaultId), disabled: Boolean(stored.disabled) };
  switch (stored.kind) {
    case 'action':
      // Without an id there is nothing to run or to report by name, so the step goes.
      if (typeof stored.actionId !== 'string') return undefined;
      return { ...base, kind: 'action', actionId: stored.actionId, input: fieldsOf(stored.input) };
    case 'wait':
      return { ...base, kind: 'wait', durationMs: numberOrValue(stored.durationMs) };
    // A missing condition becomes the expression 'false', so the `else` branch is the one that
    // runs.
    case 'if':
      return {
        ...base,
        kind: 'if',
        condition: typeof stored.condition === 'string' ? stored.condition : 'false',
        // biome-ignore lint/suspicious/noThenProperty: the branch is called so in every stored macro
        then: normaliseMacroSteps(stored.then),
        else: normaliseMacroSteps(stored.else),
      };
    // An unusable count becomes 0, which means no rounds. The upper limit is applied when the
    // macro runs.
    case 'loop':
      return { ...base, kind: 'loop', count: numberOrValue(stored.count), steps: normaliseMacroSteps(stored.steps) };
    case 'variable': {
      if (typeof stored.name !== 'string') return undefined;
      return { ...base, kind: 'variable', name: stored.name, value: macroValueOf(stored.value) };
    }
    case 'macro':
      if (typeof stored.macroId !== 'string') return undefined;
      return { ...base, kind: 'macro', macroId: stored.macroId, arguments: fieldsOf(stored.arguments) };
    default:
      return undefined;
  }
}

/** The macro keeps them, so they are its own. */
function fieldsOf(value: unknown): Fields {
  // Handed on without a copy: macro and stored object share it.
  return isRecord(value) ? value : {};
}

/** A bare reference means what it refers to, as everywhere else. */
export function macroValueOf(value: unknown): MacroValue {
  // This comes first so that a finished value is not wrapped a second time. Otherwise '$level'
  // becomes an expression and 40 an absolute value, as does 'at $level', because the whole text
  // must be the reference.
  if (isMacroValueExpression(value)) return value;
  return macroVariablePath(value) === undefined
    ? { mode: 'absolute', value }
    : { mode: 'calculated', expression: String(value) };
}

function numberOrValue(value: unknown): number | MacroValue {
  // Numbers pass without limits, negative ones too; the runner bounds them.
  return typeof value === 'number' || isMacroValueExpression(value) ? value : 0;
}
