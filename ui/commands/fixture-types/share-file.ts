import type { ParsedGdtfFixture, ShareRevision } from '../../../domain/records/gdtf';
import type { App } from '../../app/app';
import { readGdtf } from '../../app/files/gdtf-reader';

/** The revision, and what is known of it should the library not say. */
type WantedRevision = ShareRevision & { rid: number; fileName?: string };

/** Fetches a revision from the online library and reads it. Fails with a sentence for the operator. */
export async function readShareRevision(app: App, wanted: WantedRevision, failure: string): Promise<ParsedGdtfFixture> {
  const { fileName, ...known } = wanted;
  const { rid } = known;
  if (!app.bridge?.downloadGdtfShareRevision)
    throw new Error('GDTF Share downloads are only available in the desktop application.');
  const answer = await app.bridge.downloadGdtfShareRevision(rid);
  if (!answer.ok || !answer.dataBase64) throw new Error(answer.error || failure);
  const name = answer.fileName || fileName || `${rid}.gdtf`;
  const fixture = await readGdtf(app, { name, base64: answer.dataBase64 });
  const told: ShareRevision = answer.revision ?? {};
  return {
    ...fixture,
    source: 'gdtf-share',
    shareRevision: {
      rid,
      fixture: told.fixture || known.fixture,
      manufacturer: told.manufacturer || known.manufacturer,
      revision: told.revision || known.revision,
      uuid: told.uuid || known.uuid,
      version: told.version || known.version,
    },
  };
}
