/*
 * Draws a labelled progress bar from one number.
 */
import { cssVariables } from './css-variables';

/** Long work shows how far it is: `value` 0 to 100. */
export function Progress({ label, value }: { label: string; value: number }) {
  // Text and `aria-valuenow` share the whole figure, while the style gets the exact value: 41.6
  // reads 42%.
  const percent = Math.round(value);
  return (
    <div
      className="progress"
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
      aria-valuemin={0}
      aria-valuemax={100}
      style={cssVariables({ value })}
    >
      <div>
        <span>{label}</span>
        <b>{percent}%</b>
      </div>
    </div>
  );
}
