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
  // The on-screen keyboard fills the field and leaves it at once, before `typed` has the text.
  const finish = ({ value: text }: HTMLInputElement) => {
    const place = onFullAddress && readFullAddress(text);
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
        onBlur={({ currentTarget }) => finish(currentTarget)}
        onKeyDown={({ key, currentTarget }) => key === 'Enter' && finish(currentTarget)}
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
