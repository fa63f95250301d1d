import { addChildNode, deleteNode, setNodeAttribute } from '../../../domain/gdtf-document/editing';
import type { GdtfDocument, GdtfEdit, GdtfNode } from '../../../domain/gdtf-document/records';
import { attributeOf, changeNode } from '../../../domain/gdtf-document/tree';

// How an animation wheel moves through the beam. All values count in radii of the wheel.

export type PathPoint = readonly [x: number, y: number];

export const pathPointNames = ['P1', 'P2', 'P3'] as const;

export type PathPointName = (typeof pathPointNames)[number];

export function readPathPoint(text: string): PathPoint {
  const [x, y, ...others] = text
    .split(/[;,\s]+/)
    .filter(Boolean)
    .map(Number);
  const isPoint = others.length === 0 && Number.isFinite(x) && Number.isFinite(y);
  return isPoint ? [x ?? 0, y ?? 0] : [0, 0];
}

export const readPath = (system: GdtfNode) =>
  pathPointNames.map((name) => readPathPoint(attributeOf(system, name))) as [PathPoint, PathPoint, PathPoint];

export function readBeamRadius(system: GdtfNode): number {
  const radius = Number(attributeOf(system, 'Radius'));
  return radius > 0 && Number.isFinite(radius) ? radius : 0.35;
}

const roundPoint = ([x, y]: PathPoint): PathPoint => [Number(x.toFixed(4)) || 0, Number(y.toFixed(4)) || 0];

export const writePathPoint = (document: GdtfDocument, id: string, name: PathPointName, point: PathPoint) =>
  setNodeAttribute(document, id, name, roundPoint(point).join(','));

/** A typed coordinate keeps the other half as it was written. */
export function writeCoordinate(
  document: GdtfDocument,
  system: GdtfNode,
  name: PathPointName,
  axis: 0 | 1,
  text: string,
): GdtfDocument {
  const value = text.trim() ? Number(text) : Number.NaN;
  if (!Number.isFinite(value)) throw new Error('Enter a numeric position.');
  const point = readPathPoint(attributeOf(system, name)).with(axis, value);
  return setNodeAttribute(document, system.id, name, point.join(','));
}

export function writeBeamRadius(document: GdtfDocument, system: GdtfNode, text: string): GdtfDocument {
  const radius = Number(text);
  if (!(radius > 0 && Number.isFinite(radius))) throw new Error('Enter a radius greater than zero.');
  return setNodeAttribute(document, system.id, 'Radius', String(radius));
}

export function addAnimationSystem(document: GdtfDocument, slot: GdtfNode): GdtfEdit {
  const added = addChildNode(document, slot.id, 'AnimationSystem', false);
  const attrs = { P1: '1,1', P2: '0,0.6', P3: '0,0.6', Radius: '0.35' };
  return { document: changeNode(added.document, added.id, (node) => ({ ...node, attrs })), id: added.id };
}

export const removeAnimationSystem = (document: GdtfDocument, system: GdtfNode) => deleteNode(document, system.id);

/** Half of a view with room for the wheel and every point. */
export function pathViewSize(path: readonly PathPoint[], radius: number): number {
  const last = path.at(-1) ?? [0, 0];
  return Math.max(
    1.35,
    ...path.flat().map((value) => Math.abs(value) + 0.2),
    ...last.map((value) => Math.abs(value) + radius + 0.12),
  );
}
