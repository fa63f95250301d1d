const referencePath = /\$[A-Za-z_$][\w$]*(?:\.[A-Za-z_$][\w$]*)*/;
const wholeReference = new RegExp(`^${referencePath.source}$`);

/** What a reference can start from. Any other name is a variable. */
export const referenceRoots: ReadonlySet<string> = new Set([
  'state',
  'params',
  'vars',
  'loop',
  'macro',
  'current',
  'fixture',
]);

/** The path that a text such as "$level" or "$state.show.name" reads; nothing for an ordinary text. */
export function macroVariablePath(text: unknown): string | undefined {
  if (typeof text !== 'string' || !wholeReference.test(text)) return undefined;
  const path = text.slice(1);
  return referenceRoots.has(path.split('.', 1)[0] as string) ? path : `vars.${path}`;
}

const quotedText = /"[^"\\]*(?:\\[\s\S][^"\\]*)*"?/;

/** JSON in which a reference may stand without quotes, as people type it into the macro editor. */
export function parseMacroJson(text: string): unknown {
  const parts = new RegExp(`${quotedText.source}|${referencePath.source}`, 'g');
  return JSON.parse(text.replace(parts, (part) => (part.startsWith('$') ? `"${part}"` : part)));
}

/** The text that `parseMacroJson` reads, as people would write it: references bare, short lists in one line. */
export function writeMacroJson(value: unknown): string {
  return JSON.stringify(value, null, 2)
    .replace(/\[\n\s*([^[\]{}]*?)\n\s*\]/g, (_, items: string) => `[${items.replace(/\n\s*/g, ' ')}]`)
    .replace(new RegExp(quotedText, 'g'), (quoted) => {
      const text = quoted.slice(1, -1);
      return wholeReference.test(text) ? text : quoted;
    });
}
