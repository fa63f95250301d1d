/** Where people sign up for the online library of fixture files. Empty in a build that names no such place. */
export const SHARE_SIGN_UP_URL: string = '';
