/** The Chromium, Chrome or Edge of this computer; null when there is none. `KESTRANE_BROWSER` names another. */
export function findBrowser(environment?: Record<string, string | undefined>): string | null;
