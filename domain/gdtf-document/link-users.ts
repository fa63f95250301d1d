import { type LinkList, linkAttributes, listOfKind } from './link-attributes';
import { channelTargets, governingMode, isModeList, targetValue } from './links';
import type { GdtfDocument, GdtfNode } from './records';
import { collectSubtree, holdersOf, ownText, pathTo } from './tree';

interface User {
  owner: GdtfNode;
  attribute: string;
}

/** The first node elsewhere that names anything within this one. */
export function findLinkUser(document: GdtfDocument, node: GdtfNode): User | undefined {
  let first: { path: GdtfNode[]; attribute: string } | undefined;
  for (const { list, value, mode } of targetsWithin(document, node)) {
    for (const path of holdersOf(document, value)) {
      if (path.includes(node) || (first && !isBefore(path, first.path))) continue;
      const attribute = Object.keys(path.at(-1)?.attrs ?? {}).find((name) => {
        const named = linkAttributes.get(name);
        if (!named || ownText(path.at(-1), name) !== value) return false;
        if (!isModeList(list)) return named === list;
        return (named === list || named === 'channels and functions') && governingMode(path)?.id === mode?.id;
      });
      if (attribute) first = { path, attribute };
    }
  }
  const owner = first?.path.at(-1);
  return first && owner && { owner, attribute: first.attribute };
}

interface Target {
  list: LinkList;
  value: string;
  mode?: GdtfNode;
}

function targetsWithin(document: GdtfDocument, node: GdtfNode): Target[] {
  const path = pathTo(document, node.id) ?? [];
  const nodes = collectSubtree(node);
  const ids = new Set(nodes.map(({ id }) => id));
  const named = nodes.flatMap((target): Target[] => {
    const list = listOfKind.get(target.tag);
    return list ? [{ list, value: targetValue(target, pathTo(document, target.id)?.slice(0, -1) ?? []) }] : [];
  });
  const channels = [...path, ...nodes].filter(({ tag }) => tag === 'DMXChannel');
  const ofModes = [...new Set(channels)].flatMap((own): Target[] => {
    const mode = governingMode(pathTo(document, own.id) ?? []);
    const { channel, functions } = channelTargets(own);
    return [
      ...(ids.has(channel.id) ? [{ list: 'channels' as const, value: channel.value, mode }] : []),
      ...functions.filter(({ id }) => ids.has(id)).map(({ value }) => ({ list: 'functions' as const, value, mode })),
    ];
  });
  // What has no name is named by nothing.
  return [...named, ...ofModes].filter(({ value }) => value !== '');
}

/** In the order of the file. */
function isBefore(one: readonly GdtfNode[], other: readonly GdtfNode[]): boolean {
  const fork = one.findIndex((node, depth) => node !== other[depth]);
  if (fork < 0) return one.length < other.length;
  const [mine, theirs] = [one[fork], other[fork]];
  if (!theirs) return false;
  return one[fork - 1]?.children.find((child) => child === mine || child === theirs) === mine;
}
