import { ArrowLeftToLine, ArrowRightToLine, X } from 'lucide-react';
import type { ReactNode } from 'react';
import type { Attribute } from '../../../domain/records/fixture-types';
import { useApp } from '../../app/context';
import { clearAttribute, spreadHint, whenTyped } from '../../commands/programmer/attributes';
import { NumberField } from '../../fields';
import { classes, control, IconKey, Key } from '../../shared';
import { formatTenths } from '../../shared/format';
import { FineSlider } from './FineSlider';
import type { FanState } from './use-fan';
import type { DragChange } from './use-steady-change';

interface AttributeFrameProps {
  attribute: Attribute;
  value: number;
  min: number;
  max: number;
  programmed: boolean;
  /** Of all attributes on its channel, this one drives it. */
  active?: boolean;
  isMixed: boolean;
  /** What the value belongs to: the attribute, or one function of its channel. */
  label: string;
  /** The names of the slider and of the field. */
  valueLabel?: string;
  exactLabel?: string;
  /** It spreads the fixtures around the value. */
  fan?: FanState;
  /** Moves what lies between the fixtures along. */
  onMove: DragChange;
  /** Gives all of them the same value. */
  onSet(value: number): void;
  onReset(): void;
  /** Takes the value back; without it, from the programmer. */
  onClear?(): void;
  /** Beside the name. */
  keys?: ReactNode;
  /** Between the name and the slider. */
  choice?: ReactNode;
  /** Below the slider. */
  children?: ReactNode;
}

/** The control of one attribute: its name and keys, its value as a figure, and its value as a slider. */
export function AttributeFrame(props: AttributeFrameProps) {
  const { attribute, value, min, max, programmed, active, isMixed, label, fan, onMove, onSet, onReset } = props;
  const { valueLabel = `${label} value`, exactLabel = `${label} exact value`, keys, choice, children } = props;
  const app = useApp();
  const { key, name } = attribute;
  const { onClear = () => clearAttribute(app, key) } = props;
  const target = (action: 'clear' | 'min' | 'max' | 'reset', text: string) =>
    control(text, 'attribute:<key>:<action>', { key, action });
  return (
    <FineSlider
      value={value}
      min={min}
      max={max}
      programmed={programmed}
      label={valueLabel}
      attributeKey={key}
      onDrag={onMove}
    >
      {({ slider, toggle, strip, shown: dragged }) => (
        <section className={classes('attribute', programmed && 'programmed', active && 'active')} aria-label={name}>
          <div className="attribute-head">
            <h3 title={active ? `${name} drives the channel that it shares with others` : undefined}>
              {name}
              {(fan || isMixed) && <small>{fan ? describeFan(fan) : 'Mixed'}</small>}
            </h3>
            {toggle}
            {keys}
            <Key look="quiet" title={`Reset ${name}`} {...target('reset', `Reset ${name}`)} onClick={onReset}>
              Reset
            </Key>
            <IconKey
              icon={X}
              look="quiet"
              label={props.onClear ? `Clear ${name}` : `Clear ${name} from selected fixtures`}
              disabled={!programmed}
              {...target('clear', `Clear ${name}`)}
              onClick={onClear}
            />
            <NumberField
              value={dragged}
              min={min}
              max={max}
              step="any"
              format={formatTenths}
              aria-label={exactLabel}
              title={isMixed && !fan ? spreadHint(name) : undefined}
              {...control(exactLabel, 'attribute:<key>:value', { key })}
              data-midi-fan-driver={fan?.value}
              commitSame
              onCommit={(next) => onMove(next, whenTyped)}
            />
          </div>
          {choice}
          <div className="attribute-slide">
            <IconKey
              icon={ArrowLeftToLine}
              label={`${label} minimum`}
              {...target('min', `${label} minimum`)}
              onClick={() => onSet(min)}
            />
            {slider}
            <IconKey
              icon={ArrowRightToLine}
              label={`${label} maximum`}
              {...target('max', `${label} maximum`)}
              onClick={() => onSet(max)}
            />
          </div>
          {strip}
          {children}
        </section>
      )}
    </FineSlider>
  );
}

/** The figure beside it is none that all of them have. */
function describeFan({ lowest, highest }: FanState): string {
  const [from, to] = [formatTenths(lowest), formatTenths(highest)];
  return from === to ? 'Fan' : `Fan ${from}–${to}`;
}
