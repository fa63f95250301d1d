import type { CSSProperties } from 'react';

/** The inline values that the style sheets read: `cssVariables({ level: 70 })` gives `--level: 70`. */
export function cssVariables(values: Record<string, string | number | undefined>): CSSProperties {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [`--${name}`, value]));
}

/** For what floats: never under the menu that the host draws at the top of the window. */
export const belowMenu = (top: number) => `max(${top}px, var(--shell-menu-height, 0px) + 4px)`;
