/** Where operators find help. Empty in a build without such a place. */
export const SUPPORT_URL: string = '';
