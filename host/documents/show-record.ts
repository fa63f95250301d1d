import { isRecord } from '../../domain/core/maps';
import { hasText } from '../../domain/core/read';
import { newestShowVersion } from '../../domain/show-file/storage';
import type { StoredShow } from '../bridge/channels';

const REQUIRED_SHOW_ARRAYS = ['fixtures', 'personalities', 'cues', 'cueLists', 'playbacks'] as const;

/** The little that must be right before the host keeps a show at all. */
export function basicShowValidation(show: unknown): string[] {
  if (!isRecord(show)) return ['Root is not an object'];
  const errors: string[] = [];
  const version = Number(show.version);
  if (!Number.isInteger(version) || version < 1 || version > newestShowVersion) {
    errors.push('Unsupported show version');
  }
  if (!hasText(show.id)) errors.push('Missing show ID');
  for (const list of REQUIRED_SHOW_ARRAYS) if (!Array.isArray(show[list])) errors.push(`Invalid ${list}`);
  return errors;
}

/** Throws the errors in one sentence behind what was tried. */
export function requireShow(value: unknown, prefix: string): asserts value is StoredShow {
  const errors = basicShowValidation(value);
  if (errors.length === 0) return;
  const isNewer = isRecord(value) && Number(value.version) > newestShowVersion;
  const reason = isNewer ? '. It was saved with a newer version of Kestrane.' : '';
  throw new Error(`${prefix}: ${errors.join('; ')}${reason}`);
}
