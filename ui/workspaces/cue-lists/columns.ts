import { type ColumnSetting, cueListColumns } from '../../../domain/cues/columns';

export interface ShownColumn {
  id: string;
  label: string;
  width: number;
  figure: boolean;
}

const figures = new Set(['fadeIn', 'fadeOut', 'delay', 'followTime', 'wait']);

export function shownColumns(settings: readonly ColumnSetting[]): ShownColumn[] {
  return settings
    .filter(({ visible }) => visible)
    .flatMap(({ id }) => cueListColumns.filter((column) => column.id === id))
    .map(({ id, label, width }) => ({ id, label, width, figure: figures.has(id) }));
}
