/*
 * Keeps the selection as a set of row ids, apart from the rows, and derives from it the counts and
 * the state of the check box for all visible rows. Each change makes a new set, because React and
 * the memos here compare by identity.
 */
import { useCallback, useMemo, useState } from 'react';
import type { ValueRow } from '../../../domain/cues/value-rows';
import type { ValueTargets } from '../../../domain/cues/value-targets';

/** The rows that are selected. Those that the filters hide stay selected. */
export function useRowSelection(rows: readonly ValueRow[], visible: readonly ValueRow[], targets: ValueTargets) {
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  // Counted over the rows, so an id whose row has been removed no longer adds to it.
  const count = useMemo(() => countSelected(rows, selected), [rows, selected]);
  const inSight = useMemo(() => countSelected(visible, selected), [visible, selected]);
  // With two of three visible rows selected isPart holds; with nothing visible neither does.
  const isWhole = visible.length > 0 && inSight === visible.length;
  /** Always the same function. */
  const select = useCallback((id: string, isSelected: boolean) => {
    // Starts from the last set, so several calls before the next render add up.
    setSelected((last) => {
      const ids = new Set(last);
      if (isSelected) ids.add(id);
      else ids.delete(id);
      return ids;
    });
  }, []);
  const toggleVisible = () => {
    // Adds the rows that forOneValue picks from the visible ones, unless all of those are selected
    // already; then every visible row is taken out. Should it pick only some, the box shows a part
    // and the next press clears. Hidden rows keep their state either way.
    const meant = targets.forOneValue(visible);
    const isMissing = meant.some(({ id }) => !selected.has(id));
    const ids = new Set(selected);
    if (isMissing) for (const { id } of meant) ids.add(id);
    else for (const { id } of visible) ids.delete(id);
    setSelected(ids);
  };
  return {
    count,
    /** Whether all visible rows are selected, or only some of them. */
    isWhole,
    isPart: inSight > 0 && !isWhole,
    has: (id: string) => selected.has(id),
    select,
    toggleVisible,
    clear: () => setSelected(new Set()),
  };
}

const countSelected = (rows: readonly ValueRow[], selected: ReadonlySet<string>) =>
  selected.size === 0 ? 0 : rows.filter(({ id }) => selected.has(id)).length;
