import { cueListColumns, normaliseCueListColumns } from '../../../domain/cues/columns';
import { parseStoredJson } from '../../../domain/layout/grids';
import { type PageStorage, readText } from '../../app/storage/page-storage';

export interface ShownColumn {
  id: string;
  label: string;
  width: number;
  figure: boolean;
}

const figures = new Set(['fadeIn', 'fadeOut', 'delay', 'followTime', 'wait']);

/** The columns that this computer shows, in its order. */
export function readShownColumns(storage: PageStorage): ShownColumn[] {
  const settings = normaliseCueListColumns(parseStoredJson(readText(storage, 'kestrane.cueListColumns')));
  return settings
    .filter(({ visible }) => visible)
    .flatMap(({ id }) => cueListColumns.filter((column) => column.id === id))
    .map(({ id, label, width }) => ({ id, label, width, figure: figures.has(id) }));
}
