/*
 * Draws the filters above the table and the bar that gives one value to all selected rows. The
 * filter choices come in as one object of values and setters, so only the typed number is kept
 * here. It leaves through onSet, by Enter or by the key, and stays in the field for the next
 * selection.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import { clampPercent } from '../../../domain/core/numbers';
import type { AttributeFamily } from '../../../domain/records/fixture-types';
import { DraftNumberField } from '../../fields';
import { Key, Select } from '../../shared';
import type { ValueFilters } from './use-value-filters';

interface ValueToolsProps {
  filters: ValueFilters;
  selectedCount: number;
  /** Gives the selected rows this value. */
  onSet(value: number): void;
  /**
   * Empties the selection; the filters and the typed number stay.
   */
  onClear(): void;
}

/** Which values are shown, and one value for all that are selected. */
export function ValueTools({ filters, selectedCount, onSet, onClear }: ValueToolsProps) {
  const [value, setValue] = useState<number>();
  // Number.isFinite is false for undefined, which is what the state starts with, so the key stays
  // off until there is a number.
  const canSet = selectedCount > 0 && Number.isFinite(value);
  // Tests canSet itself, since Enter gets here without passing the disabled key.
  const set = () => {
    if (canSet) onSet(clampPercent(value));
  };
  // The attribute filter is disabled while "all" is its sole option, as when no stored row is of
  // the chosen type.
  return (
    <div className="value-tools">
      <Select
        aria-label="Fixtures"
        isOneOfMany
        value={filters.owner}
        options={filters.owners}
        onChange={filters.setOwner}
      />
      <Select<AttributeFamily | 'all'>
        aria-label="Attribute type"
        value={filters.type}
        options={filters.types}
        onChange={filters.setType}
      />
      <Select
        aria-label="Attribute"
        disabled={filters.attributes.length <= 1}
        value={filters.attribute}
        options={filters.attributes}
        onChange={filters.setAttribute}
      />
      <div className="bulk">
        <b className={selectedCount === 0 ? 'none' : undefined}>{`${selectedCount} selected`}</b>
        <DraftNumberField
          aria-label="Value for selected attributes"
          min={0}
          max={100}
          placeholder="Value"
          value={value}
          onChange={setValue}
          onEnter={set}
        />
        <Key icon={Check} disabled={!canSet} onClick={set}>
          Set Value
        </Key>
        <Key look="quiet" onClick={onClear}>
          Clear
        </Key>
      </div>
    </div>
  );
}
