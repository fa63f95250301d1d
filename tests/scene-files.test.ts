/*
 * Imports real scene files, exports them and imports the result again, and expects the same
 * description of the rig each time. Without such files the test is skipped.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { describeRig, emptyShow, importRig } from '../domain/mvr/test-rig';
import { exportMvrFile } from '../domain/mvr/write';

/** Scene files of other programs, which are not part of the project. */
const folder = path.resolve('../shared/files');

const files = existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.mvr')) : [];

test.skipIf(files.length === 0)('scene files of other programs come back as they went out', async () => {
  for (const name of files) {
    const first = await importRig(emptyShow(), readFileSync(path.join(folder, name)));
    expect(first.fixtures.length, name).toBeGreaterThan(0);
    // The one is imported into the show that it came from, the other into an empty one. The second
    // round exports what the first brought back, so a loss that only shows after two passes is
    // found too.
    let [same, other] = [first, emptyShow()];
    for (let round = 0; round < 2; round += 1) {
      const written = exportMvrFile(same);
      same = await importRig(same, written);
      expect(describeRig(same), name).toEqual(describeRig(first));
      other = await importRig(emptyShow(), exportMvrFile(round === 0 ? first : other));
      expect(describeRig(other), name).toEqual(describeRig(first));
    }
  }
});
