import { X } from 'lucide-react';
import { type FocusEvent, type MouseEvent, memo, useState } from 'react';
import { flushSync } from 'react-dom';
import { changeRow, changeRowTime, type ValueRow, type ValueTime } from '../../../domain/cues/value-rows';
import type { ValueTarget } from '../../../domain/cues/value-targets';
import { resolvePaletteValue } from '../../../domain/engine/palette-values';
import { attributeFamilyLabels } from '../../../domain/fixtures/attributes';
import type { AttributeFamily } from '../../../domain/records/fixture-types';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { NumberField, OptionalNumberField } from '../../fields';
import { Cell, CheckBox, classes, cssVariables, IconKey, Row, Select } from '../../shared';
import { formatDecimal } from '../../shared/format';
import type { SelectOption } from '../../shared/Select';
import { attributeFamilyColour } from '../../shared/tables/attributes';
import { attributeOption } from './use-value-targets';
import { ValueSource } from './ValueSource';

/** Without an answer the row goes. */
export type ChangeRow = (id: string, change: (row: ValueRow) => ValueRow | undefined) => void;

interface ValueRowLineProps {
  /** Among the rows of the table. */
  place: number;
  row: ValueRow;
  target: ValueTarget;
  bank: AttributeFamily | undefined;
  /** The first row of its fixture. */
  begins: boolean;
  attributes: readonly SelectOption<string>[];
  selected: boolean;
  showTiming: boolean;
  showSource: boolean;
  onChange: ChangeRow;
  onSelect(id: string, isSelected: boolean): void;
}

/** What a value goes by that has no time of its own. */
const times: readonly { time: ValueTime; label: string; inherited: string }[] = [
  { time: 'fadeTime', label: 'fade in', inherited: 'Cue' },
  { time: 'fadeOutTime', label: 'fade out', inherited: 'Fade in' },
  { time: 'delayTime', label: 'delay in', inherited: 'Cue' },
  { time: 'delayOutTime', label: 'delay out', inherited: 'Cue' },
];

/** Memoised: thousands of values scroll by, and an edit changes one. */
export const ValueRowLine = memo(function ValueRowLine({
  place,
  row,
  target,
  bank,
  begins,
  attributes,
  selected,
  showTiming,
  showSource,
  onChange,
  onSelect,
}: ValueRowLineProps) {
  const { id, attribute } = row;
  const app = useApp();
  const value = useSlice(app.show, ({ show }) => resolvePaletteValue(show, row.fixtureId, attribute, row));
  const { number, label, groups } = target;
  const name = `${label} ${attributeOption(attribute, attributes).label}`;
  const [isMet, meeting] = useMeeting();
  return (
    <Row {...meeting} selected={selected} data-place={place} className={begins ? 'begins' : 'again'}>
      <Cell>
        <CheckBox
          aria-label={`Select ${name}`}
          checked={selected}
          onChange={(isSelected) => onSelect(id, isSelected)}
        />
      </Cell>
      <Cell className="target" title={label}>
        <b>{number}</b>
        {label.slice(number.length)}
      </Cell>
      <Cell className="words value-groups">{groups.map((group) => group.name).join(', ') || '-'}</Cell>
      <AttributeCell
        id={id}
        label={label}
        attribute={attribute}
        attributes={attributes}
        isMet={isMet}
        onChange={onChange}
      />
      <Cell className="words value-type" style={bank && cssVariables({ family: attributeFamilyColour(bank) })}>
        {bank ? attributeFamilyLabels[bank] : 'Other'}
      </Cell>
      <Cell figure className="level" style={cssVariables({ value })}>
        <NumberField
          aria-label={`${name} value`}
          min={0}
          max={100}
          value={value}
          onCommit={(next) => onChange(id, (last) => changeRow(last, { value: next }))}
        />
      </Cell>
      {showSource && <ValueSource paletteId={row.paletteId} />}
      {showTiming && <TimeCells id={id} name={name} timing={row.timing} isMet={isMet} onChange={onChange} />}
      <Cell>
        <IconKey icon={X} look="quiet" label="Remove attribute" onClick={() => onChange(id, () => undefined)} />
      </Cell>
    </Row>
  );
});

/**
 * Whether a hand is near a row: the pointer over it, or the focus in it, which comes in through its first or its last
 * control. Until then most of its fields are words, because fields are what the page works at while thousands scroll by.
 */
function useMeeting() {
  const [isMet, setMet] = useState(false);
  return [
    isMet,
    {
      // At once: the press may come right behind.
      onMouseEnter: () => flushSync(() => setMet(true)),
      onMouseLeave: ({ currentTarget }: MouseEvent) => setMet(currentTarget.contains(document.activeElement)),
      onFocus: () => setMet(true),
      onBlur: ({ currentTarget, relatedTarget }: FocusEvent) =>
        setMet(currentTarget.matches(':hover') || currentTarget.contains(relatedTarget)),
    },
  ] as const;
}

interface AttributeCellProps extends Pick<ValueRow, 'id' | 'attribute'> {
  label: string;
  isMet: boolean;
  attributes: readonly SelectOption<string>[];
  onChange: ChangeRow;
}

/** Letters in the column of attributes. Only longer names are cut off, which costs the page. */
const SURE_TO_FIT = 12;

/** Memoised like the times: choosing ten thousand rows, or giving them a value, does not touch them. */
const AttributeCell = memo(function AttributeCell({
  id,
  label,
  attribute,
  attributes,
  isMet,
  onChange,
}: AttributeCellProps) {
  const option = attributeOption(attribute, attributes);
  if (!isMet) {
    return <Cell className={classes('at-rest', option.label.length > SURE_TO_FIT && 'long')}>{option.label}</Cell>;
  }
  return (
    <Cell>
      <Select
        aria-label={`${label} attribute`}
        isOneOfMany
        value={attribute}
        options={attributes.includes(option) ? attributes : [option, ...attributes]}
        onChange={(next) => onChange(id, (row) => changeRow(row, { attribute: next }))}
      />
    </Cell>
  );
});

interface TimeCellsProps extends Pick<ValueRow, 'id' | 'timing'> {
  name: string;
  isMet: boolean;
  onChange: ChangeRow;
}

const TimeCells = memo(function TimeCells({ id, name, timing, isMet, onChange }: TimeCellsProps) {
  if (!isMet) {
    return times.map(({ time, inherited }) => (
      <Cell key={time} figure className={classes('at-rest', timing?.[time] === undefined && 'inherited')}>
        {timing?.[time] === undefined ? inherited : formatDecimal(timing[time])}
      </Cell>
    ));
  }
  return times.map(({ time, label, inherited }) => (
    <Cell key={time} figure>
      <OptionalNumberField
        aria-label={`${name} ${label}`}
        min={0}
        placeholder={inherited}
        value={timing?.[time]}
        onCommit={(seconds) => onChange(id, (row) => changeRowTime(row, time, seconds))}
      />
    </Cell>
  ));
});
