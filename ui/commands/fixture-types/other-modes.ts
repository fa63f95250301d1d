import { messageOf } from '../../../domain/core/text';
import { personalityIdentityKey } from '../../../domain/fixtures/identity';
import { takeSharedData } from '../../../domain/fixtures/library';
import { convertGdtfModes } from '../../../domain/gdtf/fixture-types';
import { embeddedArchive } from '../../../domain/gdtf/reimport';
import type { Personality } from '../../../domain/records/fixture-types';
import type { App } from '../../app/app';
import { readGdtf } from '../../app/files/gdtf-reader';
import { withKeptMedia } from '../../app/files/kept-media';

/**
 * The modes of these lamps that the library lacks, from the lamps' own files. A plan brings only those that its lamps have
 * there, and on the stage they may be set to others.
 */
export async function readOtherModes(app: App, types: readonly Personality[]): Promise<Personality[]> {
  const lamps = new Map(types.map((type) => [personalityIdentityKey(type), type]));
  const modes = await Promise.all(
    [...lamps.values()].map((type) =>
      readModes(app, type).catch((error) => {
        console.warn(`The other modes of ${type.manufacturer} ${type.model} could not be read:`, messageOf(error));
        return [];
      }),
    ),
  );
  return modes.flat();
}

async function readModes(app: App, type: Personality): Promise<Personality[]> {
  const archive = type.metadata?.gdtfArchiveDataUrl;
  const skipped = type.importReport?.skippedModes;
  if (!archive || !Array.isArray(skipped)) return [];
  const lamp = personalityIdentityKey(type);
  const ofLamp = app.show.getState().fixtureLibrary.filter((other) => personalityIdentityKey(other) === lamp);
  const known = new Set<unknown>(ofLamp.map(({ mode }) => mode));
  const missing = skipped.filter((mode) => !known.has(mode));
  if (missing.length === 0) return [];
  const fixture = await readGdtf(app, embeddedArchive(type, await withKeptMedia(archive)));
  const modes = await app.clock.inSlices(convertGdtfModes(fixture, missing, app.clock.date()));
  return modes.map((mode) => takeSharedData(mode, type));
}
