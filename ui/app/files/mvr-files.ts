import type { Steps } from '../../../domain/core/steps';
import type { ExportedShow } from '../../../domain/mvr/export-files';
import { sendExportedShow } from '../../../domain/mvr/exported-parts';
import { colourMakers } from '../../../domain/mvr/gels';
import { MvrParts, type MvrReaderReply, type MvrWriterReply, type ReadMvr } from '../../../domain/mvr/messages';
import type { Show } from '../../../domain/records/show';
import { reduceMetadata } from '../../../domain/rig-drawings/reduce-show';
import type { App } from '../app';
import { refuseOtherShow } from '../show-changes';
import { answerOf } from '../workers';
import { type MissingMedia, withKeptMedia } from './kept-media';

// Scene files hold whole halls. They are read and written away from the page.

/** For the show that is open now. Fails with a sentence for the operator. */
export async function readMvr(app: App, file: File): Promise<ReadMvr> {
  const { id } = app.show.getState().show;
  const read = await readFile(app, file);
  refuseOtherShow(app, id);
  return read;
}

async function readFile(app: App, file: File): Promise<ReadMvr> {
  const worker = app.startWorker?.('mvr-reader');
  if (!worker) {
    const [{ importMvrFile }, { prepareMvrFixtureTypes }] = await Promise.all([
      import('../../../domain/mvr/read'),
      import('../../../domain/mvr/fixture-types'),
    ]);
    const result = await importMvrFile(file);
    return { ...result, types: await prepareMvrFixtureTypes(result) };
  }
  const parts = new MvrParts();
  return answerOf<MvrReaderReply, ReadMvr>(
    worker,
    `${file.name} could not be read.`,
    (reply, resolve, reject) => {
      if (reply === 'done') resolve(parts.whole);
      else if ('error' in reply) reject(new Error(reply.error));
      else parts.add(reply);
    },
    () => worker.postMessage(file),
  );
}

/** The rig of the show as a scene file. */
export async function writeMvr(app: App, show: Show, lost: MissingMedia): Promise<Uint8Array<ArrayBuffer>> {
  const exported = await withKeptMedia(exportedShow(show), lost);
  const worker = app.startWorker?.('mvr-writer');
  if (!worker) return (await import('../../../domain/mvr/write')).exportMvrFile(exported);
  const send = function* (): Steps<void> {
    yield* sendExportedShow(exported, (part, handedOver) => worker.postMessage(part, handedOver));
    worker.postMessage('write');
  };
  return answerOf<MvrWriterReply, Uint8Array<ArrayBuffer>>(
    worker,
    'The rig could not be written.',
    (reply, resolve, reject) => {
      if (reply.error === undefined) resolve(reply.archive);
      else reject(new Error(reply.error));
    },
    () => app.clock.inSlices(send()),
  );
}

/**
 * Only what goes into the file. Of a fixture type that is its own file; its shape tells how new lamps hang, and what makes
 * its colours whether it has a gel.
 */
function exportedShow(show: Show): ExportedShow {
  const { fixtures, mvrScene, patchLocations, powerSources, sceneObjects, visualiserLayout } = show;
  const { activeVisualiserLayoutId } = show;
  return {
    ...{ activeVisualiserLayoutId, fixtures, mvrScene, patchLocations, powerSources, sceneObjects, visualiserLayout },
    personalities: show.personalities.map((type) => ({
      ...{
        ...type,
        attributes: colourMakers(type),
        segments: undefined,
        importReport: undefined,
        thumbnailUrl: undefined,
      },
      metadata: { ...reduceMetadata(type.metadata ?? {}), gdtfArchiveDataUrl: type.metadata?.gdtfArchiveDataUrl },
    })),
    rigDrawings: { settings: show.rigDrawings.settings },
    visualiserLayouts: show.visualiserLayouts.map(({ id, fixtures: placements }) => ({ id, fixtures: placements })),
  };
}
