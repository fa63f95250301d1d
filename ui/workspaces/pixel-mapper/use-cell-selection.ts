import { useEffect, useMemo, useState } from 'react';
import type { CellSelectionMode } from '../../../domain/pixel-mapper/arrange';
import { expandPixelCellSelection } from '../../../domain/pixel-mapper/placement';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { PixelMapperLayout } from '../../../domain/records/pixel-mapper';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { CellSelection } from '../../commands/pixel-mapper/cells';

/** How a press chooses: added to the rest, or turned over. */
interface PressKeys {
  adds: boolean;
  toggles: boolean;
}

export const pressKeys = (event: { shiftKey: boolean; ctrlKey: boolean; metaKey: boolean }): PressKeys => ({
  adds: event.shiftKey,
  toggles: event.ctrlKey || event.metaKey,
});

export interface CellChoice extends CellSelection {
  ids: ReadonlySet<string>;
  select(ids: readonly string[]): void;
  /** A press on a cell. Answers with the ids that are selected then. */
  step(cellId: string, keys: PressKeys): readonly string[];
  switchMode(): void;
}

/** The cells that a hand has chosen on a layout, as long as they can be edited. */
export function useCellSelection(layout: PixelMapperLayout, isEditing: boolean): CellChoice {
  const app = useApp();
  const fixtures = useSlice(app.show, ({ show }) => selectedFixturesInOrder(show));
  const fixtureIds = fixtures
    .map(({ id }) => id)
    .sort()
    .join(' ');
  const [mode, setMode] = useState<CellSelectionMode>('fixtures');
  const [chosen, select] = useState<readonly string[]>([]);

  // Whoever selects fixtures on the desk finds their cells selected here.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the cells themselves may change without that
  useEffect(() => {
    const selected = new Set(fixtures.map(({ id }) => id));
    const cells = isEditing ? layout.cells.filter(({ fixtureId }) => selected.has(fixtureId)) : [];
    select(cells.map(({ id }) => id));
  }, [isEditing, layout.id, fixtureIds]);

  const cells = useMemo(() => {
    const wanted = new Set(chosen);
    return layout.cells.filter(({ id }) => wanted.has(id));
  }, [layout.cells, chosen]);
  const known = useMemo(() => cells.map(({ id }) => id).join(' '), [cells]);
  // A drag makes the cells new with every step, but not the selection.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the ids say it all
  const ids = useMemo(() => new Set(cells.map(({ id }) => id)), [known]);

  return {
    layout,
    cells,
    mode,
    ids,
    select,
    step(cellId, keys) {
      const next = stepPixelSelection([...ids], expandPixelCellSelection(layout.cells, [cellId], mode), keys);
      select(next);
      return next;
    },
    switchMode() {
      const next = mode === 'fixtures' ? 'subfixtures' : 'fixtures';
      setMode(next);
      select([]);
      app.status.say(`Pixel layout selection: ${next === 'fixtures' ? 'fixtures' : 'sub-fixtures'}`);
    },
  };
}

/** `group` is what was pressed: a cell, or all cells of its fixture. */
export function stepPixelSelection(
  selected: readonly string[],
  group: readonly string[],
  { adds, toggles }: PressKeys,
): readonly string[] {
  const isSelected = group.length > 0 && group.every((id) => selected.includes(id));
  if (isSelected) return toggles ? selected.filter((id) => !group.includes(id)) : selected;
  return adds || toggles ? [...new Set([...selected, ...group])] : group;
}
