/*
 * Shows the values of one step of a cue list in a table of which only the rows in sight are drawn.
 * The rows are worked out from the list and the index, then ordered by the value targets. When
 * somebody asks for the origin of a tracked value, useFollowedRow notes where the row stands and
 * the caller is told which step to show. The rows of that step then come in through the new index,
 * and the region is scrolled until the noted row stands where it was.
 */
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { type TrackingSheetRow, trackingSheetRows } from '../../../domain/engine/tracking-sheet';
import type { CueList } from '../../../domain/records/cues';
import { type Column, RowsInSight, rowHeight, Table } from '../../shared';
import { useValueTargets } from '../stored-contents/use-value-targets';
import { SheetRow } from './SheetRow';

/**
 * One for each cell of SheetRow, in the same order: five for the value, three for the times of the
 * fixture and three for those of the attribute.
 */
const columns: readonly Column[] = [
  { heading: 'Fixture', width: 118 },
  { heading: 'Attribute', width: 92 },
  { heading: 'Status', width: 158 },
  { heading: 'Value', figure: true, width: 66 },
  { heading: 'Reference' },
  { heading: 'Fixture fade', figure: true, width: 86 },
  { heading: 'Fixture delay', figure: true, width: 90 },
  { heading: 'Fixture curve', width: 106 },
  { heading: 'Attribute fade', figure: true, width: 96 },
  { heading: 'Attribute delay', figure: true, width: 102 },
  { heading: 'Attribute curve', width: 106 },
];

interface SheetTableProps {
  cueList: CueList;
  /** Of the step that is shown. */
  index: number;
  onShowStep(stepId: string): void;
}

export function SheetTable({ cueList, index, onShowStep }: SheetTableProps) {
  const { steps } = cueList;
  const targets = useValueTargets();
  // biome-ignore lint/correctness/useExhaustiveDependencies: of the list only its steps count, not what runs
  const rows = useMemo(() => targets.inOrder(trackingSheetRows(cueList, index)), [steps, index, targets]);
  // State and not a ref, so that the table is drawn again with the element once it is there.
  const [region, setRegion] = useState<HTMLElement | null>(null);
  const [followed, follow] = useFollowedRow(rows, region);
  const step = steps[index];

  const showOrigin = useCallback(
    (row: TrackingSheetRow) => {
      // A row without an origin asks for -1, which gives undefined, and the press does nothing.
      const origin = steps[row.originStepIndex ?? -1];
      if (!origin) return;
      follow(row);
      onShowStep(origin.id);
    },
    [steps, follow, onShowStep],
  );

  // An index outside the steps ends here too. The hooks have to stay above this return, since
  // React needs them in the same order at every drawing.
  if (!step || rows.length === 0) {
    return <p className="caption">This cue has no stored or tracked fixture values.</p>;
  }
  // The row count is told because not all rows are in the document, and the one more is for the
  // headings. The tabIndex lets useFollowedRow put the focus on the region.
  return (
    <div ref={setRegion} tabIndex={-1} className="table-region goes-on">
      <Table label="Tracking Sheet" columns={columns} className="tracking-table" aria-rowcount={rows.length + 1}>
        <RowsInSight region={region} height={rowHeight()} count={rows.length}>
          {(place) => {
            // A fixture begins where the row above has another one. Above place 0 there is none,
            // so the first row begins one too.
            const row = rows[place];
            return (
              row && (
                <SheetRow
                  key={keyOf(row)}
                  place={place}
                  cueListId={cueList.id}
                  step={step}
                  row={row}
                  target={targets.find(row.fixtureId)}
                  begins={rows[place - 1]?.fixtureId !== row.fixtureId}
                  origin={steps[row.originStepIndex ?? -1]}
                  selected={keyOf(row) === followed}
                  onShowOrigin={showOrigin}
                />
              )
            );
          }}
        </RowsInSight>
      </Table>
    </div>
  );
}

/**
 * Names a row within a step. Rows of another cue are other objects, so this is also how the same
 * value is found again there.
 */
const keyOf = ({ fixtureId, attribute }: TrackingSheetRow) => `${fixtureId} ${attribute}`;

/** The row that somebody goes after into another cue. It stays where it is in the window, whatever stands above it there. */
function useFollowedRow(rows: readonly TrackingSheetRow[], region: HTMLElement | null) {
  // Stays after the scrolling is done, so the row remains selected in the cues that are shown
  // next.
  const [key, setKey] = useState<string>();
  const before = useRef<{ key: string; top: number }>(undefined);
  // Lets follow read the newest rows without being made anew for them.
  const latest = useRef(rows);
  latest.current = rows;
  const follow = useCallback(
    (row: TrackingSheetRow) => {
      // Distance from the upper edge of the region: place 12 with rows of 30 pixels, scrolled by
      // 300, gives 60. The row is looked up by identity, so it has to be one of the present rows.
      const top = latest.current.indexOf(row) * rowHeight() - (region?.scrollTop ?? 0);
      before.current = { key: keyOf(row), top };
      setKey(keyOf(row));
    },
    [region],
  );
  // A layout effect runs before the browser paints, so nobody sees the new rows at the old scroll
  // position.
  useLayoutEffect(() => {
    const place = rows.findIndex((row) => keyOf(row) === before.current?.key);
    if (!region || !before.current || place < 0) return;
    // The way back: a row kept at 60 that now has place 20 needs 20 × 30 − 60 = 540.
    region.scrollTop = place * rowHeight() - before.current.top;
    // Without this, every later change of the rows, such as an edited time, would scroll back to
    // it.
    before.current = undefined;
    // The key that was pressed has gone with its cue.
    if (!region.contains(document.activeElement)) region.focus({ preventScroll: true });
  }, [rows, region]);
  return [key, follow] as const;
}
