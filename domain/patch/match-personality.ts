import { nameMatchKey, nameWords, trimmedText } from '../core/text';
import type { Personality } from '../records/fixture-types';
import type { PatchRequest } from './patch-fixtures';

/** The fixture type that somebody means who typed or said its name, small mistakes included. */
export function matchPersonality(
  personalities: readonly Personality[],
  request: PatchRequest,
): Personality | undefined {
  const id = trimmedText(request.personalityId);
  const named = personalities.find((personality) => personality.id === id);
  if (named) return named;
  const { model, fixtureModel, personality } = request;
  const wantedModel = [model, fixtureModel, personality, id].map(trimmedText).find(Boolean) ?? '';
  const modelKey = nameMatchKey(wantedModel);
  const modelWords = nameWords(wantedModel);
  const makerWords = nameWords(request.manufacturer);
  const modeWords = nameWords(request.mode);
  if (modelWords.length + makerWords.length + modeWords.length === 0) return undefined;
  const candidates = personalities.filter(
    (entry) =>
      hasWords(entry.manufacturer, makerWords) &&
      hasWords(entry.mode, modeWords) &&
      hasWords([entry.model, entry.shortName, entry.longName].join(' '), modelWords),
  );
  // All candidates hold all the words, so only the whole model name ranks them.
  return candidates.find((entry) => nameMatchKey(entry.model) === modelKey) ?? candidates[0];
}

function hasWords(text: string, wanted: readonly string[]): boolean {
  const words = nameWords(text);
  return wanted.every((word) => words.some((other) => fuzzyWordMatch(word, other)));
}

/** One wrong letter in four is forgiven; short words must be right. */
function fuzzyWordMatch(a: string, b: string): boolean {
  if (a === b) return true;
  const length = Math.max(a.length, b.length);
  return length >= 4 && editDistance(a, b) / length <= 0.25;
}

function editDistance(a: string, b: string): number {
  let previous = Array.from({ length: b.length + 1 }, (_, index) => index);
  for (let row = 1; row <= a.length; row++) {
    const current = [row];
    for (let column = 1; column <= b.length; column++) {
      const replaced = (previous[column - 1] ?? 0) + (a[row - 1] === b[column - 1] ? 0 : 1);
      current.push(Math.min(replaced, (previous[column] ?? 0) + 1, (current[column - 1] ?? 0) + 1));
    }
    previous = current;
  }
  return previous[b.length] ?? 0;
}
