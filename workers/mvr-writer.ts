import { joinBytes } from '../domain/core/bytes';
import { fillTexts } from '../domain/core/shared-texts';
import { messageOf } from '../domain/core/text';
import type { MvrWriterReply, MvrWriterRequest } from '../domain/mvr/messages';
import { exportMvrFile } from '../domain/mvr/write';

const reply = (answer: MvrWriterReply, transfer: Transferable[] = []) => postMessage(answer, { transfer });

const pieces: Uint8Array[] = [];

function write(): void {
  try {
    const archive = exportMvrFile(fillTexts(JSON.parse(new TextDecoder().decode(joinBytes(pieces)))));
    reply({ archive }, [archive.buffer]);
  } catch (error) {
    reply({ error: messageOf(error) });
  }
}

addEventListener('message', ({ data: piece }: MessageEvent<MvrWriterRequest>) => {
  if (piece === 'write') write();
  else pieces.push(piece);
});
