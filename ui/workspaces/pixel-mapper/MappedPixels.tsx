import { useVirtualizer } from '@tanstack/react-virtual';
import { CaretsToAxisDashedHorizontal, CaretsToAxisDashedVertical, Copy, Trash2 } from 'lucide-react';
import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { CellShape } from '../../../domain/pixel-mapper/arrange';
import { percentToPixel, pixelToPercent } from '../../../domain/pixel-mapper/placement';
import type { PixelMapperCell, PixelMapperLayout } from '../../../domain/records/pixel-mapper';
import { byId, fixturePersonality } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { duplicateCell, editCell, editSelectedCells, removeCell } from '../../commands/pixel-mapper/cells';
import { NumberField } from '../../fields';
import { CheckBox, classes, Icon, IconKey, rowHeight, Select } from '../../shared';
import { scrollOverFields, withFocusedRow } from '../../shared/RowsInSight';
import { batchReference } from './batch';
import { LayoutFields } from './LayoutFields';
import './mapped-pixels.css';
import { type CellChoice, pressKeys } from './use-cell-selection';

const rowGap = 3;

interface MappedPixelsProps {
  choice: CellChoice;
  /** With the fields of the layout itself. */
  hasLayoutFields: boolean;
}

/** Every cell of the layout, with its place and shape as numbers. */
export function MappedPixels({ choice, hasLayoutFields }: MappedPixelsProps) {
  const { layout, ids } = choice;
  const [region, setRegion] = useState<HTMLElement | null>(null);
  const top = useRef<HTMLDivElement>(null);
  const [topHeight, setTopHeight] = useState(0);
  useLayoutEffect(() => setTopHeight(top.current?.offsetHeight ?? 0));
  useEffect(() => scrollOverFields(region), [region]);

  const rows = useVirtualizer({
    count: layout.cells.length,
    getScrollElement: () => region,
    estimateSize: () => 2 * rowHeight() - 4,
    gap: rowGap,
    paddingStart: topHeight,
    scrollPaddingStart: topHeight,
    scrollPaddingEnd: rowGap + 32,
    overscan: 4,
    rangeExtractor: (range) => withFocusedRow(range, region),
  });

  // A press in the list itself leaves the list where it is.
  const pressedHere = useRef(false);
  const first = layout.cells.findIndex(({ id }) => ids.has(id));
  // biome-ignore lint/correctness/useExhaustiveDependencies: another selection, not other cells
  useEffect(() => {
    if (first >= 0 && !pressedHere.current) rows.scrollToIndex(first);
    pressedHere.current = false;
  }, [ids]);
  const press = (cell: PixelMapperCell, event: MouseEvent) => {
    if (event.target instanceof Element && event.target.closest('input, select, .key')) return;
    pressedHere.current = true;
    const keys = pressKeys(event);
    // A finger has no Control key: each touch adds a row or takes it away.
    const isTouch = (event.nativeEvent as globalThis.PointerEvent).pointerType === 'touch';
    choice.step(cell.id, isTouch ? { ...keys, toggles: true } : keys);
  };

  return (
    <section className="pixel-cells" aria-label="Mapped Pixels">
      {hasLayoutFields && <LayoutFields layout={layout} />}
      <header>
        <h3>Mapped Pixels</h3>
        <span className="caption">{layout.cells.length}</span>
      </header>
      <div className="cell-rows goes-on" ref={setRegion}>
        <div className="top" ref={top}>
          <Headings />
          <Batch choice={choice} />
        </div>
        <div className="rows" style={{ height: rows.getTotalSize() - topHeight }}>
          {rows.getVirtualItems().map(({ index, start, size }) => {
            const cell = layout.cells[index];
            return (
              cell && (
                // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: its name is the key that does the same
                <div
                  key={cell.id}
                  data-place={index}
                  className={classes('cell-row', ids.has(cell.id) && 'selected')}
                  style={{ top: start - topHeight, height: size }}
                  onClick={(event) => press(cell, event)}
                >
                  <CellRow layout={layout} cell={cell} isSelected={ids.has(cell.id)} />
                </div>
              )
            );
          })}
        </div>
      </div>
    </section>
  );
}

function Headings() {
  return (
    <div className="cell-columns headings" aria-hidden="true">
      {['X %', 'Y %', 'Rot', 'Scale X', 'Scale Y'].map((heading) => (
        <span key={heading}>{heading}</span>
      ))}
      <span title="Mirror X">
        <Icon of={CaretsToAxisDashedVertical} small />
        <b>Mirror X</b>
      </span>
      <span title="Mirror Y">
        <Icon of={CaretsToAxisDashedHorizontal} small />
        <b>Mirror Y</b>
      </span>
    </div>
  );
}

/** What all selected cells take at once. It keeps its place, so that no row moves when a second cell is selected. */
function Batch({ choice }: { choice: CellChoice }) {
  const app = useApp();
  const { layout, cells, mode } = choice;
  if (cells.length < 2) {
    return (
      <div className="cell-batch empty">
        <p className="caption">Select several cells to edit them together.</p>
      </div>
    );
  }
  const { shape, mixed } = batchReference(layout, cells, mode);
  return (
    <div className="cell-batch">
      <p>
        <b>{`Edit ${cells.length} selected pixels`}</b>
      </p>
      <p className="caption">Entering a value applies it to all selected pixels.</p>
      <ShapeFields
        layout={layout}
        shape={shape}
        mixed={mixed}
        onChange={(fields) => editSelectedCells(app, choice, fields)}
      />
    </div>
  );
}

function CellRow({
  layout,
  cell,
  isSelected,
}: {
  layout: PixelMapperLayout;
  cell: PixelMapperCell;
  isSelected: boolean;
}) {
  const app = useApp();
  const fixture = useSlice(app.show, ({ show }) => byId(show.fixtures).get(cell.fixtureId));
  const segments = useSlice(app.show, ({ show }) => fixture && fixturePersonality(show, fixture).segments) ?? [];
  const names = segments.length > 0 ? segments.map(({ name }) => name) : ['Fixture'];
  const change = (fields: Partial<PixelMapperCell>) => editCell(app, layout.id, cell.id, fields);
  return (
    <>
      <div className="head">
        <button type="button" aria-pressed={isSelected}>
          {fixture ? fixtureDisplayLabel(fixture) : 'Missing fixture'}
        </button>
        <Select
          aria-label="Segment"
          value={String(cell.segment)}
          options={['Whole', ...names].map((label, place) => ({ value: String(place - 1), label }))}
          onChange={(segment) => change({ segment: Number(segment) })}
        />
        <IconKey icon={Copy} look="quiet" label="Duplicate pixel" onClick={() => duplicateCell(app, layout.id, cell)} />
        <IconKey icon={Trash2} look="quiet" label="Remove pixel" onClick={() => removeCell(app, layout.id, cell.id)} />
      </div>
      <ShapeFields layout={layout} shape={cell} onChange={change} />
    </>
  );
}

interface ShapeFieldsProps {
  layout: PixelMapperLayout;
  shape: CellShape;
  /** Fields in which the cells behind it differ. */
  mixed?: ReadonlySet<keyof CellShape>;
  onChange(fields: CellShape): void;
}

/** In the columns of the headings. */
function ShapeFields({ layout, shape, mixed, onChange }: ShapeFieldsProps) {
  const look = (key: keyof CellShape) => classes('input', mixed?.has(key) && 'mixed');
  const place = (key: 'x' | 'y', label: string, size: number) => (
    <NumberField
      aria-label={label}
      className={look(key)}
      min={0}
      max={100}
      step={0.01}
      value={pixelToPercent(shape[key] ?? 0, size)}
      onCommit={(percent) => onChange({ [key]: percentToPixel(percent, size) })}
    />
  );
  const scale = (key: 'scaleX' | 'scaleY', label: string) => (
    <NumberField
      aria-label={label}
      className={look(key)}
      min={0.05}
      step={0.05}
      value={shape[key] ?? 1}
      onCommit={(value) => onChange({ [key]: value })}
    />
  );
  const mirror = (key: 'mirrorX' | 'mirrorY', label: string) => (
    <CheckBox
      aria-label={label}
      checked={shape[key] === true}
      some={mixed?.has(key)}
      onChange={(value) => onChange({ [key]: value })}
    />
  );
  return (
    <div className="cell-columns">
      {place('x', 'X %', layout.width)}
      {place('y', 'Y %', layout.height)}
      <NumberField
        aria-label="Rot"
        className={look('rotation')}
        value={shape.rotation ?? 0}
        onCommit={(rotation) => onChange({ rotation })}
      />
      {scale('scaleX', 'Scale X')}
      {scale('scaleY', 'Scale Y')}
      {mirror('mirrorX', 'Mirror X')}
      {mirror('mirrorY', 'Mirror Y')}
    </div>
  );
}
