import { createId } from '../core/ids';

// A written show on its way to the host. A touring show has 100 MB, and nearly all of them are the same after an edit: a
// message names the pieces that the host has from the last one, and brings the others.
//
//   0   1 byte    0, with which no JSON begins
//   1   4 bytes   length of the head, little-endian
//   5   that many the head, as JSON in UTF-8
//       the new pieces, one after the other

interface Head {
  /** Whose pieces these are. */
  writer: string;
  /** When the window had this show, in milliseconds since 1970. */
  time: number;
  /** All pieces of the show in their order: the id of each, and its length where it is new. */
  pieces: [id: number, length?: number][];
}

const HEADER = 5;

/** The host's answer when it doesn't have what a message names: it was started anew, or other windows wrote meanwhile. */
export const PIECES_MISSING = 'The show has to be sent whole';

type Allocate = (size: number) => Uint8Array<ArrayBuffer>;
const freshMemory: Allocate = (size) => new Uint8Array(size);

export function joinPieces(pieces: readonly Uint8Array[], allocate = freshMemory): Uint8Array<ArrayBuffer> {
  const joined = allocate(pieces.reduce((sum, { length }) => sum + length, 0));
  let end = 0;
  for (const piece of pieces) {
    joined.set(piece, end);
    end += piece.length;
  }
  return joined;
}

export class PieceSender {
  private readonly writer = createId('writer');
  /** The pieces of the last message. They are known by identity. */
  private sent = new Map<Uint8Array, number>();
  private lastId = 0;

  pack(pieces: readonly Uint8Array[], time = Date.now()): Uint8Array<ArrayBuffer> {
    const sent = new Map<Uint8Array, number>();
    const added: Uint8Array[] = [];
    const head: Head = { writer: this.writer, time, pieces: [] };
    for (const piece of pieces) {
      const known = this.sent.get(piece) ?? sent.get(piece);
      const id = known ?? ++this.lastId;
      sent.set(piece, id);
      head.pieces.push(known ? [id] : [id, piece.length]);
      if (!known) added.push(piece);
    }
    this.sent = sent;
    const json = new TextEncoder().encode(JSON.stringify(head));
    const start = new Uint8Array(HEADER);
    new DataView(start.buffer).setUint32(1, json.length, true);
    return joinPieces([start, json, ...added]);
  }

  /** The next message is whole. */
  forget(): void {
    this.sent.clear();
  }
}

/** So many windows may save in turn before one has to send its show whole again. */
const KNOWN_WRITERS = 2;

export class PieceReceiver {
  /** The pieces of each writer's last message. Who wrote last comes last. */
  private readonly writers = new Map<string, Map<number, Uint8Array>>();

  /** The JSON of the show, and when a window had it. What is JSON already stays as it is. */
  join(message: Uint8Array, allocate = freshMemory): { json: Uint8Array; time: number } {
    if (message[0] !== 0) return { json: message, time: Date.now() };
    const headEnd = HEADER + new DataView(message.buffer, message.byteOffset).getUint32(1, true);
    const head = JSON.parse(new TextDecoder().decode(message.subarray(HEADER, headEnd))) as Head;
    const known = this.writers.get(head.writer);
    const pieces = new Map<number, Uint8Array>();
    let end = headEnd;
    const all = head.pieces.map(([id, length]) => {
      // A view of the message would keep all of it in memory.
      const piece = length === undefined ? (known?.get(id) ?? pieces.get(id)) : message.slice(end, end + length);
      if (!piece) throw new Error(PIECES_MISSING);
      end += length ?? 0;
      pieces.set(id, piece);
      return piece;
    });
    this.writers.delete(head.writer);
    this.writers.set(head.writer, pieces);
    const [first = ''] = this.writers.keys();
    if (this.writers.size > KNOWN_WRITERS) this.writers.delete(first);
    return { json: joinPieces(all, allocate), time: head.time };
  }
}
