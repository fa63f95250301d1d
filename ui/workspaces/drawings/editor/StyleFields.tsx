/*
 * Lays out the fields for paint, line and arrowheads, and reports each edit as a partial style. It
 * keeps no state: what is shown comes from `style`, and an edit appears only once the parent
 * passes a new one. The tabs with pictures are built once when the module loads, from the same
 * arrow functions that the canvas draws with.
 */
import type { ReactNode } from 'react';
import {
  type ArrowShape,
  arrowheadPoints,
  arrowShapes,
  dashPattern,
  type LineStyle,
  lineStyles,
} from '../../../../domain/button-drawings/arrows';
import { capitalise } from '../../../../domain/core/text';
import { ColourField } from '../../../fields';
import { CheckBox, Choice, Slider } from '../../../shared';
import type { DrawingStyle } from './style';

interface StyleFieldsProps {
  style: DrawingStyle;
  /**
   * Pass only the fields that were touched. The canvas restyles the selected objects by the keys
   * it finds here, so a whole style would overwrite their other colours and widths too.
   */
  change(fields: Partial<DrawingStyle>): void;
}

/**
 * The Record type makes the compiler ask for a name as soon as another line style is added.
 */
const lineStyleNames: Record<LineStyle, string> = {
  solid: 'Solid',
  dashed: 'Dashed',
  'short-dash': 'Short dash',
  dotted: 'Dotted',
  'dash-dot': 'Dash-dot',
};

/** A choice that shows what it does. */
const pictured = <Id extends string>(ids: readonly Id[], name: (id: Id) => string, picture: (id: Id) => ReactNode) =>
  ids.map((id) => ({
    ...{ id, title: name(id), 'aria-label': name(id) },
    label: (
      <svg viewBox="-15 -13 30 26" aria-hidden="true">
        {picture(id)}
      </svg>
    ),
  }));

const lineTabs = pictured(
  lineStyles,
  (id) => lineStyleNames[id],
  (id) => <line x1={-12} x2={12} strokeDasharray={dashPattern(id, 2.5)?.join(' ')} />,
);
const shapeTabs = pictured<ArrowShape>(arrowShapes, capitalise, (id) => (
  <polygon
    points={arrowheadPoints(id, 20)
      .map(({ x, y }) => `${x},${y}`)
      .join(' ')}
  />
));

/**
 * The names are keys of DrawingStyle, and `as const` keeps them literal, so that style[colour] and
 * style[transparent] have their exact types. Ticking Transparent disables the colour but leaves
 * its value in the style, so it is back when the tick is removed.
 */
const paints = [
  { title: 'Fill', colour: 'fill', transparent: 'isFillTransparent' },
  { title: 'Line', colour: 'stroke', transparent: 'isStrokeTransparent' },
] as const;

/** How the next object is drawn. What is selected changes at once. */
export function StyleFields({ style, change }: StyleFieldsProps) {
  return (
    <>
      {paints.map(({ title, colour, transparent }) => (
        <div key={colour} className="drawing-paint">
          <h3>{title}</h3>
          <ColourField
            title={`${title} colour`}
            value={style[colour]}
            commitWhilePicking
            disabled={style[transparent]}
            onCommit={(next) => change({ [colour]: next })}
          />
          <CheckBox
            label="Transparent"
            checked={style[transparent]}
            onChange={(next) => change({ [transparent]: next })}
          />
        </div>
      ))}
      <div>
        <Pixels
          label="Width"
          min={1}
          max={30}
          value={style.strokeWidth}
          onChange={(strokeWidth) => change({ strokeWidth })}
        />
        <Choice
          label="Line style"
          className="pictures"
          tabs={lineTabs}
          active={style.lineStyle}
          onSelect={(lineStyle) => change({ lineStyle })}
        />
      </div>
      <div className="drawing-arrowheads">
        <h3>Arrowheads</h3>
        <Pixels
          label="Arrow size"
          min={4}
          max={120}
          value={style.arrowSize}
          onChange={(arrowSize) => change({ arrowSize })}
        />
        <Choice
          label="Shape"
          className="pictures"
          tabs={shapeTabs}
          active={style.arrowShape}
          onSelect={(arrowShape) => change({ arrowShape })}
        />
        <div>
          <CheckBox label="Start" checked={style.start} onChange={(start) => change({ start })} />
          <CheckBox label="End" checked={style.end} onChange={(end) => change({ end })} />
        </div>
      </div>
    </>
  );
}

/**
 * What isn't taken out by name, here min, max and onChange, goes on to the slider.
 */
interface PixelsProps {
  label: string;
  min: number;
  max: number;
  value: number;
  onChange(value: number): void;
}

/**
 * Only the number in the label is rounded; the slider gets the value as it is. An arrow size read
 * from a drawing can be 13.6, for instance, and then reads 14.
 */
const Pixels = ({ label, value, ...slider }: PixelsProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the slider is the control
  <label className="drawing-measure">
    <span>{label}</span>
    <b>
      {Math.round(value)}
      <small>px</small>
    </b>
    <Slider {...slider} value={value} step={1} />
  </label>
);
