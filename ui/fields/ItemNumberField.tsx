import type { ComponentProps } from 'react';
import { NumberField } from './NumberField';

/** The number of a fixture, group, palette or cue list: whole, and at least 1. */
export function ItemNumberField(props: Pick<ComponentProps<typeof NumberField>, 'value' | 'disabled' | 'onCommit'>) {
  return <NumberField {...props} integer min={1} />;
}
