/** The Chromium, Chrome or Edge of this computer; null when there is none. `KESTRANE_BROWSER` names another. */
export function findBrowser(environment?: Record<string, string | undefined>): string | null;

/** The oldest version that knows all words of the pages. */
export const OLDEST_BROWSER: number;
