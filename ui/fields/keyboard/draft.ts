// The text that the on-screen keyboard edits before it reaches the field.

import { applyKeyboardKey, type KeyboardContext, stepNumericText } from './editing';

export interface Draft {
  text: string;
  /** The selection; both ends are the cursor when nothing is selected. */
  cursor: number;
  selectionEnd: number;
}

export const draftOf = (text: string, cursor = text.length, selectionEnd = cursor): Draft => ({
  text,
  cursor,
  selectionEnd,
});

/** One key, drawn or real. A character that the field can't take changes nothing. */
export function typeKey(draft: Draft, key: string, context: KeyboardContext): Draft {
  if (context.mode === 'numeric') {
    // One point, not counting one that is about to be replaced.
    const kept = draft.text.slice(0, draft.cursor) + draft.text.slice(draft.selectionEnd);
    if (key === '.' && (!context.allowDecimal || kept.includes('.'))) return draft;
    if (key === ':' && !context.allowColon) return draft;
  }
  const { value, cursor } = applyKeyboardKey(draft.text, key, draft.cursor, draft.selectionEnd);
  return draftOf(value, cursor);
}

export function changeSign(draft: Draft): Draft {
  return draftOf(draft.text.startsWith('-') ? draft.text.slice(1) : `-${draft.text}`);
}

/** By the field's own step, within its limits. */
export function stepDraft(draft: Draft, steps: number, field: { step: string; min: string; max: string }): Draft {
  return draftOf(stepNumericText(draft.text, steps, field.step, field.min, field.max));
}

type KeyMeaning =
  | { do: 'commit' }
  | { do: 'step'; steps: 1 | -1 }
  | { do: 'type'; key: string }
  /** Left to the field. */
  | undefined;

const editingKeys = new Map([
  ['Escape', 'clear'],
  ['Backspace', 'backspace'],
  ['Delete', 'delete'],
  ['ArrowLeft', 'left'],
  ['ArrowRight', 'right'],
]);

/** What a key of the real keyboard does while the drawn one is open. */
export function meaningOfKey(key: string, draft: Draft, context: KeyboardContext, isNumberField: boolean): KeyMeaning {
  if (key === 'Enter') return { do: 'commit' };
  const editing = editingKeys.get(key);
  if (editing) return { do: 'type', key: editing };
  const numeric = context.mode === 'numeric';
  if (numeric && isNumberField) {
    // Where no number stands yet, a minus begins a negative one.
    if (key === '-' && draft.text === '' && context.allowNegative) return { do: 'type', key };
    if (key === '+' || key === 'ArrowUp') return { do: 'step', steps: 1 };
    if (key === '-' || key === 'ArrowDown') return { do: 'step', steps: -1 };
  }
  if (key.length !== 1) return undefined;
  const allowed =
    !numeric || /[0-9]/.test(key) || (key === '.' && context.allowDecimal) || (key === ':' && context.allowColon);
  return allowed ? { do: 'type', key } : undefined;
}
