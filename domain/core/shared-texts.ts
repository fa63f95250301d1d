import { joinBytes } from './bytes';
import { createId } from './ids';
import { isRecord } from './maps';
import { finish, type Steps } from './steps';

// The picture of a gobo stands in a hundred records of a fixture type. In memory that is one text; in JSON it would be a
// hundred, and a page would stand still while it writes them. So long texts are written once, after the record, and
// whatever holds one has a mark with its place among them.

/** Shorter texts stay where they are. */
const longText = 1 << 12;

/** So many characters are encoded at a time: a page takes a few milliseconds for them. */
const PIECE = 250_000;

/** What lies deeper is small: in a change of a show that is an attribute of a fixture type. */
const DEPTH = 10;

interface SharedTexts {
  mark: string;
  /** Or whole records, see `encodeSharingParts`. */
  list: unknown[];
}

/** Long texts, equal ones once. */
export class TextList {
  readonly all: string[] = [];
  private readonly alike = new Map<string, number[]>();

  placeOf(text: string): number {
    // A map of the texts themselves would read every one to its end, and compare it with all others of its length.
    const look = `${text.length} ${text.slice(text.length >> 1, (text.length >> 1) + 40)}`;
    const others = this.alike.get(look) ?? [];
    const known = others.find((other) => this.all[other] === text);
    if (known !== undefined) return known;
    this.alike.set(look, [...others, this.all.length]);
    return this.all.push(text) - 1;
  }
}

export function holdsLongText(value: unknown): boolean {
  const waiting = [value];
  while (waiting.length > 0) {
    const next = waiting.pop();
    if (typeof next === 'string' && next.length > longText) return true;
    if (typeof next === 'object' && next !== null) for (const part of Object.values(next)) waiting.push(part);
  }
  return false;
}

/** The UTF-8 bytes of the record's JSON, as `fillTexts` reads it. */
export function encodeSharingTexts(record: object): Uint8Array<ArrayBuffer> {
  const pieces: Uint8Array[] = [];
  finish(writeSharingTexts(record, (piece) => pieces.push(piece)));
  return joinBytes(pieces);
}

/**
 * The same in steps, and in pieces that belong together. What lies at the depth is written in one step. With `takeText`
 * the long texts go there, each with its place, and not into the JSON.
 */
export function* writeSharingTexts(
  record: object,
  take: (piece: Uint8Array<ArrayBuffer>) => void,
  depth = DEPTH,
  takeText?: (place: number, text: string) => Steps<void>,
): Steps<void> {
  const encoder = new TextEncoder();
  const mark = createId('text');
  const texts = new TextList();
  const nameText = (_: string, value: unknown) => {
    if (typeof value !== 'string' || value.length <= longText) return value;
    return `${mark}:${texts.placeOf(value)}`;
  };
  let waiting = '{"shared":';
  for (const text of writeParts(record, depth, nameText)) {
    waiting += text;
    if (waiting.length >= PIECE) {
      take(encoder.encode(waiting));
      waiting = '';
    }
    yield;
  }
  waiting += `,"texts":{"mark":"${mark}","list":[`;
  for (const [place, text] of texts.all.entries()) {
    if (takeText) {
      yield* takeText(place, text);
      continue;
    }
    waiting += place === 0 ? '"' : ',"';
    for (let start = 0; start < text.length; start += PIECE) {
      waiting += JSON.stringify(text.slice(start, start + PIECE)).slice(1, -1);
      if (waiting.length < PIECE) continue;
      take(encoder.encode(waiting));
      waiting = '';
      yield;
    }
    waiting += '"';
  }
  take(encoder.encode(`${waiting}]}}`));
}

const PART_MARK = '=';
/** What is shorter stays where it is: a mark would be as long. */
const SHORT_PART = 40;

/**
 * For a record that says much the same in thousands of small ones, as the modes of a lamp do: each part of it is written
 * once, whatever it is, and whoever reads it gets the very same record in all its places. Equal records give equal bytes.
 */
export function encodeSharingParts(record: object): Uint8Array {
  const places = new Map<string, number>();
  const write = (value: unknown): string => {
    const json = isObject(value) ? writeMembers(value, write) : (JSON.stringify(value) ?? 'null');
    // A text that looks like a mark is safe among the parts.
    if (json.length < SHORT_PART && !json.startsWith(`"${PART_MARK}:`)) return json;
    const place = places.get(json) ?? places.size;
    places.set(json, place);
    return `"${PART_MARK}:${place}"`;
  };
  const shared = writeMembers(record, write);
  return new TextEncoder().encode(
    `{"shared":${shared},"texts":{"mark":"${PART_MARK}","list":[${[...places.keys()].join()}]}}`,
  );
}

function writeMembers(record: object, write: (value: unknown) => string): string {
  if (Array.isArray(record)) return `[${record.map(write).join()}]`;
  const fields = Object.entries(record).filter(([, value]) => value !== undefined);
  return `{${fields.map(([key, value]) => `${JSON.stringify(key)}:${write(value)}`).join()}}`;
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** Thousands of such records would take longer in steps than all that is in them. */
function isSmall(record: object): boolean {
  const members = Object.values(record);
  return (
    members.length < 50 && members.every((member) => !isObject(member) || (Array.isArray(member) && isSmall(member)))
  );
}

function* writeParts(
  value: unknown,
  depth: number,
  replace: (key: string, value: unknown) => unknown,
): Generator<string> {
  if (depth === 0 || !isObject(value) || isSmall(value)) {
    yield JSON.stringify(value, replace) ?? 'null';
  } else if (Array.isArray(value)) {
    yield '[';
    for (const [index, item] of value.entries()) {
      if (index > 0) yield ',';
      yield* writeParts(item, depth - 1, replace);
    }
    yield ']';
  } else {
    let start = '{';
    for (const [key, member] of Object.entries(value)) {
      if (member === undefined) continue;
      yield `${start}${JSON.stringify(key)}:`;
      yield* writeParts(member, depth - 1, replace);
      start = ',';
    }
    yield start === '{' ? '{}' : '}';
  }
}

/**
 * The record that was written, from its JSON as it was parsed: that is used up. Any other value comes back as it is. The
 * texts are needed when others than the JSON have them.
 */
export function fillTexts<T>(parsed: T, texts?: readonly string[]): T {
  if (!isRecord(parsed) || !isRecord(parsed.texts) || !('shared' in parsed)) return parsed;
  const { mark, list: written } = parsed.texts as unknown as SharedTexts;
  const list = texts ?? written;
  const start = `${mark}:`;
  const waiting = [parsed.shared, ...list].filter(isObject);
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const record = next as Record<string, unknown>;
    for (const key of Object.keys(record)) {
      const value = record[key];
      if (isObject(value)) waiting.push(value);
      else if (typeof value === 'string' && value.startsWith(start))
        record[key] = list[Number(value.slice(start.length))];
    }
  }
  return parsed.shared as T;
}

/** The same for every field of a record. */
export function fillFields<T extends object>(parsed: T): T {
  return Object.fromEntries(Object.entries(parsed).map(([field, value]) => [field, fillTexts(value)])) as T;
}
