import { createDistanceField, type DistanceField, type FieldBox } from './distance-field';
import { createGoboTables, type GoboTables } from './gobo-lines';
import { drawPlainGobo } from './plain-gobos';

/** Tables that the 3D view needs and that take too long to make between two pictures. */
export type StageTableOrder =
  | { type: 'gobo'; number: number; picture: Uint8Array }
  /** A gobo whose picture nobody has. */
  | { type: 'plain-gobo'; number: number; pattern: number }
  /** Where things stand that throw shadows. */
  | { type: 'solids'; number: number; triangles: Float32Array; box: FieldBox };

export type StageTable =
  { type: 'gobo'; number: number; tables: GoboTables } | { type: 'solids'; number: number; field: DistanceField };

export function createStageTable(order: StageTableOrder): StageTable {
  const { number } = order;
  if (order.type === 'solids')
    return { type: 'solids', number, field: createDistanceField(order.triangles, order.box) };
  const picture = order.type === 'gobo' ? order.picture : drawPlainGobo(order.pattern);
  return { type: 'gobo', number, tables: createGoboTables(picture) };
}

/** What a thread hands over instead of copying it. */
export function buffersOf(table: StageTable): ArrayBufferLike[] {
  if (table.type === 'solids') return [table.field.distances.buffer];
  return [table.tables.picture.buffer, table.tables.lines.buffer];
}
