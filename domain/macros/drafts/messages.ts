/*
 * Turns a request into chat messages: a system message with rules, offered actions and references,
 * then the user's prompt, and for a repair also the earlier draft with its problems.
 */
import { isRecord } from '../../core/maps';
import { asList, asObject, asText } from '../../core/read';
import { toText } from '../../core/text';
import type { ActionId } from '../catalogue';
import { actionRules, generalRules, noOtherMacroRule } from './rules';

interface ChatMessage {
  role: 'system' | 'user' | 'assistant';
  content: string;
}

/** What the model is told and asked. A request comes from a page, so nothing in it is taken for granted. */
export function macroAiMessages(request: unknown = {}): ChatMessage[] {
  const { prompt, actions, references, previousDraft, validationErrors } = asObject(request);
  const offered = asList(actions).map((action) => toText(asObject(action).id));
  // Rules about an action go along only when its id is offered, and the extra macro rule only when
  // no offered id starts with 'macro.'.
  const rules = [
    ...generalRules,
    ...Object.entries(actionRules).flatMap(([id, rules]) => (offered.includes(id as ActionId) ? rules : [])),
    ...(offered.some((id) => id.startsWith('macro.')) ? [] : [noOtherMacroRule]),
    `Available actions: ${JSON.stringify(asList(actions))}`,
    `Callable reference catalogue: ${JSON.stringify(asObject(references))}`,
  ];
  const messages: ChatMessage[] = [
    { role: 'system', content: rules.join('\n') },
    { role: 'user', content: toText(prompt) },
  ];
  // Without a record as earlier draft this is a first attempt, and validation errors are not
  // mentioned.
  if (!isRecord(previousDraft)) return messages;
  const problems = asList(validationErrors).map(asText).join(' ');
  return [
    ...messages,
    { role: 'assistant', content: JSON.stringify({ macro: previousDraft }) },
    {
      role: 'user',
      content: `Repair the draft and return the complete corrected macro JSON. Validation problems: ${problems}`,
    },
  ];
}
