import { useState } from 'react';
import type { Fixture, FixtureVisualiserSettings } from '../../../domain/records/patch';
import {
  gelCatalogue,
  normaliseFixtureVisualiserSettings,
  normaliseGelColour,
} from '../../../domain/visualiser/visualiser-settings';
import { ColourField, OptionalNumberField } from '../../fields';
import { cssVariables, Field, Slider } from '../../shared';
import { ItemForm } from '../ItemForm';
import './fixture-look.css';

interface VisualiserFixtureSettingsDialogProps {
  fixture: Fixture;
  /** Nothing when the fixture looks as its type says. */
  onSave(settings: FixtureVisualiserSettings | undefined): void;
  onClose(): void;
}

type Gel = FixtureVisualiserSettings['gel'];

/** What a lamp wears and how it is focused, where neither comes over DMX. */
export function VisualiserFixtureSettingsDialog({ fixture, onSave, onClose }: VisualiserFixtureSettingsDialogProps) {
  const [settings, setSettings] = useState<FixtureVisualiserSettings>(
    () => normaliseFixtureVisualiserSettings(fixture.visualiserSettings) ?? {},
  );
  const change = (fields: Partial<FixtureVisualiserSettings>) => setSettings((last) => ({ ...last, ...fields }));
  const { beamAngle, focus, intensityScale, gel } = settings;
  const save = () => {
    if (gel && !gel.name.trim()) return 'Give the gel a name';
    onSave(normaliseFixtureVisualiserSettings(settings));
    return undefined;
  };
  return (
    <ItemForm
      title={fixture.name}
      subtitle="How this fixture looks in the visualiser and on drawings. The output stays as it is."
      className="fixture-look"
      onClose={onClose}
      save={save}
    >
      <div>
        <LookRow
          label="Beam angle"
          unit="°"
          range={[0.1, 160]}
          usual={25}
          value={beamAngle}
          onChange={(value) => change({ beamAngle: value })}
        />
        <LookRow
          label="Focus"
          unit="%"
          range={[0, 100]}
          usual={50}
          value={focus}
          onChange={(value) => change({ focus: value })}
        />
        <LookRow
          label="Intensity"
          unit="%"
          range={[0, 400]}
          usual={100}
          value={intensityScale ?? 100}
          onChange={(value) => change({ intensityScale: value })}
        />
      </div>
      <GelPicker gel={gel} onChange={(next) => change({ gel: next })} />
    </ItemForm>
  );
}

interface LookRowProps {
  label: string;
  unit: string;
  range: readonly [min: number, max: number];
  /** Where the slider stands as long as the fixture's type says how it is. */
  usual: number;
  value: number | undefined;
  onChange(value: number | undefined): void;
}

function LookRow({ label, unit, range: [min, max], usual, value, onChange }: LookRowProps) {
  return (
    <div className="look-row">
      <span>{label}</span>
      <Slider
        aria-label={label}
        min={min}
        max={max}
        value={value ?? usual}
        onChange={(next) => onChange(Math.round(next))}
      />
      <OptionalNumberField
        aria-label={`${label}, ${unit}`}
        placeholder="By type"
        min={min}
        max={max}
        value={value}
        onCommit={onChange}
      />
      <small>{unit}</small>
    </div>
  );
}

function GelPicker({ gel, onChange }: { gel: Gel; onChange(gel: Gel): void }) {
  const known = gelCatalogue.find(({ name, colour }) => name === gel?.name && colour === gel.colour);
  const isCustom = gel !== undefined && known === undefined;
  return (
    <section>
      <h3>Gel</h3>
      <div className="look-gels">
        <GelChip label="No gel" isChosen={!gel} onChoose={() => onChange(undefined)} />
        {gelCatalogue.map((entry) => (
          <GelChip
            key={entry.id}
            label={entry.name}
            colour={entry.colour}
            isChosen={entry === known}
            onChoose={() => onChange({ ...entry })}
          />
        ))}
        <GelChip
          label="Custom gel"
          colour={isCustom ? gel.colour : undefined}
          isChosen={isCustom}
          onChoose={() => onChange({ name: 'Custom gel', colour: gel?.colour ?? '#ffffff' })}
        />
      </div>
      {isCustom && (
        <div className="look-custom-gel">
          <Field label="Gel name">
            <input
              className="input"
              maxLength={80}
              value={gel.name}
              onChange={(event) => onChange({ name: event.currentTarget.value, colour: gel.colour })}
            />
          </Field>
          <Field label="Gel colour">
            <ColourField
              value={gel.colour}
              commitWhilePicking
              onCommit={(colour) => onChange({ name: gel.name, colour: normaliseGelColour(colour) ?? gel.colour })}
            />
          </Field>
        </div>
      )}
    </section>
  );
}

interface GelChipProps {
  label: string;
  colour?: string | undefined;
  isChosen: boolean;
  onChoose(): void;
}

function GelChip({ label, colour, isChosen, onChoose }: GelChipProps) {
  return (
    <button type="button" className="look-gel" aria-pressed={isChosen} onClick={onChoose}>
      <i className={colour ? undefined : 'none'} style={cssVariables({ gel: colour })} />
      {label}
    </button>
  );
}
