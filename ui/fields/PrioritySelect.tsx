import { priorities } from '../../domain/cues/choices';
import type { Priority } from '../../domain/records/cues';
import { Select } from '../shared';

interface PrioritySelectProps {
  id?: string;
  value: Priority;
  onChange(priority: Priority): void;
}

export function PrioritySelect(props: PrioritySelectProps) {
  return <Select {...props} className="capitals" options={priorities.map((value) => ({ value, label: value }))} />;
}
