import type { Steps } from '../core/steps';
import type { GdtfNode } from './records';
import { newGdtfNodeId } from './tree';

// The largest descriptions have 200,000 elements, and a reader for all of XML first makes some million records of them.
// Nearly every file says what it says in plain elements, attributes and text, which are read here at once. Whatever
// looks different is left to that other reader, which also knows what is wrong with it.

const start = /^\uFEFF?(?:<\?xml version="1\.0"(?: encoding="[\w-]+")?(?: standalone="(?:yes|no)")? ?\?>)?/;
const odd = /[^\P{Cc}\t\n\r]|[\u2028\uFFFD-\uFFFF]/u;
const tagStart = /<([A-Za-z_][\w.-]*)/y;
const attribute = /[ \t\n]+([A-Za-z_][\w.-]*)[ \t\n]*=[ \t\n]*(?:"([^"<]*)"|'([^'<]*)')/y;
const tagEnd = /[ \t\n]*(\/?)>/y;
const closingTag = /<\/([A-Za-z_][\w.-]*)[ \t\n]*>/y;

const ATTRIBUTES_PER_STEP = 500;

const entities: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };
const entity = /&(?:(amp|lt|gt|quot|apos)|#(\d{1,6})|#x([\dA-Fa-f]{1,5}));/g;

/** Nothing when there is a reference to anything else. */
function readText(text: string): string | undefined {
  if (!text.includes('&')) return text;
  if (text.replace(entity, '').includes('&')) return undefined;
  return text.replace(entity, (_, name: string | undefined, decimal: string | undefined, hexadecimal: string) =>
    name ? (entities[name] ?? '') : String.fromCodePoint(decimal ? Number(decimal) : Number.parseInt(hexadecimal, 16)),
  );
}

const noAttributes = {};
const noChildren: readonly GdtfNode[] = [];

const textNode = (tag: string, text: string): GdtfNode => ({
  id: newGdtfNodeId(),
  tag,
  attrs: noAttributes,
  children: noChildren,
  text,
});

/** The outermost element with all that is in it, or nothing when there is more to the text than is read here. */
export function* readPlainXml(source: string, deepest: number): Steps<GdtfNode | undefined> {
  if (odd.test(source)) return undefined;
  yield;
  const text = source.replace(start, '').replace(/\r\n?/g, '\n');
  let place = 0;
  const next = (pattern: RegExp) => {
    pattern.lastIndex = place;
    const match = pattern.exec(text);
    if (match) place = pattern.lastIndex;
    return match;
  };
  let root: GdtfNode | undefined;
  const open: { tag: string; children: GdtfNode[] }[] = [];
  for (let count = 0; place < text.length; ) {
    const parent = open.at(-1);
    const tag = text.indexOf('<', place);
    if (tag !== place) {
      const between = readText(text.slice(place, tag < 0 ? undefined : tag));
      if (between === undefined || (!parent && between.trim())) return undefined;
      parent?.children.push(textNode('#text', between));
      place = tag < 0 ? text.length : tag;
    } else if (text.startsWith('<!--', place)) {
      const end = text.indexOf('--', place + 4);
      if (end < 0 || text[end + 2] !== '>') return undefined;
      parent?.children.push(textNode('#comment', text.slice(place + 4, end)));
      place = end + 3;
    } else if (text[place + 1] === '/') {
      if (!parent || next(closingTag)?.[1] !== parent.tag) return undefined;
      open.pop();
    } else {
      const name = next(tagStart)?.[1];
      if (!name || (root && !parent) || open.length > deepest) return undefined;
      const attrs: Record<string, string> = {};
      for (let found = next(attribute); found; found = next(attribute)) {
        const value = readText((found[2] ?? found[3] ?? '').replace(/[\t\n]/g, ' '));
        // Also a name that every record has by itself.
        if (value === undefined || (found[1] as string) in attrs) return undefined;
        attrs[found[1] as string] = value;
        count += 1;
      }
      const end = next(tagEnd);
      if (!end) return undefined;
      const children: GdtfNode[] = [];
      const isEmpty = end[1] === '/';
      const node = { id: newGdtfNodeId(), tag: name, attrs, children: isEmpty ? noChildren : children };
      if (parent) parent.children.push(node);
      else root = node;
      if (!isEmpty) open.push({ tag: name, children });
      count += 1;
    }
    if (count < ATTRIBUTES_PER_STEP) continue;
    count = 0;
    yield;
  }
  return open.length === 0 ? root : undefined;
}
