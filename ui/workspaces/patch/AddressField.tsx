import type { ComponentProps } from 'react';
import { readFullAddress } from '../../../domain/fixtures/break-address';
import { universeSize } from '../../../domain/patch/addresses';
import type { DmxBreakPatch } from '../../../domain/records/patch';
import { NumberField } from '../../fields';

interface AddressFieldProps extends Pick<ComponentProps<typeof NumberField>, 'aria-label' | 'disabled' | 'value'> {
  /** With a universe when somebody typed "9.100". Such a place may not exist. */
  onCommit(place: Pick<DmxBreakPatch, 'address'> & Partial<DmxBreakPatch>): void;
}

/** Where a fixture starts in its universe, or in another one that is typed with it. */
export function AddressField({ onCommit, ...input }: AddressFieldProps) {
  return (
    <NumberField
      {...input}
      integer
      min={1}
      max={universeSize}
      inputMode="decimal"
      onText={(text) => {
        const place = readFullAddress(text);
        if (place) onCommit(place);
        return place !== undefined;
      }}
      onCommit={(address) => onCommit({ address })}
    />
  );
}
