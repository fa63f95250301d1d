import type { ComponentProps } from 'react';
import { highestItemNumber } from '../../domain/core/numbers';
import { NumberField } from './NumberField';

/** The number of a fixture, group, palette or cue list: whole, and at least 1. */
export function ItemNumberField(props: Omit<ComponentProps<typeof NumberField>, 'integer' | 'min' | 'max'>) {
  return <NumberField {...props} integer min={1} max={highestItemNumber} />;
}
