import { bodyFields } from './help/body';
import { channelFields } from './help/channels';
import { fixtureFields } from './help/fixture';
import { opticsFields } from './help/optics';
import { recordFields } from './help/records';
import type { GdtfField } from './records';

const tables = [fixtureFields, opticsFields, bodyFields, channelFields, recordFields];

/** The attributes of each kind of node, in the order in which they are shown. Files may have others as well. */
export const gdtfFieldCatalogue: ReadonlyMap<string, readonly GdtfField[]> = new Map(
  tables.flatMap((table) =>
    Object.entries(table).map(([kind, fields]) => [
      kind,
      Object.entries(fields).map(
        ([name, [type, description, options]]): GdtfField => ({ name, type, description, ...(options && { options }) }),
      ),
    ]),
  ),
);

const fieldsByName = new Map(
  [...gdtfFieldCatalogue].map(([kind, fields]) => [kind, new Map(fields.map((field) => [field.name, field]))]),
);

/** By the names of the attributes. */
export const gdtfFields = (kind: string): ReadonlyMap<string, GdtfField> | undefined => fieldsByName.get(kind);
