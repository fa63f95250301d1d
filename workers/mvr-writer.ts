import { messageOf } from '../domain/core/text';
import type { MvrWriterReply, MvrWriterRequest } from '../domain/mvr/messages';
import { ExportedParts } from '../domain/mvr/write-parts';

const reply = (answer: MvrWriterReply, transfer: Transferable[] = []) => postMessage(answer, { transfer });

const parts = new ExportedParts();

function write(): void {
  try {
    const archive = parts.write();
    reply({ archive }, [archive.buffer]);
  } catch (error) {
    reply({ error: messageOf(error) });
  }
}

addEventListener('message', ({ data }: MessageEvent<MvrWriterRequest>) => {
  if (data === 'write') write();
  else parts.add(data);
});
