import type { CSSProperties } from 'react';

/** The inline values that the style sheets read: `cssVariables({ level: 70 })` gives `--level: 70`. */
export function cssVariables(values: Record<string, string | number | undefined>): CSSProperties {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [`--${name}`, value]));
}
