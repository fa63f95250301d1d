import { splitLists } from '../domain/core/record-parts';
import { messageOf } from '../domain/core/text';
import { importModelAsset, type ModelReaderReply } from '../domain/stage/model-asset';

const reply = (answer: ModelReaderReply) => postMessage(answer);

/** The converter is large, and most models need none. */
const convert = async (format: string, bytes: Uint8Array) =>
  (await import('./models/convert-model')).convertModel(format, bytes);

async function read(file: File): Promise<void> {
  const object = await importModelAsset({ name: file.name, size: file.size, read: () => file.arrayBuffer() }, convert);
  for (const part of splitLists({ objects: [object] })) reply(part);
  reply('done');
}

addEventListener('message', ({ data: file }: MessageEvent<File>) => {
  read(file).catch((error) => reply({ error: messageOf(error) }));
});
