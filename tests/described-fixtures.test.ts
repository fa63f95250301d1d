/*
 * Checks that fixture descriptions survive being read and written. One test opens archives found
 * on disk, saves them again and compares both archives entry by entry through `unpack` and
 * `listNodes`. The other builds a description by a chain of edits, in which `document` is replaced
 * after every step, and hands the serialised result to the schema and to the project's own search
 * for faults. Both are skipped when what they need is not on the machine.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { finish } from '../domain/core/steps';
import { parseXml } from '../domain/core/xml';
import { readZipDirectory, readZipEntry, readZipEntryText } from '../domain/core/zip';
import { readGdtfDocumentArchive, writeGdtfDocumentArchive } from '../domain/gdtf-document/archive';
import { ensureAttributeDefinition } from '../domain/gdtf-document/attribute-definitions';
import { addArrangedObjects, addFixtureMacro, autoFillChannelSets } from '../domain/gdtf-document/batches';
import { serialiseGdtfXml } from '../domain/gdtf-document/description';
import { addChildNode, ensureChildNode, setNodeAttribute } from '../domain/gdtf-document/editing';
import { findGdtfFaults } from '../domain/gdtf-document/findings';
import { createNewFixtureDocument } from '../domain/gdtf-document/new-fixture';
import { collectSubtree, findGdtfNode } from '../domain/gdtf-document/tree';

/** Fixture files of makers and the schema of their group, which are not part of the project. */
const folder = path.resolve('../shared/files');
const schema = path.join(folder, 'gdtf.xsd');

/**
 * A missing folder gives an empty list, which skips the first test where `readdirSync` would
 * throw. `XMLBroken.gdtf` is left out by the lookbehind, `allWorking.gdtf` stays.
 */
const files = existsSync(folder) ? readdirSync(folder).filter((name) => /(?<!Broken)\.gdtf$/.test(name)) : [];

interface Seen {
  nodeName: string;
  nodeValue: string | null;
  childNodes: Iterable<Seen>;
  attributes?: Iterable<{ name: string; value: string }> | null;
}

/** Every node with its attributes in their order, as another reader sees them. */
const listNodes = ({ nodeName, nodeValue, childNodes, attributes }: Seen): unknown[] => [
  [nodeName, nodeValue, [...(attributes ?? [])].map(({ name, value }) => [name, value])],
  ...[...childNodes].flatMap(listNodes),
];

async function unpack(archive: Uint8Array): Promise<Map<string, unknown>> {
  const files = new Map<string, unknown>();
  for (const entry of readZipDirectory(archive)) {
    const isDescription = entry.name === 'description.xml';
    // For other entries `root` is false, so they are compared by their bytes; the description is
    // compared by its nodes, where quoting and spaces inside tags do not count but the order of
    // attributes does.
    const root = isDescription && parseXml(await readZipEntryText(archive, entry)).documentElement;
    if (!entry.name.endsWith('/')) {
      files.set(
        entry.name,
        root ? listNodes(root) : Buffer.from(await readZipEntry(archive, entry)).toString('base64'),
      );
    }
  }
  return files;
}

test.skipIf(files.length === 0)('fixture files of makers are the same after they were opened and saved', async () => {
  for (const name of files) {
    const archive = new Uint8Array(readFileSync(path.join(folder, name)));
    const saved = writeGdtfDocumentArchive(await readGdtfDocumentArchive(archive, name));
    expect(await unpack(saved), name).toEqual(await unpack(archive));
  }
});

/**
 * `spawnSync` does not throw when a program cannot be started but sets `error`, so a machine
 * without xmllint skips the test.
 */
const canCheck = existsSync(schema) && !spawnSync('xmllint', ['--version']).error;

test.skipIf(!canCheck)('a fixture that was described from nothing keeps to the schema', () => {
  let document = createNewFixtureDocument();
  // Searches `document` as it stands at the call, so a node added by an earlier edit is found too.
  const first = (kind: string) => {
    const node = collectSubtree(document.root).find(({ tag }) => tag === kind);
    if (!node) throw new Error(`no ${kind}`);
    return node;
  };
  // The new id belongs to the document that `addChildNode` returns, so that one must be taken over
  // before the attributes are set.
  const add = (parentId: string, kind: string, fields: Record<string, string> = {}) => {
    const added = addChildNode(document, parentId, kind);
    document = added.document;
    for (const [name, value] of Object.entries(fields)) {
      document = setNodeAttribute(document, added.id, name, value);
    }
    return added.id;
  };
  // In another order than that of the format.
  const wheels = add(first('FixtureType').id, 'Wheels');
  const wheel = add(wheels, 'Wheel', { Name: 'Gobos' });
  document = addArrangedObjects(document, findGdtfNode(document, wheel) ?? first('Wheel'), 5, 0);
  document = addArrangedObjects(document, first('Slot'), 3, 0);
  document = addFixtureMacro(document, first('DMXMode').id).document;
  document = ensureChildNode(document, first('DMXMode').id, 'Relations').document;
  const channel = add(first('DMXChannels').id, 'DMXChannel', { Offset: '2,3', Geometry: 'Beam' });
  const logical = add(channel, 'LogicalChannel', { Attribute: 'Gobo1' });
  document = ensureAttributeDefinition(document, 'Gobo1');
  const own = add(logical, 'ChannelFunction', { Name: 'Select', Attribute: 'Gobo1', Wheel: 'Gobos' });
  document = autoFillChannelSets(document, own, 5);
  document = setNodeAttribute(document, first('Beam').id, 'Name', 'Lens');

  // The `-` makes xmllint read the description from its input and is also the name it reports on
  // stderr, hence `- validates`.
  const { stderr } = spawnSync('xmllint', ['--noout', '--schema', schema, '-'], {
    input: serialiseGdtfXml(document),
    encoding: 'utf8',
  });
  expect(stderr.trim()).toBe('- validates');
  expect(finish(findGdtfFaults(document))).toEqual([]);
});
