/*
 * Checks a macro without running its steps, and reports what is wrong in sentences that say where.
 * One recursive walk visits the steps and their branches, and the two exported checks hand it
 * different visitors: one looks at structure, names and expressions, the other at the inputs of
 * actions. Messages are pushed onto a shared list, so one pass reports several problems at once.
 */
import { isRecord } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import { messageOf } from '../core/text';
import type { Macro, MacroStep } from '../records/macros';
import { validateActionInput } from './action-input';
import { evaluateMacroExpression, type MacroEnvironment } from './expressions';
import { macroVariablePath } from './references';
import { isMacroValueExpression } from './values';

/**
 * Only errors decide over valid. Warnings leave it true, so a macro with an empty script still
 * passes.
 */
interface MacroValidation {
  valid: boolean;
  errors: string[];
  warnings: string[];
}

/**
 * The macro's own list is depth 0, so a list may lie inside 20 branches; one at depth 21 is
 * reported and not entered.
 */
const deepestLevel = 20;
/**
 * level_2 passes, while 2nd and my-value do not.
 */
const variableName = /^[A-Za-z_$][\w$]*$/;

/** Nothing runs while a macro is checked, so names that only a run knows read as 0. */
const conditionEnvironment: MacroEnvironment = { state: {}, params: {}, vars: {}, loop: {}, validating: true };
/**
 * Values may also name current and fixture; conditions are checked without these two.
 */
const valueEnvironment: MacroEnvironment = { ...conditionEnvironment, current: 0, fixture: {} };

/** Whether a macro may run. Without the known ids, unknown actions pass. */
export function validateMacro(macro: Macro, knownActionIds?: ReadonlySet<string>): MacroValidation {
  const errors: string[] = [];
  const warnings: string[] = [];
  if (macro.name.trim() === '') errors.push('Macro name is required.');
  if (!Number.isInteger(macro.number) || macro.number < 1) errors.push('Macro number must be a positive integer.');
  // Both ends are allowed. The finite test is needed for NaN, which is neither below 100 nor above
  // 300000 and would slip through the comparisons.
  if (!isFiniteNumber(macro.timeoutMs) || macro.timeoutMs < 100 || macro.timeoutMs > 300_000) {
    errors.push('Macro timeout must be between 100 and 300000 milliseconds.');
  }
  if (macro.mode === 'javascript' && macro.script.trim() === '') warnings.push('JavaScript macro is empty.');

  // One set serves the whole macro, so an id inside a loop also clashes with one at the top. Three
  // steps with the same id give two errors, as the first is not reported.
  const ids = new Set<string>();
  walkSteps(macro.steps, 'Macro', {
    enter(label, depth) {
      if (depth <= deepestLevel) return true;
      errors.push(`${label} is nested more than ${deepestLevel} levels.`);
      return false;
    },
    step(step, label) {
      if (ids.has(step.id)) errors.push(`${label} duplicates step ID ${step.id}.`);
      ids.add(step.id);
      checkStep(step, label, knownActionIds, errors);
    },
  });
  return { valid: errors.length === 0, errors, warnings };
}

/** What is wrong with the inputs of the macro's actions. */
export function validateMacroSteps(macro: Macro): string[] {
  const messages: string[] = [];
  walkSteps(macro.steps, 'Macro', {
    enter: () => true,
    step(step, label) {
      if (step.kind !== 'action') return;
      // The input is checked as stored, with its references still unresolved, so these have to be
      // allowed.
      const found = validateActionInput(step.actionId, step.input, { allowReferences: true });
      messages.push(...found.map((message) => `${label}: ${message}`));
    },
  });
  return messages;
}

interface StepVisitor {
  /** False leaves the list out. */
  enter(label: string, depth: number): boolean;
  step(step: MacroStep, label: string): void;
}

function walkSteps(steps: MacroStep[], label: string, visitor: StepVisitor, depth = 0): void {
  if (!visitor.enter(label, depth)) return;
  for (const [index, step] of steps.entries()) {
    // Labels grow on the way down: "Macro step 2 then step 1" is the first step in the then branch
    // of the second step.
    const stepLabel = `${label} step ${index + 1}`;
    // The step comes before its branches, so messages follow reading order and a duplicate id is
    // reported at its later place.
    visitor.step(step, stepLabel);
    if (step.kind === 'if') {
      walkSteps(step.then, `${stepLabel} then`, visitor, depth + 1);
      walkSteps(step.else, `${stepLabel} else`, visitor, depth + 1);
    } else if (step.kind === 'loop') walkSteps(step.steps, `${stepLabel} loop`, visitor, depth + 1);
  }
}

/**
 * Looks at the step alone. Its branches are left to walkSteps, which brings their steps here one
 * by one.
 */
function checkStep(step: MacroStep, label: string, knownActionIds: ReadonlySet<string> | undefined, errors: string[]) {
  switch (step.kind) {
    case 'action':
      if (knownActionIds && !knownActionIds.has(step.actionId)) {
        errors.push(`${label} references unknown action ${step.actionId}.`);
      }
      return checkValues(step.input, `${label} input`, errors);
    case 'if': {
      // The result is thrown away: a condition that gives false is as good as one that gives true.
      const failure = failureOf(step.condition, conditionEnvironment);
      if (failure !== undefined) errors.push(`${label} condition: ${failure}.`);
      return;
    }
    case 'wait':
      return checkValues(step.durationMs, `${label} duration`, errors);
    case 'loop':
      return checkValues(step.count, `${label} count`, errors);
    case 'variable':
      if (!variableName.test(step.name)) errors.push(`${label} has invalid variable name ${step.name}.`);
      return checkValues(step.value, `${label} value`, errors);
    case 'macro':
      return checkValues(step.arguments, `${label} arguments`, errors);
  }
}

/**
 * Goes down through lists and records and lengthens the path on the way, as in "Macro step 1
 * input.levels[2]". Plain values pass without a message.
 */
function checkValues(value: unknown, path: string, errors: string[]): void {
  const reference = macroVariablePath(value);
  // This has to come before the record case, which would treat a calculated value as plain data
  // and never try its expression.
  if (reference !== undefined || (isMacroValueExpression(value) && value.mode === 'calculated')) {
    const expression = reference ?? String((value as { expression: unknown }).expression);
    const failure = failureOf(expression, valueEnvironment);
    if (failure !== undefined) errors.push(`${path}: ${failure}.`);
  } else if (isMacroValueExpression(value)) {
    // An absolute value may be anything, but resolveMacroValue does arithmetic with a relative
    // one.
    if (value.mode === 'relative' && !isFiniteNumber(value.value)) {
      errors.push(`${path} relative value must be finite.`);
    }
  } else if (Array.isArray(value)) {
    for (const [index, item] of value.entries()) checkValues(item, `${path}[${index}]`, errors);
  } else if (isRecord(value)) {
    for (const [key, member] of Object.entries(value)) checkValues(member, `${path}.${key}`, errors);
  }
}

/**
 * Evaluating is the check: what is thrown becomes the message. Callers compare with undefined, so
 * even an empty message counts as a failure.
 */
function failureOf(expression: string, environment: MacroEnvironment): string | undefined {
  try {
    evaluateMacroExpression(expression, environment);
    return undefined;
  } catch (error) {
    return messageOf(error);
  }
}
