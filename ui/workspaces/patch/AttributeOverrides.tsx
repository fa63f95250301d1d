import { X } from 'lucide-react';
import {
  type AttributeOverride,
  createOverride,
  type LiveValue,
  type OverridesDraft,
} from '../../../domain/patch/edit-fixture';
import type { Attribute } from '../../../domain/records/fixture-types';
import type { OptionCurve } from '../../../domain/records/patch';
import { NumberField } from '../../fields';
import { Cell, CheckBox, IconKey, Row, Select, Table } from '../../shared';

export const curves: readonly { value: OptionCurve; label: string }[] = [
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
  { heading: '', width: 44 },
];

interface AttributeOverridesProps {
  draft: OverridesDraft;
  /** Those that can be listed. */
  attributes: readonly Attribute[];
  live: LiveValue;
  change(draft: OverridesDraft): void;
}

/** What single attributes do otherwise than their type says. */
export function AttributeOverrides({ draft, attributes, live, change }: AttributeOverridesProps) {
  const { overridden, overrides } = draft;
  const free = attributes.filter(({ key }) => !overridden.includes(key));
  const listed = overridden.flatMap((key) => attributes.find((attribute) => attribute.key === key) ?? []);
  const add = (key: string) => {
    const attribute = free.find((candidate) => candidate.key === key);
    if (!attribute) return;
    const override = overrides[key] ?? createOverride(attribute, live);
    change({ overridden: [...overridden, key], overrides: { ...overrides, [key]: override } });
  };
  return (
    <>
      <Select<string>
        aria-label="Add attribute"
        className="add-override"
        value=""
        options={[
          { value: '', label: 'Choose an attribute…' },
          ...free.map(({ key, name }) => ({ value: key, label: name })),
        ]}
        onChange={add}
      />
      <Table label="Attribute overrides" columns={columns} className="form-table">
        {listed.map((attribute) => {
          const { key } = attribute;
          const override = overrides[key] ?? createOverride(attribute, live);
          return (
            <OverrideRow
              key={key}
              attribute={attribute}
              override={override}
              change={(fields) =>
                change({ overridden, overrides: { ...overrides, [key]: { ...override, ...fields } } })
              }
              remove={() => change({ overridden: overridden.filter((other) => other !== key), overrides })}
            />
          );
        })}
      </Table>
      {overridden.length === 0 && (
        <p className="caption">Add an attribute to configure its patched-fixture overrides.</p>
      )}
    </>
  );
}

interface OverrideRowProps {
  attribute: Attribute;
  override: AttributeOverride;
  change(fields: Partial<AttributeOverride>): void;
  remove(): void;
}

function OverrideRow({ attribute, override, change, remove }: OverrideRowProps) {
  const { name, min, max } = attribute;
  const { value, lowerLimit = min, upperLimit = max, offset = 0, curve = 'linear', invert, frozen } = override;
  return (
    <Row>
      <Cell className="words">{name}</Cell>
      <Cell figure>
        <NumberField
          aria-label={`Value of ${name}`}
          value={value}
          min={min}
          max={max}
          step="any"
          onCommit={(next) => change({ value: next })}
        />
      </Cell>
      <Cell figure>
        <NumberField
          aria-label={`Lower limit of ${name}`}
          value={lowerLimit}
          step="any"
          onCommit={(next) => change({ lowerLimit: next })}
        />
      </Cell>
      <Cell figure>
        <NumberField
          aria-label={`Upper limit of ${name}`}
          value={upperLimit}
          step="any"
          onCommit={(next) => change({ upperLimit: next })}
        />
      </Cell>
      <Cell figure>
        <NumberField
          aria-label={`Offset of ${name}`}
          value={offset}
          step="any"
          onCommit={(next) => change({ offset: next })}
        />
      </Cell>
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
      <Cell>
        <IconKey icon={X} look="quiet" label={`Remove ${name}`} onClick={remove} />
      </Cell>
    </Row>
  );
}
