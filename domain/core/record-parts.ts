import { TextList } from './shared-texts';

// What a worker reads from a large file goes to the page as records. While a message is taken in, the page does nothing
// else, so long texts go once and in pieces, and records a few at a time.

/** Records of the same message that have the text in this field. The text is named by its place among those sent. */
type Owner = [record: object, field: string, text: number];

export type RecordPart = { text: number; piece: string } | { list: string; items: unknown[]; owners: Owner[] };

const longText = 1 << 12;
const pieceLength = 500_000;

/**
 * Takes lists of records apart; `together` says how many of each list go in one message. The records are used up: their
 * long texts are taken out.
 */
export function* splitLists(
  lists: Readonly<Record<string, readonly unknown[]>>,
  together: Readonly<Record<string, number>> = {},
): Generator<RecordPart> {
  const found = new TextList();
  let sent = 0;
  // Records can stand in several messages, and their texts are gone after the first.
  const taken = new Map<object, [string, number][]>();
  const takeTexts = (record: object): [string, number][] => {
    const texts: [string, number][] = [];
    for (const [field, value] of Object.entries(record)) {
      if (typeof value !== 'string' || value.length <= longText) continue;
      texts.push([field, found.placeOf(value)]);
      (record as Record<string, unknown>)[field] = '';
    }
    return texts;
  };
  for (const [list, all] of Object.entries(lists)) {
    const size = together[list] ?? 100;
    for (let start = 0; start < Math.max(1, all.length); start += size) {
      const items = all.slice(start, start + size);
      const owners: Owner[] = [];
      const waiting: unknown[] = [items];
      const seen = new Set<object>();
      for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
        if (typeof next !== 'object' || next === null || seen.has(next)) continue;
        seen.add(next);
        const texts = taken.get(next) ?? takeTexts(next);
        if (texts.length > 0) taken.set(next, texts);
        for (const [field, text] of texts) owners.push([next, field, text]);
        for (const value of Object.values(next)) if (typeof value === 'object' && value !== null) waiting.push(value);
      }
      for (; sent < found.all.length; sent += 1) {
        const text = found.all[sent] ?? '';
        for (let from = 0; from < text.length; from += pieceLength) {
          yield { text: sent, piece: text.slice(from, from + pieceLength) };
        }
      }
      yield { list, items, owners };
    }
  }
}

/** Puts the lists together again. */
export class ListParts {
  private readonly texts: string[] = [];
  readonly lists = new Map<string, unknown[]>();

  add(part: RecordPart): void {
    if ('piece' in part) {
      this.texts[part.text] = (this.texts[part.text] ?? '') + part.piece;
      return;
    }
    for (const [record, field, text] of part.owners) {
      (record as Record<string, unknown>)[field] = this.texts[text];
    }
    const list = this.lists.get(part.list);
    if (list) for (const item of part.items) list.push(item);
    else this.lists.set(part.list, part.items);
  }
}
