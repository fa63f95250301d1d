import { groupBy } from '../core/maps';
import { listOfKind } from './link-attributes';
import { channelTargets, governingMode, linkedNode, targetValue } from './links';
import type { GdtfDocument, GdtfNode } from './records';
import { changeNodes, collectSubtree, holdersOf, pathTo, withAttribute } from './tree';

// Links hold names. When something gets another one, all that named it says the new name.

/** The attributes that names of targets are made of. */
const namingAttributes = new Set(['Name', 'Attribute', 'Geometry', 'Type']);

interface Renamed {
  id: string;
  from: string;
  to: string;
}

type Edited = { id: string; name: string };

/** Carries an edit of one attribute to all links. The edited attribute keeps the text that it was given. */
export function followRenames(before: GdtfDocument, after: GdtfDocument, edited: Edited): GdtfDocument {
  if (!namingAttributes.has(edited.name)) return after;
  const direct = pointTo(before, after, renamedNodes(before, after, edited), edited);
  // A channel is called by its geometry and its attribute, which may just have got other names.
  return pointTo(before, direct.document, renamedChannels(before, direct), edited).document;
}

/** What is called by its own name, or by that of what it stands in. */
function renamedNodes(before: GdtfDocument, after: GdtfDocument, { id }: Edited): Renamed[] {
  const path = pathTo(before, id) ?? [];
  const node = path.at(-1);
  if (!node) return [];
  const namesChildren = node.tag === 'FeatureGroup' || node.tag === 'Attribute';
  return (namesChildren ? collectSubtree(node) : [node]).flatMap((target) => {
    if (!listOfKind.has(target.tag)) return [];
    const former = pathTo(before, target.id) ?? [];
    const present = pathTo(after, target.id) ?? [];
    return renamed(target.id, valueAt(former), valueAt(present));
  });
}

const valueAt = (path: readonly GdtfNode[]) => {
  const node = path.at(-1);
  return node ? targetValue(node, path.slice(0, -1)) : '';
};

/** What lost its name is still meant by its old one: an empty text would name nothing. */
const renamed = (id: string, from: string, to = ''): Renamed[] => (from && to && from !== to ? [{ id, from, to }] : []);

interface Followed {
  document: GdtfDocument;
  /** The nodes that hold other texts than before. */
  changed: Set<string>;
}

function renamedChannels(before: GdtfDocument, { document, changed }: Followed): Renamed[] {
  const ids = new Set(
    [...changed].flatMap((id) => pathTo(before, id)?.findLast(({ tag }) => tag === 'DMXChannel')?.id ?? []),
  );
  return [...ids].flatMap((id) => {
    const former = pathTo(before, id)?.at(-1);
    const present = pathTo(document, id)?.at(-1);
    if (!former || !present) return [];
    const [from, to] = [channelTargets(former), channelTargets(present)];
    const values = new Map([to.channel, ...to.functions].map((target) => [target.id, target.value]));
    return [from.channel, ...from.functions].flatMap((target) =>
      renamed(target.id, target.value, values.get(target.id)),
    );
  });
}

function pointTo(before: GdtfDocument, after: GdtfDocument, targets: readonly Renamed[], edited: Edited): Followed {
  const texts = new Map<string, [name: string, text: string][]>();
  // Modes are often alike: what has one name in all of them is looked for once.
  for (const [from, alike] of groupBy(targets, (target) => target.from)) {
    const names = new Map(alike.map(({ id, to }) => [id, to]));
    for (const path of holdersOf(before, from)) {
      const holder = path.at(-1) as GdtfNode;
      const mode = governingMode(path);
      for (const [name, value] of Object.entries(holder.attrs)) {
        if (value !== from || (holder.id === edited.id && name === edited.name)) continue;
        const to = names.get(linkedNode(before, name, from, mode) ?? '');
        if (to !== undefined) texts.set(holder.id, [...(texts.get(holder.id) ?? []), [name, to]]);
      }
    }
  }
  const changes = new Map(
    [...texts].map(([id, values]) => [
      id,
      (node: GdtfNode) => [...values].reduce((own, [name, value]) => withAttribute(own, name, value), node),
    ]),
  );
  return { document: changeNodes(after, changes), changed: new Set([edited.id, ...texts.keys()]) };
}
