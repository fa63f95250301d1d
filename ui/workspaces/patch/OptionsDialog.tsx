import { type FormEvent, useState } from 'react';
import { counted } from '../../../domain/core/text';
import { type AttributeOverride, createOverride } from '../../../domain/patch/edit-fixture';
import { type FixtureOptionsForm, firstLiveValue } from '../../../domain/patch/edit-options';
import { useApp } from '../../app/context';
import { liveValue, openFixtureOptions, saveFixtureOptions } from '../../commands/patch/options';
import { NumberField } from '../../fields';
import { Cell, CheckBox, type Column, Field, ItemEditorDialog, Key, Row, Select, Table } from '../../shared';
import { curves } from './AttributeOverrides';
import { FixtureList, useFixtures } from './FixtureList';

interface OptionsDialogProps {
  fixtureIds: readonly string[];
  onClose(): void;
}

/** Hung upside down, too bright, broken: what fixtures do otherwise than their type says. */
export function OptionsDialog({ fixtureIds, onClose }: OptionsDialogProps) {
  const app = useApp();
  const [form, setForm] = useState(() => openFixtureOptions(app, fixtureIds));
  const fixtures = useFixtures(form.fixtureIds);
  const { attributes, keys, records, swapPanTilt, freezeFixture } = form;
  const change = (fields: Partial<FixtureOptionsForm>) => setForm((before) => ({ ...before, ...fields }));

  const attributeOf = (key: string) => attributes.find((attribute) => attribute.key === key);
  const add = (key: string) => {
    const attribute = attributeOf(key);
    if (!attribute) return;
    const record =
      records[key] ?? createOverride(attribute, (shown) => firstLiveValue(form.fixtureIds, shown, liveValue(app)));
    change({ keys: [...keys, key], records: { ...records, [key]: record } });
  };
  const submit = (event: FormEvent) => {
    event.preventDefault();
    saveFixtureOptions(app, form);
    onClose();
  };
  return (
    <ItemEditorDialog
      title="Edit Fixture Options"
      subtitle={`${counted(fixtures.length, 'fixture')} selected`}
      className="options-dialog"
      submitLabel="Save Options"
      noValidate
      onClose={onClose}
      onSubmit={submit}
    >
      <FixtureList label="Selected fixtures" fixtures={fixtures} />
      <div className="options-switches">
        <CheckBox
          label="Swap Pan/Tilt where both attributes are available"
          checked={swapPanTilt}
          onChange={(checked) => change({ swapPanTilt: checked })}
        />
        <CheckBox
          label="Freeze whole fixture"
          checked={freezeFixture}
          onChange={(checked) => change({ freezeFixture: checked })}
        />
        <Field label="Add attribute">
          {/* Not a `Select`, whose arrow keys would add one attribute after the other. */}
          <select value="" onChange={(event) => add(event.currentTarget.value)}>
            <option value="">Choose an attribute…</option>
            {attributes
              .filter(({ key }) => !keys.includes(key))
              .map(({ key, name }) => (
                <option key={key} value={key}>
                  {name}
                </option>
              ))}
          </select>
        </Field>
      </div>
      {keys.length > 0 ? (
        <Table label="Attribute options" className="options-table" columns={columns}>
          {keys.map((key) => {
            const record = records[key];
            return (
              record && (
                <OptionRow
                  key={key}
                  name={attributeOf(key)?.name ?? key}
                  min={attributeOf(key)?.min ?? 0}
                  max={attributeOf(key)?.max ?? 100}
                  record={record}
                  onChange={(fields) => change({ records: { ...records, [key]: { ...record, ...fields } } })}
                  onRemove={() => change({ keys: keys.filter((other) => other !== key) })}
                />
              )
            );
          })}
        </Table>
      ) : (
        <p className="caption">Add an attribute to configure its patched-fixture behaviour.</p>
      )}
    </ItemEditorDialog>
  );
}

interface OptionRowProps {
  name: string;
  min: number;
  max: number;
  record: AttributeOverride;
  onChange(fields: Partial<AttributeOverride>): void;
  onRemove(): void;
}

function OptionRow({ name, min, max, record, onChange, onRemove }: OptionRowProps) {
  const { value, lowerLimit = min, upperLimit = max, offset = 0, curve = 'linear', invert, frozen } = record;
  const limits = { min, max };
  const number = (label: string, shown: number, onCommit: (value: number) => void, bounds?: typeof limits) => (
    <Cell figure>
      <NumberField {...bounds} aria-label={`${label} of ${name}`} value={shown} onCommit={onCommit} />
    </Cell>
  );
  return (
    <Row>
      <Cell>
        <b>{name}</b>
      </Cell>
      {number('Value', value, (next) => onChange({ value: next }), limits)}
      {number('Lower limit', lowerLimit, (next) => onChange({ lowerLimit: next }))}
      {number('Upper limit', upperLimit, (next) => onChange({ upperLimit: next }))}
      {number('Offset', offset, (next) => onChange({ offset: next }))}
      <Cell>
        <Select
          aria-label={`Curve of ${name}`}
          value={curve}
          options={curves}
          onChange={(next) => onChange({ curve: next })}
        />
      </Cell>
      <Cell>
        <CheckBox
          aria-label={`Invert ${name}`}
          checked={Boolean(invert)}
          onChange={(checked) => onChange({ invert: checked })}
        />
      </Cell>
      <Cell>
        <CheckBox
          aria-label={`Freeze ${name}`}
          checked={Boolean(frozen)}
          onChange={(checked) => onChange({ frozen: checked })}
        />
      </Cell>
      <Cell>
        <Key look="quiet" onClick={onRemove}>
          Remove
        </Key>
      </Cell>
    </Row>
  );
}

const columns: readonly Column[] = [
  { heading: 'Attribute' },
  { heading: 'Value', figure: true, width: 92 },
  { heading: 'Lower', figure: true, width: 84 },
  { heading: 'Upper', figure: true, width: 84 },
  { heading: 'Offset', figure: true, width: 84 },
  { heading: 'Curve', width: 136 },
  { heading: 'Invert', width: 64 },
  { heading: 'Freeze', width: 64 },
  { heading: '', width: 92 },
];
