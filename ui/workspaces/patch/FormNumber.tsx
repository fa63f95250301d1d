import { type ComponentProps, useState } from 'react';
import { readFullAddress } from '../../../domain/fixtures/break-address';
import type { DmxBreakPatch } from '../../../domain/records/patch';
import { Field } from '../../shared';

interface FormNumberProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  label: string;
  value: number;
  onChange(value: number): void;
  /** For an address: takes one that was typed with its universe, "9.100", once it is finished. */
  onFullAddress?(place: DmxBreakPatch): void;
}

/** Takes what is typed as it is: the dialog can't be submitted with a number that is out of bounds. */
export function FormNumber({ label, value, onChange, onFullAddress, ...input }: FormNumberProps) {
  const [typed, setTyped] = useState('');
  const finish = () => {
    const place = onFullAddress && readFullAddress(typed);
    if (!place) return;
    setTyped('');
    onFullAddress(place);
  };
  return (
    <Field label={label}>
      <input
        {...input}
        {...(onFullAddress && { inputMode: 'decimal' })}
        type="number"
        required
        onBlur={finish}
        onKeyDown={({ key }) => key === 'Enter' && finish()}
        // The text stays as it was typed for as long as it says the same number.
        value={typed !== '' && Number(typed) === value ? typed : value || ''}
        onChange={({ currentTarget }) => {
          setTyped(currentTarget.value);
          onChange(Number(currentTarget.value));
        }}
      />
    </Field>
  );
}
