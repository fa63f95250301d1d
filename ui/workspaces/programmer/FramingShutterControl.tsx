import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { clampNumber } from '../../../domain/core/numbers';
import {
  buildFrame,
  type FramingItem,
  findBeamShapers,
  frameDegrees,
  sortAttributeControls,
} from '../../../domain/programmer/framing';
import { type MoveOptions, whenTyped } from '../../commands/programmer/attributes';
import { NumberField } from '../../fields';
import { classes, control, IconKey, Key } from '../../shared';
import { FineSlider } from './FineSlider';
import './framing.css';
import { FramingPreview } from './FramingPreview';

export interface FramingControl extends FramingItem {
  onChange(value: number, options?: MoveOptions): void;
  onReset(): void;
  onClear(): void;
}

export interface FramingChange {
  item: FramingControl;
  value: number;
  /** All fixtures get this very value: it chooses something. */
  isExact?: boolean;
}

interface FramingShutterControlProps {
  items: readonly FramingControl[];
  /** Another one, such as another selection, begins anew. */
  resetKey: string;
  onChangeMany(changes: readonly FramingChange[], options?: MoveOptions): void;
}

/** The blades that cut the beam, seen as they stand in the light. */
export function FramingShutterControl({ items, resetKey, onChangeMany }: FramingShutterControlProps) {
  const rows = sortAttributeControls(useBeamShapers(items, resetKey, onChangeMany));
  const frame = buildFrame(rows);
  return (
    <section
      className={classes('framing', rows.some(({ programmed }) => programmed) && 'programmed')}
      aria-label="Framing Shutters"
    >
      <header>
        <h3>Framing Shutters</h3>
        <p className="caption">{frame.rotation ? `Rot ${Math.round(frameDegrees(frame))}deg` : 'No rotation'}</p>
      </header>
      <FramingPreview frame={frame} onChange={onChangeMany} />
      <div className="framing-rows">
        {rows.map((row) => (
          <FramingRow key={row.id ?? row.attribute.key} {...row} />
        ))}
      </div>
    </section>
  );
}

/** A channel that chooses one of four shapers, and one that moves it, are four rows to the hand. */
function useBeamShapers(
  items: readonly FramingControl[],
  resetKey: string,
  onChangeMany: FramingShutterControlProps['onChangeMany'],
): readonly FramingControl[] {
  const found = findBeamShapers(items);
  const [moved, setMoved] = useState<ReadonlyMap<number, number>>(new Map());
  const position = found?.position;
  // Each shaper stays where it was moved last, which the lamp tells nobody.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another selection has other shapers
  useEffect(() => setMoved(new Map()), [resetKey, position?.attribute.key]);
  if (!found || !position) return items;
  const { selector, shapers } = found;
  const placesOf = (last: ReadonlyMap<number, number>) =>
    shapers.map((shaper) => [shaper.number, last.get(shaper.number) ?? position.value] as const);
  const rows = shapers.map(({ number, selectorValue, range }): FramingControl => {
    const name = `Beam shaper ${number}`;
    const change = (next: number, options?: MoveOptions) => {
      const value = clampNumber(next, range.min, range.max);
      setMoved((last) => new Map([...placesOf(last), [number, value]]));
      onChangeMany(
        [
          { item: selector, value: selectorValue, isExact: true },
          { item: position, value },
        ],
        options,
      );
    };
    return {
      ...position,
      id: `${position.attribute.key}:beam-shaper:${number}`,
      label: name,
      attribute: { ...position.attribute, name },
      range,
      value: moved.get(number) ?? position.value,
      mixed: !moved.has(number) && position.mixed,
      programmed: position.programmed || selector.programmed,
      onChange: change,
      onReset: () => change(position.attribute.defaultValue),
    };
  });
  return [...items.filter((item) => item !== selector && item !== position), ...rows];
}

function FramingRow({ attribute, label = attribute.name, value, mixed, range, programmed, ...row }: FramingControl) {
  const { key } = attribute;
  const target = (action: 'reset' | 'clear', text: string) => ({
    title: text,
    ...control(text, 'attribute:<key>:<action>', { key, action }),
  });
  return (
    <FineSlider
      value={value}
      min={range.min}
      max={range.max}
      programmed={programmed}
      label={`${label} value`}
      attributeKey={key}
      onDrag={row.onChange}
    >
      {({ slider, toggle, strip, shown }) => (
        <div className={classes('framing-row', programmed && 'programmed')}>
          <span title={label}>
            {label}
            {mixed && <small>Mixed</small>}
          </span>
          {slider}
          <NumberField
            value={Math.round(shown)}
            integer
            min={range.min}
            max={range.max}
            aria-label={`${label} exact value`}
            commitSame
            onCommit={(next) => row.onChange(next, whenTyped)}
          />
          {toggle}
          <Key look="quiet" {...target('reset', `Reset ${label}`)} onClick={row.onReset}>
            Reset
          </Key>
          <IconKey
            icon={X}
            look="quiet"
            label={`Clear ${label}`}
            disabled={!programmed}
            {...target('clear', `Clear ${label}`)}
            onClick={row.onClear}
          />
          {strip}
        </div>
      )}
    </FineSlider>
  );
}
