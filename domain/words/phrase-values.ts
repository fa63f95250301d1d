import { clampPercent } from '../core/numbers';
import type { ColourRecipe } from '../palettes/presets';
import { fillerWords, list, normalisePhraseText, numberedTargets, otherThings, phraseWords } from './phrase-words';

export interface PhraseValues {
  /** Percent by attribute key. */
  values: Record<string, number>;
  /** "Wide zoom" is wide on every lamp, whatever its value there; "zoom 100%" is that value. */
  isZoomNamed?: boolean;
  /** What was understood, in the words of the console. */
  valueLabels: string[];
  /** For lamps that can't mix it. */
  colour?: ColourRecipe;
}

interface PhraseReading extends PhraseValues {
  /** The phrase without the levels: a number that is one is no lamp. */
  withoutLevels: string;
  /** The phrase with bars for all that was read. */
  unread: string;
}

export const colourKeys = ['red', 'green', 'blue', 'white', 'amber', 'uv'] as const;

/** The first row that has a word of the phrase counts. */
const lightingColourWords: readonly { label: string; words: readonly string[]; levels: readonly number[] }[] = [
  { label: 'red', words: ['red'], levels: [100, 0, 0, 0, 0, 0] },
  { label: 'green', words: ['green'], levels: [0, 100, 0, 0, 0, 0] },
  { label: 'blue', words: ['blue'], levels: [0, 0, 100, 0, 0, 0] },
  { label: 'white', words: ['white'], levels: [100, 100, 100, 100, 0, 0] },
  { label: 'amber', words: ['amber'], levels: [100, 45, 0, 0, 100, 0] },
  { label: 'orange', words: ['orange'], levels: [100, 35, 0, 0, 75, 0] },
  { label: 'yellow', words: ['yellow'], levels: [100, 100, 0, 0, 35, 0] },
  { label: 'cyan', words: ['cyan', 'aqua'], levels: [0, 100, 100, 0, 0, 0] },
  { label: 'magenta', words: ['magenta', 'pink'], levels: [100, 0, 100, 0, 0, 0] },
  { label: 'purple', words: ['purple', 'violet'], levels: [70, 0, 100, 0, 0, 20] },
  { label: 'uv', words: ['uv', 'ultraviolet'], levels: [0, 0, 30, 0, 0, 100] },
];

export const colourWords = lightingColourWords.flatMap(({ words }) => words).join('|');
const colourPair = new RegExp(`\\b(?:${colourWords}) and (?:${colourWords})\\b`);
const isColour = new RegExp(`^(?:${colourWords})$`);

/** Of "blue and red" one counts, and only the other is left. */
export const isOtherColour = (left: readonly string[], text: string) =>
  left.every((word) => isColour.test(word)) && colourPair.test(normalisePhraseText(text));

/** From and to where in the phrase something stands. */
type Span = readonly [from: number, to: number];

interface Found {
  value: number;
  label: string;
  read: readonly Span[];
  /** Its number. */
  level?: Span;
  /** A word says it, and no number. */
  isNamed?: boolean;
}

interface Saying {
  /** A regular expression, tested on whole words. */
  said: string;
  value: number;
  label: string;
}

interface Reading {
  key: string;
  /** Words that a number may stand beside. */
  words?: string;
  sayings: readonly Saying[];
}

/** In the order in which values are told. */
const readings: readonly Reading[] = [
  {
    key: 'zoom',
    words: 'zoom',
    sayings: [
      { said: '(?:wide|open) zoom|zoom (?:fully )?(?:wide|open)', value: 100, label: 'wide zoom' },
      { said: '(?:tight|narrow|spot) zoom|zoom (?:tight|narrow|spot)', value: 0, label: 'tight zoom' },
      { said: 'medium zoom|zoom medium', value: 50, label: 'medium zoom' },
    ],
  },
  { key: 'focus', words: 'focus', sayings: [] },
  {
    key: 'pan',
    words: 'pan|panned',
    sayings: [
      { said: `pan(?:ned)?(?: to)? cent(?:re|er)`, value: 50, label: 'pan centre' },
      { said: `pan(?:ned)?(?: to)? left`, value: 0, label: 'pan left' },
      { said: `pan(?:ned)?(?: to)? right`, value: 100, label: 'pan right' },
    ],
  },
  {
    key: 'tilt',
    words: 'tilt|tilted',
    sayings: [
      { said: `tilt(?:ed)?(?: to)? cent(?:re|er)`, value: 50, label: 'tilt centre' },
      { said: 'tilt(?:ed)? up', value: 100, label: 'tilt up' },
      { said: 'tilt(?:ed)? (?:down|forward)', value: 0, label: 'tilt down' },
    ],
  },
  {
    key: 'dimmer',
    words: 'dimmer|intensity|brightness|level',
    sayings: [
      {
        said: 'at full|full (?:intensity|brightness|level|dimmer)|dimmer full|turn on|lights? on',
        value: 100,
        label: 'dimmer full',
      },
      { said: 'turn off|lights? off|blackout|dimmer out', value: 0, label: 'dimmer out' },
    ],
  },
  {
    key: 'shutter',
    sayings: [
      { said: 'open shutter|shutter open', value: 100, label: 'shutter open' },
      { said: 'closed? shutter|shutter closed?', value: 0, label: 'shutter closed' },
    ],
  },
  {
    key: 'strobe',
    sayings: [
      // It must never begin to flash for who wants an end of it.
      { said: '(?:no|stop) strobe|strobe (?:off|out|stop)', value: 0, label: 'strobe off' },
      { said: 'strobe', value: 65, label: 'strobe' },
    ],
  },
];

const attributeWords = list('zoom focus pan panned tilt tilted dimmer intensity brightness level shutter strobe');

/** What the lamps should do. */
export function parsePhraseValues(text: string): PhraseReading {
  // "Open the shutter" is "open shutter".
  const prepared = normalisePhraseText(text).replace(/\bthe /g, '');
  // In "pan left fixture 3" the 3 is a lamp.
  const readable = prepared.replace(numberedTargets, (said) => said.replace(/\d/g, 'x'));
  const found = new Map<string, Found>();
  for (const { key, words } of readings) {
    const level = words && phrasePercent(readable, words);
    if (level) found.set(key, named(key, level));
  }
  // In "dimmer 40% zoom wide" the 40 is taken.
  const free = cover(readable, [...found.values()].flatMap(levelsOf));
  for (const reading of readings) {
    const other = found.has(reading.key) ? undefined : readOther(free, reading);
    if (other) found.set(reading.key, other);
  }
  const bright = found.has('dimmer') ? undefined : levelAt(cover(prepared, readIn(found)));
  if (bright) found.set('dimmer', named('dimmer', bright));

  const result: PhraseValues = { values: {}, valueLabels: [] };
  const words = new Set(phraseWords(prepared));
  const colour = lightingColourWords.find((row) => row.words.some((word) => words.has(word)));
  if (colour) {
    for (const [index, key] of colourKeys.entries()) result.values[key] = colour.levels[index] ?? 0;
    result.valueLabels.push(colour.label);
    result.colour = recipeOf(colour);
  }
  for (const { key } of readings) {
    const reading = found.get(key);
    if (!reading) continue;
    result.values[key] = reading.value;
    result.valueLabels.push(reading.label);
  }
  if (found.get('zoom')?.isNamed) result.isZoomNamed = true;
  const last = result.valueLabels.length === 0 ? lastWord(prepared) : undefined;
  if (last) {
    found.set('dimmer', last);
    result.values.dimmer = last.value;
    result.valueLabels.push(last.label);
  }
  const levels = [...found.values()].flatMap(levelsOf);
  const colours = colour ? [...prepared.matchAll(new RegExp(`\\b(?:${colour.words.join('|')})s?\\b`, 'g'))] : [];
  // "Dimmer at full" says it twice.
  const said = readings.flatMap(({ key, words = '' }) =>
    words && found.has(key) ? [...prepared.matchAll(new RegExp(`\\b(?:${words})\\b`, 'g'))] : [],
  );
  const unread = cover(prepared, [...readIn(found), ...[...colours, ...said].map(spanOf)]);
  // "Red 50" has no level that could be read, but means one.
  const meantAsLevels = [...unread.matchAll(/(?<=\| )\d+(?![\d.])(?! (?:and|thru|through) \d)/g)].map(spanOf);
  return { ...result, withoutLevels: cover(prepared, [...levels, ...meantAsLevels]), unread };
}

const readIn = (found: ReadonlyMap<string, Found>) => [...found.values()].flatMap(({ read }) => read);

const levelsOf = ({ level }: Found) => (level ? [level] : []);

const spanOf = (match: RegExpExecArray): Span => [match.index, match.index + match[0].length];

/** Everything else stays where it is. */
function cover(text: string, spans: readonly Span[]): string {
  return spans.reduce((rest, [from, to]) => rest.slice(0, from) + '|'.repeat(to - from) + rest.slice(to), text);
}

function recipeOf({ label, levels }: (typeof lightingColourWords)[number]): ColourRecipe {
  const [red = 0, green = 0, blue = 0, white, amber, uv] = levels;
  const name = label === 'uv' ? 'UV' : label.charAt(0).toUpperCase() + label.slice(1);
  return { name, red, green, blue, white, amber, uv };
}

/** What is said without a number after the attribute. */
function readOther(text: string, { key, words, sayings }: Reading): Found | undefined {
  const percentage = words && levelBefore(text, words, '');
  if (percentage) return named(key, percentage);
  for (const { said, value, label } of sayings) {
    const match = new RegExp(`\\b(?:${said})\\b`).exec(text);
    if (match) return { value, label, read: [spanOf(match)], isNamed: true };
  }
  // In "spot 5 pan left" the 5 is the lamp: a bare number before the word counts only when nothing else is said.
  const bare = words && levelBefore(text, words, '?');
  return bare ? named(key, bare) : undefined;
}

type Level = Omit<Found, 'label'>;

const named = (key: string, level: Level): Found => ({ ...level, label: `${key} ${level.value}%` });
const percentOf = (digits: string | undefined) => Math.round(clampPercent(Number(digits)));

const number = '(\\d{1,3}(?:\\.\\d+)?)(?![\\d.])';
const percentSign = '(?: ?%| percent\\b)';

/** "Dimmer 50", "zoom and dimmer to 40 %", "dimmer of mover 2 to 50". */
function phrasePercent(text: string, words: string): Level | undefined {
  const between = '((?: [a-z]+){1,3} [\\dx]+ (?:to|at)|(?: [a-z]+){0,3})';
  const pattern = new RegExp(`\\b((?:${words})(?:ed)?)${between} ${number}${percentSign}?`, 'g');
  for (const match of text.matchAll(pattern)) {
    const [, attribute = '', way = '', digits] = match;
    const passed = way.split(' ').filter(Boolean);
    // In "pan centre tilt 60" the number is for the tilt alone.
    const isOfOther =
      passed.some((word) => attributeWords.has(word)) &&
      !passed.every((word) => attributeWords.has(word) || fillerWords.has(word));
    if (isOfOther) continue;
    const [from, to] = spanOf(match);
    const level: Span = [from + attribute.length + way.length + 1, to];
    return { value: percentOf(digits), read: [[from, from + attribute.length], level], level };
  }
  return undefined;
}

/** "50% dimmer"; with "?" also "50 dimmer". */
function levelBefore(text: string, words: string, isBare: '' | '?'): Level | undefined {
  const match = new RegExp(`(?<![\\w.-])(${number}${percentSign}${isBare}) (?:${words})\\b`).exec(text);
  if (!match) return undefined;
  const [, said = '', digits] = match;
  const level: Span = [match.index, match.index + said.length];
  // "Mover 2 dimmer" still means that mover.
  return { value: percentOf(digits), read: [spanOf(match)], level: isBare && match.index > 0 ? undefined : level };
}

/** "Movers red at 50": how bright, unless it is told of something else, as in "strobe at 50" and "fade at 3". */
function levelAt(text: string): Level | undefined {
  const others = `(?<!(?:\\||\\b(?:${otherThings})s?(?: \\d+)?) )`;
  const match = new RegExp(`${others}\\bat ${number}${percentSign}?(?= |$)(?! (?:s|sec|seconds?|minutes?)\\b)`).exec(
    text,
  );
  if (!match || isRange(text)) return undefined;
  const level = spanOf(match);
  return { value: percentOf(match[1]), read: [level], level };
}

/** "Front wash full", "movers off". */
function lastWord(text: string): Found | undefined {
  const match = /\b(?:full|on|off)$/.exec(text);
  if (!match || isRange(text)) return undefined;
  const read = [spanOf(match)];
  return match[0] === 'off' ? { value: 0, label: 'dimmer out', read } : { value: 100, label: 'dimmer full', read };
}

/** Those are for the command line. */
const isRange = (text: string) => /\b(?:thru|through)\b/.test(text);
