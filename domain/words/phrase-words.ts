import { meanOf } from '../core/numbers';
import { wordSimilarity } from './similarity';

export const list = (words: string): ReadonlySet<string> => new Set(words.split(' '));

export const fillerWords = list('a an and at for in light of on please set the to with');

/** With one of these begins what the lamps should do. */
const valueWords = list(
  'amber aqua blackout blue brightness cyan dimmer focus full fully green intensity level magenta medium narrow off on open orange pan panned pink purple red right shutter spot strobe tight tilt tilted uv violet white wide yellow zoom',
);

export const selectorWords = list('fixture group make put turn');

/** "Group 3", "groups 1 and 2", "fixture 5": these numbers are no levels. */
export const numberedGroups = /\bgroups? \d+(?:(?: and| thru| through)? \d+(?! ?%| percent|\d))*/g;
export const numberedTargets = new RegExp(
  `${numberedGroups.source}|\\bfixtures? \\d+(?! ?%| percent|[\\d.])(?: (?:and|thru|through) \\d+(?! ?%| percent|\\d))*`,
  'g',
);

/** What phrases can't set: a number beside it is neither a lamp nor a level. */
export const otherThings = 'gobo|prism|frost|iris|colou?r|cue|palette|preset|page|fade|time|speed';

/**
 * A full stop ends a sentence, and dictation writes it; within a number it stays. A sign that belongs to no list is a word,
 * or "movers - 2" would be mover 2.
 */
export function normalisePhraseText(text: string): string {
  return text
    .toLowerCase()
    .replace(/['’]s(?![a-z0-9])/g, '')
    .replace(/&/g, ' and ')
    .replace(/\.(?!\d)/g, ' ')
    .replace(/-(?<=(?:^|\s)-) *(?=\d)/g, 'minus ')
    .replace(/\+(?<=(?:^|[a-z] +|@ *|\bat)\+) *(?=\d)/g, ' plus ')
    .replace(/[^a-z0-9%.\-\s]/g, ' ')
    .replace(/\bper cent\b/g, 'percent')
    .replace(/\s+/g, ' ')
    .trim();
}

/** "Movers" and "washes" are several of one mover and one wash; a "niche" and "niches" stay alike. */
export function singular(word: string): string {
  const isPlural = word.length > 3 && word.endsWith('s') && !word.endsWith('ss') && !valueWords.has(word);
  return (isPlural ? word.slice(0, -1) : word).replace(/(?<=sh|ch|ss|x)e$/, '');
}

/** The words of a prepared text. A percentage is one word, however it was written. */
export function phraseWords(prepared: string): string[] {
  return prepared
    .replace(/(\d)\s*(?:%|percent\b)/g, '$1% ')
    .split(' ')
    .filter(Boolean)
    .map(singular);
}

const isPercentage = (word: string) => /^\d+(?:\.\d+)?%$/.test(word);

const contentWords = (prepared: string) => phraseWords(prepared).filter((word) => !fillerWords.has(word));

export const nameWords = (name: string) => contentWords(normalisePhraseText(name));

/** A spot is a lamp, unless the zoom is what is meant; right is a side of the stage, unless something pans there. */
function valueWordTest(prepared: string): (word: string) => boolean {
  const isZoom = /\b(?:spot zoom|zoom spot)\b/.test(prepared);
  const isPan = /\bpan(?:ned)?(?: to)?(?: the)? right\b/.test(prepared);
  const mayName = new Set([...(isZoom ? [] : ['spot']), ...(isPan ? [] : ['right'])]);
  return (word) => isPercentage(word) || (valueWords.has(word) && !mayName.has(word));
}

/**
 * The words that may name fixtures: those before what the lamps should do, or all when nobody is named there, as in "set
 * the dimmer of the movers". A number alone is then no lamp, but most likely the level.
 */
export function phraseTargetWords(prepared: string): string[] {
  // "At 50" is a level, and not lamp 50.
  const words = phraseWords(prepared.replace(/^turn (?:on|off)\b|\b(?:at|to) \d+(?: ?%| percent)?(?![^ ])/g, ''));
  const isValue = valueWordTest(prepared);
  const firstValue = words.findIndex((word) => isValue(word) && !isPercentage(word));
  const mayName = (word: string) => !fillerWords.has(word) && !isValue(word) && !selectorWords.has(word);
  const all = words.filter(mayName);
  if (firstValue <= 0) return all;
  const before = words.slice(0, firstValue).filter(mayName);
  return before.length === 0 && all.some((word) => !/^\d/.test(word)) ? all : before;
}

const verb = /\b(?:set|make|put|turn)\s+(.*?)\s*(?:\b(?:to|in|at|with)\b|$)/;
const afterVerb = list('fixture group current selected it them');
export const anybody = list('current selected all every it them');

/** Whether the phrase says which fixtures it means, even if there are none of that name. */
export function phraseNamesTargets(prepared: string): boolean {
  const isValue = valueWordTest(prepared);
  const stretch = contentWords(verb.exec(prepared)?.[1] ?? '').filter((word) => !isValue(word));
  const words = [
    ...stretch.filter((word) => !afterVerb.has(word)),
    ...phraseTargetWords(prepared).filter((word) => !anybody.has(word)),
  ];
  return withoutWays(prepared, words).length > 0;
}

const ways =
  /\b(?:pan(?:ned)?|tilt(?:ed)?) (left|centre|center|up|down|forward)\b|\bclosed? shutter\b|\bshutter closed?\b|\bdimmer out\b|\b(?:no|stop) strobe\b|\bstrobe (?:out|stop)\b|\bcolou?r\b/g;

/** "Pan left" says where to, not whom, and "the colour" is nobody. */
export function withoutWays(prepared: string, words: readonly string[]): string[] {
  const content = contentWords(prepared).join(' ');
  const said = new Set([...content.matchAll(ways)].flatMap(([found]) => found.split(' ')));
  return words.filter((word) => !said.has(word));
}

/** The words of the name when all of them are said, else nothing. */
export function saidName(targetWords: ReadonlySet<string>, name: string): readonly string[] | undefined {
  // A tour has thousands of names, and most have none of the words in them.
  const letters = name.toLowerCase();
  if (![...targetWords].some((word) => letters.includes(word))) return undefined;
  const words = nameWords(name);
  return words.length > 0 && words.every((word) => targetWords.has(word)) ? words : undefined;
}

/**
 * Finds a name that holds one of the words for what lamps should do, as "All Dimmer" does. A name of nothing else, such as
 * "Blue", always says what to do; "Strobes" are somebody, and "strobe" is not.
 */
export function valueNamePattern(prepared: string, name: string): RegExp | undefined {
  const words = normalisePhraseText(name).split(' ');
  const isValue = valueWordTest(prepared);
  const singulars = words.map(singular);
  if (words.every(isValue) || !singulars.some(isValue)) return undefined;
  const spelled = singulars.every(isValue) ? words : singulars.map((word) => `${word}(?:e?s)?`);
  return new RegExp(`(?<!\\S)${spelled.join(' ').replaceAll('.', '\\.')}(?!\\S)`, 'g');
}

/** How well the words fit a name that they don't spell: 0 when they mean something else. */
export function nameMatchScore(targetWords: readonly string[], name: string): number {
  const words = nameWords(name);
  if (words.length === 0 || targetWords.length === 0) return 0;
  const best = words.map((word) => Math.max(...targetWords.map((target) => wordSimilarity(target, word))));
  if (best.some((similarity) => similarity < 0.7)) return 0;
  const mean = meanOf(best);
  return mean >= (words.length === 1 ? 0.74 : 0.82) ? mean : 0;
}
