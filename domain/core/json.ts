import { joinBytes } from './bytes';

/** Texts are encoded together until they have so many characters. */
const PIECE = 1 << 16;

/** The UTF-8 bytes of the value's JSON. The text of a large show would be longer than a text can be. */
export function encodeJson(value: unknown): Uint8Array<ArrayBuffer> {
  const encoder = new TextEncoder();
  const pieces: Uint8Array[] = [];
  let texts: string[] = [];
  let length = 0;
  const write = (text: string) => {
    texts.push(text);
    length += text.length;
    if (length >= PIECE) flush();
  };
  const flush = () => {
    // Media are long texts by themselves: joining them to others would copy them once more.
    const last = texts.length > 1 && (texts.at(-1)?.length ?? 0) >= PIECE ? texts.pop() : undefined;
    pieces.push(encoder.encode(texts.join('')));
    if (last !== undefined) pieces.push(encoder.encode(last));
    texts = [];
    length = 0;
  };
  writeJson(value, 3, write);
  flush();

  return joinBytes(pieces);
}

/** The value whose JSON these bytes are. */
export function decodeJson(json: Uint8Array): unknown {
  return JSON.parse(new TextDecoder().decode(json));
}

/** Taken apart to this depth; what lies deeper is small enough. */
function writeJson(value: unknown, depth: number, write: (text: string) => void): void {
  if (depth === 0 || typeof value !== 'object' || value === null || 'toJSON' in value) {
    write(JSON.stringify(value) ?? 'null');
  } else if (Array.isArray(value)) {
    value.forEach((item, index) => {
      write(index === 0 ? '[' : ',');
      writeJson(item, depth - 1, write);
    });
    write(value.length === 0 ? '[]' : ']');
  } else {
    let start = '{';
    for (const [key, member] of Object.entries(value)) {
      if (member === undefined) continue;
      write(`${start}${JSON.stringify(key)}:`);
      writeJson(member, depth - 1, write);
      start = ',';
    }
    write(start === '{' ? '{}' : '}');
  }
}
