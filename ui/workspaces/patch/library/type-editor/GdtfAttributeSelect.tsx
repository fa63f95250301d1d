/*
 * Offers two selects for GDTF vocabulary: the name of an attribute, with a number field when it is
 * a shutter, and the physical unit of a value. Both show undefined as an empty choice and hand an
 * empty choice back as undefined, so callers never receive an empty string. Neither keeps any
 * state; the value comes from the caller and changes go straight back to it.
 */
import { gdtfPhysicalUnits, standardGdtfAttributeNames } from '../../../../../domain/gdtf/vocabulary';
import { NumberField } from '../../../../fields';
import { Field, Select } from '../../../../shared';

/**
 * Only added to the label of an option; the value that is chosen stays the bare name.
 */
const hints: ReadonlyMap<string, string> = new Map([
  ['StrobeDuration', ' — flash length (s)'],
  ['StrobeRate', ' — time between flashes (s)'],
  ['StrobeFrequency', ' — flashes per second (Hz)'],
]);

interface GdtfAttributeSelectProps {
  value: string | undefined;
  onChange(name: string | undefined): void;
}

/** The standard name of what an attribute or a function does. Shutters are counted. */
export function GdtfAttributeSelect({ value = '', onChange }: GdtfAttributeSelectProps) {
  // Splits a shutter name so that its number can be edited alone: `Shutter1Strobe` gives 1 and
  // `Strobe`, and a 3 puts it together again as `Shutter3Strobe`. For any other name there is no
  // match, the number is undefined and its field isn't drawn.
  const [, number, rest = ''] = /^Shutter(\d+)(.*)$/.exec(value) ?? [];
  return (
    <>
      <Field label="GDTF attribute" className="gdtf-name">
        <Select
          isOneOfMany
          value={value}
          options={[
            { value: '', label: 'Automatic / existing name' },
            ...standardGdtfAttributeNames(value).map((name) => ({
              value: name,
              label: name + (hints.get(name) ?? ''),
            })),
          ]}
          onChange={(name) => onChange(name || undefined)}
        />
      </Field>
      {number && (
        <Field label="Shutter number" className="shutter-number">
          <NumberField value={Number(number)} integer min={1} onCommit={(next) => onChange(`Shutter${next}${rest}`)} />
        </Field>
      )}
    </>
  );
}

/**
 * Units without an entry are shown under their own name.
 */
const unitLabels: ReadonlyMap<string, string> = new Map([
  ['Time', 'Time (seconds)'],
  ['Frequency', 'Frequency (Hz)'],
]);

interface PhysicalUnitSelectProps {
  value: string | undefined;
  onChange(unit: string | undefined): void;
}

export function PhysicalUnitSelect({ value = '', onChange }: PhysicalUnitSelectProps) {
  // A unit that the vocabulary lacks gets an option of its own, marked as imported, so that
  // opening the editor neither hides nor replaces it.
  const isKnown = value === '' || gdtfPhysicalUnits.includes(value);
  return (
    <Field label="Unit" className="physical-unit">
      <Select
        isOneOfMany
        value={value}
        options={[
          { value: '', label: 'Unspecified' },
          ...gdtfPhysicalUnits.map((unit) => ({ value: unit, label: unitLabels.get(unit) ?? unit })),
          ...(isKnown ? [] : [{ value, label: `${value} (imported)` }]),
        ]}
        onChange={(unit) => onChange(unit || undefined)}
      />
    </Field>
  );
}
