/*
 * Gathers the bytes of a JSON text piece by piece and, at the word 'write', answers with the
 * finished GDTF archive or an error.
 */
import { joinBytes } from '../domain/core/bytes';
import { fillTexts } from '../domain/core/shared-texts';
import { messageOf } from '../domain/core/text';
import { writeGdtfArchive } from '../domain/gdtf/archive-writer';
import type { GdtfWriterReply, GdtfWriterRequest } from '../domain/gdtf/writer-messages';

const reply = (answer: GdtfWriterReply, transfer: Transferable[] = []) => postMessage(answer, { transfer });

const pieces: Uint8Array[] = [];

async function write(): Promise<void> {
  // Joined before decoding, because a piece may end in the middle of a character.
  const archive = await writeGdtfArchive(fillTexts(JSON.parse(new TextDecoder().decode(joinBytes(pieces)))));
  reply({ archive }, [archive.buffer]);
}

addEventListener('message', ({ data: piece }: MessageEvent<GdtfWriterRequest>) => {
  if (piece !== 'write') pieces.push(piece);
  else write().catch((error) => reply({ error: messageOf(error) }));
});
