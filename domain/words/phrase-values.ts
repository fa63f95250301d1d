import { clampPercent } from '../core/numbers';
import { normalisePhraseText, phraseWords } from './phrase-words';

export interface PhraseValues {
  /** Percent by attribute key. */
  values: Record<string, number>;
  /** What was understood, in the words of the console. */
  valueLabels: string[];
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

/** What the lamps should do. */
export function parsePhraseValues(text: string): PhraseValues {
  // "Open the shutter" is "open shutter".
  const prepared = normalisePhraseText(text).replace(/\bthe /g, '');
  const words = new Set(phraseWords(prepared));
  const result: PhraseValues = { values: {}, valueLabels: [] };

  const colour = lightingColourWords.find((row) => row.words.some((word) => words.has(word)));
  if (colour) {
    for (const [index, key] of colourKeys.entries()) result.values[key] = colour.levels[index] ?? 0;
    result.valueLabels.push(colour.label);
  }
  for (const reading of readings) {
    const found = read(prepared, reading);
    if (!found) continue;
    result.values[reading.key] = found.value;
    result.valueLabels.push(found.label);
  }
  // "Front wash full", "movers off". Ranges are for the command line.
  const end = /\b(?:full|on|off)$/.exec(prepared)?.[0];
  if (result.valueLabels.length > 0 || !end || /\b(?:thru|through)\b/.test(prepared)) return result;
  const isOut = end === 'off';
  return { values: { dimmer: isOut ? 0 : 100 }, valueLabels: [isOut ? 'dimmer out' : 'dimmer full'] };
}

function read(prepared: string, { key, words, sayings }: Reading): Omit<Saying, 'said'> | undefined {
  const percent = (value: number | undefined) => value !== undefined && { value, label: `${key} ${value}%` };
  const saying = () => sayings.find(({ said }) => new RegExp(`\\b(?:${said})\\b`).test(prepared));
  if (!words) return saying();
  // In "spot 5 pan left" the 5 is the lamp: a bare number before the word counts only when nothing else is said.
  return (
    percent(phrasePercent(prepared, words)) || saying() || percent(phrasePercent(prepared, words, true)) || undefined
  );
}

const number = '(\\d{1,3}(?:\\.\\d+)?)';

/** The number that is said with one of the words: after it, or before it as a percentage (or, if wanted, without %). */
function phrasePercent(prepared: string, words: string, bareBefore = false): number | undefined {
  const after = new RegExp(`\\b(?:${words})(?:ed)?(?: [a-z]+){0,3} ${number}(?![\\d.])`);
  const before = new RegExp(`(?<![\\w.-])${number} ?(?:%|percent)${bareBefore ? '?' : ''} (?:${words})\\b`);
  const found = after.exec(prepared) ?? before.exec(prepared);
  return found ? Math.round(clampPercent(Number(found[1]))) : undefined;
}
