/*
 * Turns values stored in macro steps into plain ones: literals pass through, references and
 * calculated values are evaluated, and relative values are worked out from a current value. An
 * action's input can be resolved early, which leaves whatever needs current or fixture as an
 * expression to be resolved later for each target. Lists and records are rebuilt, so the stored
 * input does not change.
 */
import { isRecord } from '../core/maps';
import type { MacroValue } from '../records/macros';
import { evaluateMacroExpression, type MacroEnvironment, requireFiniteNumber } from './expressions';
import { macroVariablePath } from './references';

const valueModes = new Set<unknown>(['absolute', 'relative', 'calculated']);

export function isMacroValueExpression(value: unknown): value is MacroValue {
  // Only the mode is tested. The other fields may still have the wrong type, hence String and
  // requireFiniteNumber further on.
  return isRecord(value) && valueModes.has(value.mode);
}

export function resolveMacroValue(value: unknown, current: unknown, environment: MacroEnvironment): unknown {
  const path = macroVariablePath(value);
  // Laid over the environment, so this current hides one that is already there, even when it is
  // undefined.
  if (path !== undefined) return evaluateMacroExpression(path, { ...environment, current });
  if (!isMacroValueExpression(value)) return value;
  if (value.mode === 'absolute') return value.value;
  if (value.mode === 'calculated') {
    return evaluateMacroExpression(String(value.expression), { ...environment, current });
  }
  const base = requireFiniteNumber(current, 'relative-value base');
  const change = requireFiniteNumber(value.value);
  if (value.operation === 'add') return base + change;
  if (value.operation === 'subtract') return base - change;
  if (value.operation === 'multiply') return base * change;
  // A percentage is a share of the base: 200 with -10 gives 200 + (200 * -10) / 100 = 180. A base
  // of 0 stays 0.
  return base + (base * change) / 100;
}

export function resolveMacroValueTree(value: unknown, current: unknown, environment: MacroEnvironment): unknown {
  if (macroVariablePath(value) !== undefined || isMacroValueExpression(value)) {
    return resolveMacroValue(value, current, environment);
  }
  return mapMembers(value, (member) => resolveMacroValueTree(member, current, environment));
}

/** Resolves what is known before the action meets its targets; the rest stays for each target's own current value. */
export function resolveMacroInput(input: unknown, environment: MacroEnvironment): unknown {
  const path = macroVariablePath(input);
  if (path !== undefined) {
    // current.level waits for its target, but currentCue is another name and is evaluated at once.
    return /^(?:current|fixture)(?:\.|$)/.test(path)
      ? { mode: 'calculated', expression: path }
      : evaluateMacroExpression(path, environment);
  }
  if (isMacroValueExpression(input)) {
    const waits =
      input.mode === 'relative' ||
      (input.mode === 'calculated' && /\b(?:current|fixture)\b/.test(String(input.expression)));
    return waits ? input : resolveMacroValue(input, undefined, environment);
  }
  return mapMembers(input, (member) => resolveMacroInput(member, environment));
}

/**
 * Other values come back unchanged, which ends the recursion of both callers.
 */
function mapMembers(value: unknown, change: (member: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map(change);
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, change(member)]));
}
