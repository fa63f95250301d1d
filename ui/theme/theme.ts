export type Theme = 'dark' | 'light';

/** Where the windows keep the last theme, so that the next start has it before the host has answered. */
export const THEME_KEY = 'kestrane.theme';

/** Anything but "light" is dark: this desk stands beside a stage. */
export const themeFrom = (value: unknown): Theme => (value === 'light' ? 'light' : 'dark');

export function showTheme(theme: Theme): void {
  document.documentElement.dataset.theme = theme;
}
