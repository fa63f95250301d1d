import { messageOf } from '../domain/core/text';
import type { NamedFile } from '../domain/gdtf/archive';
import { prepareMvrFixtureTypes } from '../domain/mvr/fixture-types';
import { type MvrReaderReply, splitMvr } from '../domain/mvr/messages';
import { importMvrFile } from '../domain/mvr/read';

const reply = (answer: MvrReaderReply) => postMessage(answer);

async function read(file: NamedFile): Promise<void> {
  const result = await importMvrFile(file);
  for (const part of splitMvr({ ...result, types: await prepareMvrFixtureTypes(result) })) reply(part);
  reply('done');
}

addEventListener('message', ({ data: file }: MessageEvent<NamedFile>) => {
  read(file).catch((error) => reply({ error: messageOf(error) }));
});
