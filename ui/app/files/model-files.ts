import { ListParts } from '../../../domain/core/record-parts';
import type { SceneObject } from '../../../domain/records/scene';
import { importModelAsset, type ModelReaderReply } from '../../../domain/stage/model-asset';
import type { App } from '../app';
import { answerOf } from '../workers';

/** A scene object with the model of a file. Fails with a sentence for the operator. */
export async function readModel(app: App, file: File): Promise<SceneObject> {
  const worker = app.startWorker?.('model-reader');
  if (!worker) {
    const own = { name: file.name, size: file.size, read: () => file.arrayBuffer() };
    return importModelAsset(own, () => Promise.reject(new Error('There is no converter here.')));
  }
  const parts = new ListParts();
  return answerOf<ModelReaderReply, SceneObject>(
    worker,
    `${file.name} could not be read.`,
    (reply, resolve, reject) => {
      if (reply === 'done') resolve(parts.lists.get('objects')?.[0] as SceneObject);
      else if ('error' in reply) reject(new Error(reply.error));
      else parts.add(reply);
    },
    () => worker.postMessage(file),
  );
}
