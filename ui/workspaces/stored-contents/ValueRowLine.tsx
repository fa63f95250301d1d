import { X } from 'lucide-react';
import { memo } from 'react';
import { changeRow, changeRowTime, type ValueRow, type ValueTime } from '../../../domain/cues/value-rows';
import type { ValueTarget } from '../../../domain/cues/value-targets';
import { attributeFamilyLabels } from '../../../domain/fixtures/attributes';
import type { AttributeFamily } from '../../../domain/fixtures/records';
import { NumberField, OptionalNumberField } from '../../fields';
import { Cell, CheckBox, cssVariables, IconKey, Row, Select } from '../../shared';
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
  const { id, attribute, value } = row;
  const { number, label, groups } = target;
  const name = `${label} ${attribute}`;
  return (
    <Row selected={selected} data-place={place} className={begins ? 'begins' : 'again'}>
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
      <AttributeCell id={id} label={label} attribute={attribute} attributes={attributes} onChange={onChange} />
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
      {showTiming && <TimeCells id={id} name={name} timing={row.timing} onChange={onChange} />}
      <Cell>
        <IconKey icon={X} look="quiet" label="Remove attribute" onClick={() => onChange(id, () => undefined)} />
      </Cell>
    </Row>
  );
});

interface AttributeCellProps extends Pick<ValueRow, 'id' | 'attribute'> {
  label: string;
  attributes: readonly SelectOption<string>[];
  onChange: ChangeRow;
}

/** Memoised like the times: choosing ten thousand rows, or giving them a value, does not touch them. */
const AttributeCell = memo(function AttributeCell({ id, label, attribute, attributes, onChange }: AttributeCellProps) {
  // A value may be for something that no type of the show has any more.
  const isKnown = attributes.some((option) => option.value === attribute);
  return (
    <Cell>
      <Select
        aria-label={`${label} attribute`}
        isOneOfMany
        value={attribute}
        options={isKnown ? attributes : [attributeOption(attribute), ...attributes]}
        onChange={(next) => onChange(id, (row) => changeRow(row, { attribute: next }))}
      />
    </Cell>
  );
});

interface TimeCellsProps extends Pick<ValueRow, 'id' | 'timing'> {
  name: string;
  onChange: ChangeRow;
}

const TimeCells = memo(function TimeCells({ id, name, timing, onChange }: TimeCellsProps) {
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
