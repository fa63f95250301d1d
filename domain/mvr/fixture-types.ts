import { dataUrlToBytes } from '../core/bytes';
import { baseName } from '../core/paths';
import { typeFileKey } from '../fixtures/identity';
import { readGdtfArchive } from '../gdtf/archive';
import { createPersonalitiesFromGdtf } from '../gdtf/fixture-types';
import type { Personality } from '../records/fixture-types';
import type { MvrImportResult } from './records';
import { modeKey } from './type-match';

/**
 * The fixture types that a scene file brings along, in the modes that its lamps use. What can't be read is left out. It
 * takes seconds for large files: pages leave it to a worker.
 */
export async function prepareMvrFixtureTypes(
  { scene, fixtures }: MvrImportResult,
  now = Date.now(),
): Promise<Personality[]> {
  const types: Personality[] = [];
  for (const [index, { fileName, dataUrl }] of scene.assets.entries()) {
    if (!/\.gdtf$/i.test(fileName)) continue;
    const name = baseName(fileName);
    try {
      const fixture = { ...(await readGdtfArchive(dataUrlToBytes(dataUrl), name)), archiveDataUrl: dataUrl };
      const users = fixtures.filter(({ gdtfSpec }) => !gdtfSpec || typeFileKey(gdtfSpec) === typeFileKey(name));
      const wanted = new Set(users.map(({ gdtfMode }) => modeKey(gdtfMode)).filter(Boolean));
      const all = fixture.modes.map((mode) => mode.name);
      const chosen = all.filter((mode) => wanted.has(modeKey(mode)));
      // Ids are made from names and time, and two files can have the same names.
      types.push(...createPersonalitiesFromGdtf(fixture, chosen.length > 0 ? chosen : all, now + index));
    } catch {
      // Its lamps come as a type that is missing.
    }
  }
  return types;
}
