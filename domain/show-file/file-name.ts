import { baseName } from '../core/paths';
import { defaultShowName } from './defaults';

/** A tablet puts an id before the name. */
export const showFileName = (path: string): string =>
  baseName(path).replace(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}-/i, '');

/** A show that nobody has named goes by its file. */
export const shownName = (name: string, path: string): string =>
  (name === defaultShowName && showFileName(path).replace(/(\.kestrane)?\.json$/i, '')) || name;
