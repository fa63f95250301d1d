import type { ComponentProps } from 'react';
import { Dial } from '../shared';
import { NumberField } from './NumberField';

interface NumberDialProps extends Omit<ComponentProps<typeof NumberField>, 'className'> {
  label: string;
  /** Of the whole dial. */
  className?: string;
}

/** A number with its caption inside, for places where many values stand close together. */
export function NumberDial({ label, title, className, ...field }: NumberDialProps) {
  return (
    <Dial label={label} title={title} className={className}>
      <NumberField {...field} className="" />
    </Dial>
  );
}
