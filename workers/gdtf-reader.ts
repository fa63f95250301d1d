/*
 * Reads one GDTF file per message and answers with the parts that splitFixture makes of it, one
 * message each, or with an error.
 */
import { messageOf } from '../domain/core/text';
import { decodeFile, type EncodedFile, type NamedFile, readGdtfArchive } from '../domain/gdtf/archive';
import { type GdtfReaderReply, splitFixture } from '../domain/gdtf/reader-messages';

const reply = (answer: GdtfReaderReply) => postMessage(answer);

async function read(file: NamedFile | EncodedFile): Promise<void> {
  // Only an encoded file has a base64 field; it is decoded first.
  const archive = new Uint8Array(await ('base64' in file ? decodeFile(file) : file).arrayBuffer());
  for (const part of splitFixture(await readGdtfArchive(archive, file.name), archive)) reply(part);
}

addEventListener('message', ({ data: file }: MessageEvent<NamedFile | EncodedFile>) => {
  read(file).catch((error) => reply({ type: 'error', message: messageOf(error) }));
});
