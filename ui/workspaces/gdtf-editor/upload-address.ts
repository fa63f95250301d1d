/** Where makers upload fixture files to the online library. Empty in a build that names no such place. */
export const SHARE_UPLOAD_URL: string = '';
