import { drawText, mm } from './svg';

// Nobody can measure text in a worker, so its width is taken from the number of its letters. Signs of Chinese, Japanese
// and Korean are as wide as they are high.

const fullWidth =
  /[\u1100-\u115F\u2E80-\uA4CF\uAC00-\uD7A3\uF900-\uFAFF\uFE30-\uFE6F\uFF00-\uFF60\uFFE0-\uFFE6]|\p{Extended_Pictographic}/u;

const onlyNarrow = /^[\0-\u02FF\u0370-\u0482]*$/;

/** How many letters' room one takes. */
const lettersOf = (letter: string) => (letter >= '\u1100' && fullWidth.test(letter) ? 1.6 : 1);

const broadLetters = /[MWmw@%]/g;

export const countBroadLetters = (text: string) => text.match(broadLetters)?.length ?? 0;

export const countCapitals = (text: string) => text.match(/\p{Lu}/gu)?.length ?? 0;

/** Among others, broad letters find the room that narrow ones leave; a crowd of them does not. */
const roomOf = (letters: number, broad: number) => Math.max(letters, 0.85 * letters + 0.65 * broad);

export function countLetters(text: string): number {
  if (onlyNarrow.test(text)) return text.length;
  let letters = 0;
  for (const letter of text) letters += lettersOf(letter);
  return letters;
}

const lettersRoom = (text: string) => roomOf(countLetters(text), countBroadLetters(text));

export const estimateTextWidth = (text: string, fontSize: number) => countLetters(text) * fontSize * 0.54;

/** The lines of a text that is to stand in that width; at least one. A word that is too long for a line is cut. */
export function wrapText(text: string, width: number, fontSize: number): string[] {
  const most = Math.max(1, Math.floor(width / (0.65 * fontSize)));
  return (text || '-').split(/\r\n|[\r\n]/).flatMap((paragraph) => {
    const isShort = 1.5 * paragraph.length <= most || lettersRoom(paragraph) <= most;
    if (isShort && onlyNarrow.test(paragraph) && !/^\s|\s\s|\s$/.test(paragraph)) return [paragraph];
    const lines: string[] = [];
    let line = '';
    const end = () => {
      lines.push(line);
      line = '';
    };
    for (const word of paragraph.split(/\s+/)) {
      if (!word) continue;
      if (line && lettersRoom(`${line} ${word}`) > most) end();
      let rest = word;
      while (rest && lettersRoom(rest) > most) {
        const piece = cutText(rest, most);
        lines.push(piece);
        rest = rest.slice(piece.length);
      }
      if (rest) line = line ? `${line} ${rest}` : rest;
    }
    if (line || lines.length === 0) end();
    return lines;
  });
}

/** As much of a text as that many letters' room holds, and never less than one letter. */
function cutText(text: string, most: number): string {
  let letters = 0;
  let broad = 0;
  let cut = '';
  for (const letter of text) {
    letters += lettersOf(letter);
    broad += countBroadLetters(letter);
    if (cut && roomOf(letters, broad) > most) break;
    cut += letter;
  }
  return cut;
}

/** One line of a text. What is too long for its width ends in dots. */
export function cutToWidth(text: string, width: number, fontSize: number): string {
  const line = text.replace(/\s+/g, ' ');
  const most = width / (0.62 * fontSize);
  return lettersRoom(line) > most + 0.01 ? `${cutText(line, most - 1)}…` : line;
}

/** Names of trusses differ at their beginning or at their end: both stay. */
export function cutInMiddle(name: string, width: number, fontSize: number): string {
  const cut = cutToWidth(name, width, fontSize);
  if (!cut.endsWith('…')) return cut;
  const letters = [...cut.slice(0, -1)];
  const end = Math.max(1, Math.floor(letters.length / 2));
  return `${letters.slice(0, -end).join('').trimEnd()}…${[...name].slice(-end).join('').trimStart()}`;
}

/** Nobody reads smaller letters on paper. */
const leastType = 1.7;

/** One line that stays within its width: it is set smaller first, and cut when it would be too small to read. */
export function drawFittedText(
  x: number,
  y: number,
  className: string,
  words: string,
  { width, fontSize }: { width: number; fontSize: number },
): string {
  const text = words.replace(/\s+/g, ' ');
  const scale = Math.max(0.6, leastType / fontSize, width / (0.62 * fontSize) / lettersRoom(text));
  if (scale >= 1) return drawText(x, y, className, text);
  const size = fontSize * scale;
  return drawText(x, y, className, cutToWidth(text, width, size), ` style="font-size:${mm(size)}px"`);
}
