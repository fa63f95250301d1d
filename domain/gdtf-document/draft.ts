import { isRecord } from '../core/maps';
import { assertAssetPath } from './archive';
import type { GdtfDocument } from './records';

const mostNodes = 200_000;
const deepest = 128;

const isText = (value: unknown) => typeof value === 'string';

/** Looks through a draft from a file or the storage before it becomes the document. */
export function checkGdtfDraft(draft: unknown): asserts draft is GdtfDocument {
  if (typeof draft !== 'object' || draft === null) throw new Error('This is not a fixture draft.');
  const { version, root, assets, fileName } = draft as Record<string, unknown>;
  if (version !== 1 || !isRecord(root) || root.tag !== 'GDTF' || !isRecord(assets) || !isText(fileName)) {
    throw new Error('This is not a supported fixture draft.');
  }
  checkNodes(root);
  const fixtureTypes = (root.children as { tag: string }[]).filter(({ tag }) => tag === 'FixtureType');
  if (fixtureTypes.length !== 1) throw new Error('A fixture draft needs exactly one fixture type.');
  for (const [path, data] of Object.entries(assets)) {
    assertAssetPath(path);
    if (!isText(data)) throw new Error('The draft contains an invalid asset.');
  }
}

function checkNodes(root: unknown): void {
  const ids = new Set<unknown>();
  const check = (node: unknown, depth: number): void => {
    if (!isRecord(node) || depth > deepest || ids.size === mostNodes || ids.has(node.id) || !isNode(node)) {
      throw new Error('The fixture draft contains an invalid object.');
    }
    ids.add(node.id);
    for (const child of node.children) check(child, depth + 1);
  };
  check(root, 0);
}

function isNode(node: Record<string, unknown>): node is { id: string; children: unknown[] } {
  const { id, tag, attrs, children, text } = node;
  return (
    isText(id) &&
    isText(tag) &&
    isRecord(attrs) &&
    Object.values(attrs).every(isText) &&
    Array.isArray(children) &&
    (text === undefined || isText(text))
  );
}
