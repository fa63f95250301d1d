// Order and visibility of the columns of the cue table. Each device keeps its own.

import { isRecord } from '../core/maps';

interface CueListColumn {
  id: string;
  label: string;
  /** Pixels. */
  width: number;
  visible: boolean;
}

export const cueListColumns: readonly CueListColumn[] = [
  { id: 'number', label: 'Cue', width: 86, visible: true },
  { id: 'name', label: 'Name', width: 180, visible: true },
  { id: 'fadeIn', label: 'Fade in', width: 96, visible: true },
  { id: 'fadeOut', label: 'Fade out', width: 96, visible: true },
  { id: 'delay', label: 'Delay', width: 96, visible: true },
  { id: 'follow', label: 'Follow', width: 176, visible: true },
  { id: 'timecode', label: 'Timecode', width: 156, visible: false },
  { id: 'tracking', label: 'Tracking', width: 196, visible: false },
  { id: 'followTime', label: 'Follow Time', width: 96, visible: false },
  { id: 'wait', label: 'Wait', width: 96, visible: false },
  { id: 'link', label: 'Link', width: 200, visible: false },
  { id: 'flags', label: 'Flags', width: 176, visible: false },
];

export type ColumnSetting = Pick<CueListColumn, 'id' | 'visible'>;

/** All twelve columns: the stored ones in their order, then those that the setting does not know. */
export function normaliseCueListColumns(stored: unknown): ColumnSetting[] {
  const missing = new Map(cueListColumns.map(({ id, visible }) => [id, visible]));
  const settings: ColumnSetting[] = [];
  for (const entry of Array.isArray(stored) ? stored : []) {
    if (!isRecord(entry) || typeof entry.id !== 'string') continue;
    const { id, visible } = entry;
    const shownByDefault = missing.get(id);
    if (shownByDefault === undefined) continue;
    missing.delete(id);
    settings.push({ id, visible: typeof visible === 'boolean' ? visible : shownByDefault });
  }
  for (const [id, visible] of missing) settings.push({ id, visible });
  return settings.some(({ visible }) => visible)
    ? settings
    : cueListColumns.map(({ id, visible }) => ({ id, visible }));
}

/** The list with the item moved one place; the same list when it cannot move. */
export function moveListItem<T extends { id: string }>(list: T[], id: string, offset: -1 | 1): T[] {
  const from = list.findIndex((item) => item.id === id);
  const to = from + offset;
  const item = list[from];
  const neighbour = list[to];
  if (!item || !neighbour) return list;
  return list.with(from, neighbour).with(to, item);
}
