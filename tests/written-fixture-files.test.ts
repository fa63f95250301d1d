import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { readGdtfFile } from '../domain/gdtf/archive';
import { writeGdtfArchive } from '../domain/gdtf/archive-writer';
import { createPersonalitiesFromGdtf } from '../domain/gdtf/fixture-types';
import { collectPersonalityAttributes } from '../domain/gdtf/scopes';
import type { Attribute, Personality } from '../domain/records/fixture-types';

/** Fixture files of makers, which are not part of the project. */
const folder = path.resolve('../shared/files');

const files = existsSync(folder) ? readdirSync(folder).filter((name) => /(?<!Broken)\.gdtf$/.test(name)) : [];

async function readTypes(bytes: Uint8Array): Promise<Personality[]> {
  const fixture = await readGdtfFile({ name: 'x.gdtf', arrayBuffer: async () => new Uint8Array(bytes).buffer });
  const modes = fixture.modes.map(({ name }) => name);
  return createPersonalitiesFromGdtf(fixture, modes, 0);
}

const describeAttribute = ({ gdtf, presets, ...rest }: Attribute) => ({
  ...rest,
  presets: presets?.map(({ label, value, imageUrl }) => [label, value, imageUrl]),
  functions: (gdtf?.channelFunctions ?? [gdtf]).map((own) => [
    ...[own?.attributeName, own?.dmxFrom, own?.dmxTo, own?.physicalFrom, own?.physicalTo, own?.wheel],
    ...[own?.modeMasterAttribute, own?.modeFrom, own?.modeTo, own?.unit, own?.snap],
    ...(own?.channelSets ?? []).map(({ label, dmxFrom }) => `${dmxFrom} ${label}`).sort(),
  ]),
});

const describeType = (type: Personality) => ({
  names: [type.manufacturer, type.model, type.mode, type.longName || type.model, type.sourceUuid],
  footprint: type.footprint,
  thumbnail: type.thumbnailUrl,
  cells: type.segments?.map(({ name, cellLayout }) => [name, cellLayout?.layoutX, cellLayout?.layoutY]),
  watts: type.metadata?.gdtfPower?.electricalPayloadWatts,
  models: type.metadata?.gdtfModels,
  macros: type.metadata?.fixtureMacros,
  attributes: collectPersonalityAttributes(type).map(describeAttribute),
});

test.skipIf(files.length === 0)('fixture files of makers say the same after they were written again', async () => {
  for (const name of files) {
    const types = await readTypes(readFileSync(path.join(folder, name)));
    const written = await readTypes(await writeGdtfArchive(types));
    expect(written.map(describeType), name).toEqual(types.map(describeType));
  }
});
