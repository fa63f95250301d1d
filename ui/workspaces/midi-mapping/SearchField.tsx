/*
 * Draws a search input whose text is held by the parent. Typing and the clearing key both report
 * through the same callback, and the key, which is there only while there is text, reports an
 * empty string.
 */
import { Search, X } from 'lucide-react';
import { Icon, IconKey } from '../../shared';

interface SearchFieldProps {
  label: string;
  placeholder: string;
  /** Of the key that empties it. */
  clearLabel: string;
  value: string;
  onChange(value: string): void;
}

export function SearchField({ label, placeholder, clearLabel, value, onChange }: SearchFieldProps) {
  return (
    <div className="mapping-search">
      <Icon of={Search} />
      <input
        className="input"
        type="text"
        aria-label={label}
        placeholder={placeholder}
        value={value}
        onChange={(event) => onChange(event.currentTarget.value)}
      />
      {value && <IconKey icon={X} look="quiet" label={clearLabel} onClick={() => onChange('')} />}
    </div>
  );
}
