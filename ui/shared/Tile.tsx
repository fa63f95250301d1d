import type { ComponentProps, ReactNode } from 'react';
import { classes } from './classes';
import { cssVariables } from './css-variables';
import { FitText } from './FitText';
import { type Marks, splitMarks } from './marks';

export function TileGrid({
  columns,
  tileHeight,
  className,
  style,
  ...div
}: ComponentProps<'div'> & { columns: number; tileHeight?: number }) {
  const sizes = cssVariables({ columns, 'tile-height': tileHeight && `${tileHeight}px` });
  return <div {...div} className={classes('tile-grid', className)} style={{ ...sizes, ...style }} />;
}

interface TileProps extends Marks, Omit<ComponentProps<'button'>, 'name'> {
  kind: 'fixture' | 'group' | 'palette' | 'view' | 'executor' | 'macro';
  number: number;
  name?: string;
  /** Colour of the fixture type or attribute family: a small tick before the name. */
  tick?: string;
  /** Place in the order of selection, from 1. */
  order?: number;
  /** The one that Highlight shows on the stage. */
  highlighted?: boolean;
  /** The light at its foot: `Lamp`, `Gel`, `Aim`, `Level`, `Preview`, or words. */
  children?: ReactNode;
}

/** Number, name, light: every tile reads in this order. */
export function Tile({ kind, number, name, tick, order, highlighted, className, children, ...props }: TileProps) {
  const [marks, button] = splitMarks(props);
  return (
    <button type="button" {...button} className={classes('tile', kind, marks, highlighted && 'highlighted', className)}>
      <span className="number">{number}</span>
      {order !== undefined && (
        <span className="order" role="img" aria-label={`Selection order ${order}`}>
          {order}
        </span>
      )}
      {name !== undefined && (
        <span className="tile-name">
          {tick && <i className="type-tick" style={cssVariables({ type: tick })} />}
          <FitText>{name}</FitText>
        </span>
      )}
      {children}
    </button>
  );
}

/** What the lamp really does: `colour` at full brightness, `level` 0 to 100. */
export function Lamp({ colour, level }: { colour: string; level: number }) {
  return <span className="lamp" style={cssVariables({ lamp: colour, level })} />;
}

/** A colour on offer. */
export function Gel({ colour }: { colour: string }) {
  return <span className="gel" style={cssVariables({ gel: colour })} />;
}

type Range = readonly [from: number, to: number];

/**
 * Where the lamps of a position palette point, in whole percents; anywhere for what it leaves as it is. There are figures
 * when it is one place for all.
 */
export function Aim({ pan, tilt }: { pan: Range | undefined; tilt: Range | undefined }) {
  const [[left, right], [top, bottom]] = [pan ?? [0, 100], tilt ?? [0, 100]];
  const isOnePlace = [pan, tilt].every((range) => !range || range[0] === range[1]);
  const figures = [pan && `P${left}`, tilt && `T${top}`].filter(Boolean).join(' ');
  return (
    <span
      className={classes('preview', 'aim', !(pan && tilt && isOnePlace) && 'mixed')}
      style={cssVariables({ left, right, top, bottom })}
    >
      {isOnePlace ? figures : 'Mixed'}
    </span>
  );
}

export function Level({ level }: { level: number }) {
  return (
    <span className="preview bar" style={cssVariables({ level })}>
      {Math.round(level)}%
    </span>
  );
}

/** A small picture in a dark well. */
export function Preview({ children }: { children: ReactNode }) {
  return <span className="preview">{children}</span>;
}
