import { toNumber } from '../../core/numbers';
import { macroVariablePath } from '../references';
import { isMacroValueExpression } from '../values';

/** An action's input: whoever calls may leave fields out, and write anything into the others. */
export type InputFields<Field extends string> = Readonly<Record<Field, unknown>>;

/** Says what is wrong with an input, in words that follow the action's id. */
export type InputCheck<Field extends string> = (
  input: InputFields<Field>,
  allowReferences: boolean,
) => string | undefined;

/** At least one of the fields is there. */
export function needs<Field extends string>(fields: readonly Field[], message: string): InputCheck<Field> {
  return (input) => (fields.some((field) => isPresent(input[field])) ? undefined : message);
}

export const needsValue = needs(['value'], 'requires a value.');

/** At least one of the fields is a list with something in it. */
export function needsList<Field extends string>(fields: readonly Field[], message: string): InputCheck<Field> {
  return (input, allowReferences) =>
    fields.some((field) => isListed(input[field], allowReferences)) ? undefined : message;
}

/** The check counts only where the field is no such list. */
export function withoutList<Field extends string>(field: Field, check: InputCheck<Field>): InputCheck<Field> {
  return (input, allowReferences) =>
    isListed(input[field], allowReferences) ? undefined : check(input, allowReferences);
}

/** What is absent or no number is left to the action itself. */
export function within<Field extends string>(
  field: Field,
  [min, max]: readonly [min: number, max: number],
  message: string,
): InputCheck<Field> {
  return (input) => {
    const number = isPresent(input[field]) ? toNumber(input[field]) : Number.NaN;
    return Number.isFinite(number) && (number < min || number > max) ? message : undefined;
  };
}

/** 0 and false are there, an empty text is not. */
export function isPresent(value: unknown): boolean {
  return value !== undefined && value !== null && value !== '';
}

function isListed(value: unknown, allowReferences: boolean): boolean {
  if (Array.isArray(value)) return value.length > 0;
  if (!allowReferences) return false;
  if (macroVariablePath(value) !== undefined) return true;
  if (!isMacroValueExpression(value)) return false;
  if (value.mode === 'absolute') return Array.isArray(value.value) && value.value.length > 0;
  return value.mode === 'calculated';
}
