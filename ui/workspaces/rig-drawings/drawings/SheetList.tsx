/*
 * Lists the sheets as buttons, marks the selected and the stale ones, and reports a press by id;
 * the selection itself is held by the caller.
 */
import { counted } from '../../../../domain/core/text';
import type { RigSheet } from '../../../../domain/records/rig-drawings';
import { classes } from '../../../shared';

interface SheetListProps {
  sheets: readonly RigSheet[];
  /**
   * Compared by identity with the entries of sheets, so it must be the very object from that list.
   * A copy with the same id would leave no row marked.
   */
  selected: RigSheet | undefined;
  onSelect(id: string): void;
}

export function SheetList({ sheets, selected, onSelect }: SheetListProps) {
  // With two stale sheets among five the heading reads "2 stale".
  const stale = sheets.filter((sheet) => sheet.stale).length;
  return (
    <>
      <h3>
        Sheets
        <small className={classes(stale > 0 && 'stale') || undefined}>
          {stale > 0 ? `${stale} stale` : 'Up to date'}
        </small>
      </h3>
      {sheets.length === 0 && <p className="caption">No sheets generated yet.</p>}
      {sheets.map((sheet) => (
        <button
          key={sheet.id}
          type="button"
          className={classes('sheet-row', sheet === selected && 'selected', sheet.stale && 'stale')}
          aria-current={sheet === selected || undefined}
          onClick={() => onSelect(sheet.id)}
        >
          <b>{sheet.name}</b>
          <span>
            <span>{`${counted(sheet.fixtureCount, 'fixture')} · 1:${sheet.scale}`}</span>
            {sheet.stale && ' · Update required'}
          </span>
        </button>
      ))}
    </>
  );
}
