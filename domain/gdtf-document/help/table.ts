import type { GdtfFieldType } from '../records';

/** Type, help and the values to choose from, by kind of node and attribute, in the order in which they are shown. */
export type FieldTable = Readonly<
  Record<string, Readonly<Record<string, readonly [type: GdtfFieldType, help: string, options?: readonly string[]]>>>
>;
