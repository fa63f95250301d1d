/*
 * Wraps a range input whose value the caller holds, and gives its style the position as a
 * percentage.
 */
import type { ComponentProps } from 'react';
import { classes } from './classes';
import { cssVariables } from './css-variables';

interface SliderProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange' | 'min' | 'max'> {
  value: number;
  min?: number;
  max?: number;
  /** A hand has set the value. */
  programmed?: boolean;
  onChange(value: number): void;
}

/** Give it an `aria-label`, or put it into a `label`. */
export function Slider({ value, min = 0, max = 100, programmed, onChange, className, style, ...input }: SliderProps) {
  // Share of the range, clamped to 0 to 1: with 10 to 20, 15 gives 0.5 and 25 gives 1. An empty
  // range gives 0 instead of dividing by zero.
  const percent = max > min ? (Math.min(max, Math.max(min, value)) - min) / (max - min) : 0;
  return (
    <input
      step="any"
      {...input}
      type="range"
      min={min}
      max={max}
      value={value}
      className={classes('slider', programmed && 'programmed', className)}
      style={{ ...cssVariables({ value: percent * 100 }), ...style }}
      onChange={(event) => onChange(event.currentTarget.valueAsNumber)}
    />
  );
}
