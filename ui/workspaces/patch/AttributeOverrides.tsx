import { X } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import {
  type AttributeOverride,
  createOverride,
  type LiveValue,
  type OverridesDraft,
} from '../../../domain/patch/edit-fixture';
import type { Attribute } from '../../../domain/records/fixture-types';
import type { OptionCurve } from '../../../domain/records/patch';
import { NumberField } from '../../fields';
import { Cell, CheckBox, IconKey, Key, Row, Select, Table } from '../../shared';

const curves: readonly { value: OptionCurve; label: string }[] = [
  { value: 'linear', label: 'Linear' },
  { value: 'ease-in', label: 'Ease in' },
  { value: 'ease-out', label: 'Ease out' },
  { value: 'ease-in-out', label: 'Ease in/out' },
];

const columns = [
  { heading: 'Attribute' },
  ...['Value', 'Lower', 'Upper', 'Offset'].map((heading) => ({ heading, figure: true, width: '12%' })),
  { heading: 'Curve', width: 116 },
  { heading: 'Invert', width: 56 },
  { heading: 'Freeze', width: 56 },
];

interface DraftProps {
  draft: OverridesDraft;
  change(fields: Partial<OverridesDraft>): void;
}

/** What the whole lamp does otherwise than its type says. */
export function LampOverrides({ draft, change }: DraftProps) {
  return (
    <>
      <CheckBox
        label="Swap Pan/Tilt where both attributes are available"
        checked={draft.swapPanTilt}
        onChange={(swapPanTilt) => change({ swapPanTilt })}
      />
      <CheckBox
        label="Freeze whole fixture"
        checked={draft.fixtureFrozen}
        onChange={(fixtureFrozen) => change({ fixtureFrozen })}
      />
    </>
  );
}

interface AttributesProps extends DraftProps {
  /** Those that can be listed. */
  attributes: readonly Attribute[];
  live: LiveValue;
}

export function AddAttribute({
  draft: { overridden, overrides },
  attributes,
  live,
  change,
  ...select
}: AttributesProps & ComponentProps<'select'>) {
  const free = attributes.filter(({ key }) => !overridden.includes(key));
  const add = (key: string) => {
    const attribute = free.find((candidate) => candidate.key === key);
    if (!attribute) return;
    const override = overrides[key] ?? createOverride(attribute, live);
    change({ overridden: [...overridden, key], overrides: { ...overrides, [key]: override } });
  };
  return (
    // Not a `Select`, whose arrow keys would add one attribute after the other.
    <select {...select} value="" onChange={(event) => add(event.currentTarget.value)}>
      <option value="">Choose an attribute…</option>
      {free.map(({ key, name }) => (
        <option key={key} value={key}>
          {name}
        </option>
      ))}
    </select>
  );
}

interface AttributeOverridesProps extends AttributesProps {
  /** Accessible name. */
  label: string;
  /** There is room for keys with words. */
  isWide?: boolean;
}

/** What single attributes do otherwise than their type says. */
export function AttributeOverrides({ label, draft, attributes, live, change, isWide }: AttributeOverridesProps) {
  const { overridden, overrides } = draft;
  const listed = overridden.flatMap((key) => attributes.find((attribute) => attribute.key === key) ?? []);
  return (
    <Table label={label} columns={[...columns, { heading: '', width: isWide ? 92 : 44 }]} className="form-table">
      {listed.map((attribute) => {
        const { key, name } = attribute;
        const override = overrides[key] ?? createOverride(attribute, live);
        const remove = () => change({ overridden: overridden.filter((other) => other !== key) });
        return (
          <OverrideRow
            key={key}
            attribute={attribute}
            override={override}
            change={(fields) => change({ overrides: { ...overrides, [key]: { ...override, ...fields } } })}
          >
            {isWide ? (
              <Key look="quiet" onClick={remove}>
                Remove
              </Key>
            ) : (
              <IconKey icon={X} look="quiet" label={`Remove ${name}`} onClick={remove} />
            )}
          </OverrideRow>
        );
      })}
    </Table>
  );
}

interface OverrideRowProps {
  attribute: Attribute;
  override: AttributeOverride;
  change(fields: Partial<AttributeOverride>): void;
  /** The key at its end. */
  children: ReactNode;
}

function OverrideRow({ attribute: { name, min, max }, override, change, children }: OverrideRowProps) {
  const { value, lowerLimit = min, upperLimit = max, offset = 0, curve = 'linear', invert, frozen } = override;
  const number = (label: string, shown: number, onCommit: (value: number) => void, limits?: object) => (
    <Cell figure>
      <NumberField {...limits} aria-label={`${label} of ${name}`} value={shown} step="any" onCommit={onCommit} />
    </Cell>
  );
  return (
    <Row>
      <Cell className="words">{name}</Cell>
      {number('Value', value, (next) => change({ value: next }), { min, max })}
      {number('Lower limit', lowerLimit, (next) => change({ lowerLimit: next }))}
      {number('Upper limit', upperLimit, (next) => change({ upperLimit: next }))}
      {number('Offset', offset, (next) => change({ offset: next }))}
      <Cell>
        <Select
          aria-label={`Curve of ${name}`}
          value={curve}
          options={curves}
          onChange={(next) => change({ curve: next })}
        />
      </Cell>
      <Cell>
        <CheckBox aria-label={`Invert ${name}`} checked={invert === true} onChange={(on) => change({ invert: on })} />
      </Cell>
      <Cell>
        <CheckBox aria-label={`Freeze ${name}`} checked={frozen === true} onChange={(on) => change({ frozen: on })} />
      </Cell>
      <Cell>{children}</Cell>
    </Row>
  );
}
