import type { ComponentProps } from 'react';
import { classes } from './classes';
import { cssVariables } from './css-variables';

interface DmxChannelProps extends Omit<ComponentProps<'button'>, 'value'> {
  address: number;
  /** 0 to 255. */
  value: number;
  /** A fixture is patched here. */
  patched?: boolean;
  /** The programmer drives it. */
  programmed?: boolean;
  selected?: boolean;
}

export function DmxChannel({
  address,
  value,
  patched,
  programmed,
  selected,
  className,
  style,
  ...button
}: DmxChannelProps) {
  return (
    <button
      type="button"
      {...button}
      className={classes(
        'channel',
        patched && 'active',
        programmed && 'programmed-corner',
        selected && 'selected',
        className,
      )}
      style={{ ...cssVariables({ value }), ...style }}
    >
      {address}
      <b>{value}</b>
    </button>
  );
}
