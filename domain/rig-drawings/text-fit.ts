import { drawText, mm } from './svg';

// Nobody can measure text in a worker, so its width is taken from the number of its letters. Signs of Chinese, Japanese
// and Korean are as wide as they are high.

const fullWidth =
  /[\u1100-\u115F\u2E80-\uA4CF\uAC00-\uD7A3\uF900-\uFAFF\uFE30-\uFE6F\uFF00-\uFF60\uFFE0-\uFFE6]|\p{Extended_Pictographic}/u;

const onlyNarrow = /^[\0-\u02FF\u0370-\u0482]*$/;

/** How many letters' room one takes. */
const lettersOf = (letter: string) => (letter >= '\u1100' && fullWidth.test(letter) ? 1.6 : 1);

export function countLetters(text: string): number {
  if (onlyNarrow.test(text)) return text.length;
  let letters = 0;
  for (const letter of text) letters += lettersOf(letter);
  return letters;
}

export const estimateTextWidth = (text: string, fontSize: number) => countLetters(text) * fontSize * 0.54;

/** The lines of a text that is to stand in that width; at least one. A word that is too long for a line is cut. */
export function wrapText(text: string, width: number, fontSize: number): string[] {
  const most = Math.max(1, Math.floor(width / (0.65 * fontSize)));
  return (text || '-').split(/\r\n|[\r\n]/).flatMap((paragraph) => {
    if (paragraph.length <= most && onlyNarrow.test(paragraph) && !/^\s|\s\s|\s$/.test(paragraph)) return [paragraph];
    const lines: string[] = [];
    let line = '';
    let used = 0;
    const end = () => {
      lines.push(line);
      line = '';
      used = 0;
    };
    for (const word of paragraph.split(/\s+/)) {
      if (!word) continue;
      let letters = countLetters(word);
      if (line && used + 1 + letters > most) end();
      let rest = word;
      while (letters > most && rest) {
        const piece = cutText(rest, most);
        lines.push(piece);
        rest = rest.slice(piece.length);
        letters = countLetters(rest);
      }
      if (!rest) continue;
      line = line ? `${line} ${rest}` : rest;
      used = countLetters(line);
    }
    if (line || lines.length === 0) end();
    return lines;
  });
}

/** As much of a text as that many letters' room holds, and never less than one letter. */
function cutText(text: string, most: number): string {
  let used = 0;
  let cut = '';
  for (const letter of text) {
    used += lettersOf(letter);
    if (cut && used > most) break;
    cut += letter;
  }
  return cut;
}

/** One line that stays within its width: it is set smaller first, and cut when it would be too small to read. */
export function drawFittedText(
  x: number,
  y: number,
  className: string,
  words: string,
  { width, fontSize }: { width: number; fontSize: number },
): string {
  const text = words.replace(/\s+/g, ' ');
  const room = width / (0.62 * fontSize);
  const letters = countLetters(text);
  if (letters <= room) return drawText(x, y, className, text);
  const scale = Math.max(0.6, room / letters);
  const most = room / scale;
  const shown = letters > most + 0.01 ? `${cutText(text, most - 1)}…` : text;
  return drawText(x, y, className, shown, ` style="font-size:${mm(fontSize * scale)}px"`);
}
