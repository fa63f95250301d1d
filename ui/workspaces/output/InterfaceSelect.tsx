import { Select } from '../../shared';

interface InterfaceSelectProps {
  value: string;
  interfaces: readonly { id: string; label: string }[];
  onChange(id: string): void;
}

/** One that is chosen and not there now stays in the list. */
export function InterfaceSelect({ value, interfaces, onChange }: InterfaceSelectProps) {
  const options = [
    { value: 'default', label: 'Default' },
    ...interfaces.map(({ id, label }) => ({ value: id, label })),
  ];
  if (!options.some((option) => option.value === value)) options.push({ value, label: `${value} (not connected)` });
  return <Select value={value} options={options} onChange={onChange} />;
}
