import type { GdtfDocument, GdtfNode } from './records';
import { attributeOf, collectSubtree } from './tree';

/** For tests: the first node of the kind, of the name if there is one. */
export function nodeOf(document: GdtfDocument, kind: string, name?: string): GdtfNode {
  const node = collectSubtree(document.root).find(
    (own) => own.tag === kind && (name === undefined || attributeOf(own, 'Name') === name),
  );
  if (!node) throw new Error(`There is no ${kind} ${name ?? ''}.`);
  return node;
}
