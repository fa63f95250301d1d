import { type ComponentProps, useState } from 'react';
import { Field } from '../../shared';

interface FormNumberProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  label: string;
  value: number;
  onChange(value: number): void;
}

/** Takes what is typed as it is: the dialog can't be submitted with a number that is out of bounds. */
export function FormNumber({ label, value, onChange, ...input }: FormNumberProps) {
  const [typed, setTyped] = useState('');
  return (
    <Field label={label}>
      <input
        {...input}
        type="number"
        required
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
