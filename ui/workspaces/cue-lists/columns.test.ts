import { expect, test } from 'vitest';
import { normaliseCueListColumns } from '../../../domain/cues/columns';
import type { CueList } from '../../../domain/records/cues';
import { columnsWithRoom, shownColumns } from './columns';

test.each<[mode: CueList['mode'], room: number, ids: string]>([
  ['manual', 735, 'number name fadeIn fadeOut delay follow'],
  ['timecode', 735, 'number name fadeIn fadeOut delay follow timecode'],
  ['timecode', 307, 'number name timecode'],
  ['timecode', 223, 'number name'],
])('a list in %s mode has in %i pixels: %s', (mode, room, ids) => {
  const columns = columnsWithRoom(shownColumns(normaliseCueListColumns(undefined), mode), room);
  expect(columns.map(({ id }) => id).join(' ')).toBe(ids);
});
