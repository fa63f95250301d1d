import { bytesToBase64 } from '../core/bytes';
import type { ParsedGdtfFixture, ParsedGdtfMode } from '../records/gdtf';

// A file is read in a thread of its own. On the way to the page a text is copied once for every record that has it, and
// a gobo stands in a dozen of them; and while a message is taken in, the page does nothing else. So long texts travel
// once and in pieces, and what holds them says which it needs.

/** Records of the same message that have the text in this field. The text is named by its place among those sent. */
type Owners = [field: string, text: number, owners: object[]];

type Part =
  | { type: 'piece'; text: number; piece: string }
  | { type: 'mode'; mode: ParsedGdtfMode; owners: Owners[] }
  /** Comes last, without the modes. */
  | { type: 'fixture'; fixture: ParsedGdtfFixture; owners: Owners[] };

export type GdtfReaderReply = Part | { type: 'error'; message: string };

const pieceLength = 500_000;

/** Groups of three bytes are four characters, so the pieces fit together. */
const pieceBytes = 3 * 125_000;

/** Takes a fixture apart, and its archive, into messages that each take the page a few milliseconds. */
export function* splitFixture(fixture: ParsedGdtfFixture, archive: Uint8Array): Generator<Part> {
  const texts = new Map<string, number>();
  const takeOut = <Field extends string>(field: Field, records: { [Key in Field]?: string }[]): Owners[] => {
    const owners = new Map<number, object[]>();
    for (const record of records) {
      const text = record[field];
      if (!text) continue;
      const place = texts.get(text) ?? texts.size;
      texts.set(text, place);
      const others = owners.get(place);
      if (others) others.push(record);
      else owners.set(place, [record]);
      delete record[field];
    }
    return [...owners].map(([place, list]) => [field, place, list]);
  };

  const parts = fixture.modes.map((mode): Part => {
    // Every place of a channel has the same sets.
    const sets = new Set(mode.channels.map((channel) => channel.channelSets));
    return { type: 'mode', mode, owners: takeOut('imageUrl', [...sets].flat()) };
  });
  const rest: ParsedGdtfFixture = { ...fixture, modes: [] };
  const slots = rest.wheels.flatMap((wheel) => wheel.slots);
  const owners = [
    ...takeOut('imageUrl', slots),
    ...takeOut('assetDataUrl', rest.models),
    ...takeOut('thumbnailUrl', [rest]),
    ...takeOut('symbolUrl', [rest]),
    ...takeOut('xml', [rest]),
  ];
  for (const [text, place] of texts) {
    for (let start = 0; start < text.length; start += pieceLength) {
      yield { type: 'piece', text: place, piece: text.slice(start, start + pieceLength) };
    }
  }
  // Written as it goes: as one text it would fill the memory twice.
  const text = texts.size;
  yield { type: 'piece', text, piece: 'data:application/zip;base64,' };
  for (let start = 0; start < archive.length; start += pieceBytes) {
    yield { type: 'piece', text, piece: bytesToBase64(archive.subarray(start, start + pieceBytes)) };
  }
  yield* parts;
  yield { type: 'fixture', fixture: rest, owners: [...owners, ['archiveDataUrl', text, [rest]]] };
}

/** Puts the parts together again. */
export class FixtureParts {
  private readonly texts: string[] = [];
  private readonly modes: ParsedGdtfMode[] = [];

  /** Gives the fixture with its last part. */
  add(part: Part): ParsedGdtfFixture | undefined {
    if (part.type === 'piece') {
      this.texts[part.text] = (this.texts[part.text] ?? '') + part.piece;
      return undefined;
    }
    for (const [field, text, owners] of part.owners) {
      for (const owner of owners) Object.assign(owner, { [field]: this.texts[text] });
    }
    if (part.type === 'mode') {
      this.modes.push(part.mode);
      return undefined;
    }
    return Object.assign(part.fixture, { modes: this.modes });
  }
}
