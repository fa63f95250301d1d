import { normaliseEffectDirection } from '../../../domain/effects/distribution';
import type { EffectControl, EffectParameters } from '../../../domain/records/effects';
import { ColourField, NumberDial } from '../../fields';
import { Dial, Select } from '../../shared';
import { hexToRgbFraction, rgbFractionToHex } from '../../shared/colours';
import { effectParameterHelp as help } from '../../shared/tables/effects';
import { effectDirectionOptions } from './options';

type ColourKey = 'colourA' | 'colourB';
type NumberKey = Exclude<EffectControl, 'direction' | ColourKey>;

interface Row {
  key: NumberKey;
  label: string;
  min: number;
  max: number;
  step: number;
}

/** Before and after the direction. The counts may hold fractions, which the effect rounds. */
const rows: readonly Row[] = [
  { key: 'speed', label: 'Speed', min: 0, max: 20, step: 0.1 },
  { key: 'size', label: 'Size', min: 0, max: 1, step: 0.1 },
  { key: 'offset', label: 'Offset', min: -1, max: 1, step: 0.1 },
  { key: 'phase', label: 'Phase deg', min: -720, max: 720, step: 30 },
  { key: 'spread', label: 'Spread deg', min: 0, max: 1440, step: 30 },
];
const laterRows: readonly Row[] = [
  { key: 'groupSize', label: 'Group size', min: 0, max: 128, step: 1 },
  { key: 'blocks', label: 'Block size', min: 0, max: 128, step: 1 },
  { key: 'wings', label: 'Wings', min: 0, max: 32, step: 1 },
  { key: 'fade', label: 'Fade', min: 0, max: 1, step: 0.1 },
  { key: 'dutyCycle', label: 'Duty cycle', min: 0, max: 1, step: 0.1 },
];

/** What a colour shows as long as none is chosen. */
const unsetColours: Readonly<Record<ColourKey, string>> = { colourA: '#ff0000', colourB: '#0000ff' };
const colourRows = [
  { key: 'colourA', label: 'Colour A' },
  { key: 'colourB', label: 'Colour B' },
] as const;

interface EffectParameterFieldsProps {
  parameters: EffectParameters;
  /** Those of the effect's definition. The direction is always there. */
  controls: readonly EffectControl[];
  onChange(parameters: Partial<EffectParameters>): void;
}

/** The shape of a standard effect. The dials belong into an element `dials`, alone or among others. */
export function EffectParameterFields({ parameters, controls, onChange }: EffectParameterFieldsProps) {
  const dialOf = ({ key, ...field }: Row) =>
    controls.includes(key) && (
      <NumberDial
        key={key}
        {...field}
        title={help[key]}
        className={key === 'speed' || key === 'size' ? 'main' : undefined}
        value={parameters[key]}
        onCommit={(value) => onChange({ [key]: value })}
      />
    );
  const { paletteValues } = parameters;
  const shown = (key: ColourKey) => rgbFractionToHex(paletteValues?.[key], unsetColours[key]);
  const pick = (key: ColourKey, colour: string) => {
    const colours = { ...unsetColours, colourA: shown('colourA'), colourB: shown('colourB'), [key]: colour };
    onChange({
      paletteValues: {
        ...paletteValues,
        [key]: hexToRgbFraction(colour),
        colours: [colours.colourA, colours.colourB].map(hexToRgbFraction),
      },
    });
  };
  return (
    <>
      {rows.map(dialOf)}
      <Dial label="Direction" title={help.direction}>
        <Select
          value={normaliseEffectDirection(parameters.direction)}
          options={effectDirectionOptions}
          onChange={(direction) => onChange({ direction })}
        />
      </Dial>
      {laterRows.map(dialOf)}
      {colourRows.map(
        ({ key, label }) =>
          controls.includes(key) && (
            <Dial key={key} label={label} title={help[key]}>
              <ColourField value={shown(key)} onCommit={(colour) => pick(key, colour)} />
            </Dial>
          ),
      )}
    </>
  );
}
