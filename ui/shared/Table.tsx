import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes';
import { cssVariables } from './css-variables';
import { type Marks, splitMarks } from './marks';

export interface Column {
  heading: ReactNode;
  /** Figures stand right, under their heading. */
  figure?: boolean;
  /** Goes when the panel gets narrow. */
  spare?: boolean;
  width?: number | string;
}

interface TableProps extends ComponentProps<'table'> {
  /** Accessible name. */
  label: string;
  columns: readonly Column[];
  /** Rows made of `Row` and `Cell`. */
  children: ReactNode;
  /** A row that stays in sight below the others. */
  foot?: ReactNode;
}

export function Table({ label, columns, className, children, foot, ...table }: TableProps) {
  return (
    <table {...table} aria-label={label} className={classes('table', className)}>
      <thead>
        <tr>
          {columns.map(({ heading, figure, spare, width }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
            <th key={index} scope="col" className={cellClasses(figure, spare)} style={{ width }}>
              {heading}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>{children}</tbody>
      {foot && <tfoot>{foot}</tfoot>}
    </table>
  );
}

interface RowProps extends Marks, ComponentProps<'tr'> {
  /** The running cue, and the one that Go brings. */
  cue?: 'current' | 'next';
}

export function Row({ cue, className, ...props }: RowProps) {
  const [marks, row] = splitMarks(props);
  return <tr aria-selected={props.selected} {...row} className={classes(marks, cue, className)} />;
}

export function Cell({
  figure,
  spare,
  className,
  ...cell
}: ComponentProps<'td'> & { figure?: boolean; spare?: boolean }) {
  return <td {...cell} className={classes(cellClasses(figure, spare), className)} />;
}

/** The first cell of a cue: its number, the arrow of the current and the next one, and how far the fade is. */
export function CueNumberCell({ number, progress }: { number: ReactNode; progress?: number }) {
  return (
    <td className="figure cue-number" style={progress === undefined ? undefined : cssVariables({ progress })}>
      {number}
    </td>
  );
}

/** In Record mode: a place between two rows. */
export function InsertionRow({ columns, children }: { columns: number; children: ReactNode }) {
  return (
    <tr className="insertion">
      <td colSpan={columns}>
        <div>
          <span>{children}</span>
        </div>
      </td>
    </tr>
  );
}

const cellClasses = (figure?: boolean, spare?: boolean) => classes(figure && 'figure', spare && 'spare') || undefined;
