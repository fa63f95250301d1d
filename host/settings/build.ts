import packageFile from '../../package.json' with { type: 'json' };

// What differs between builds. An empty address means that this build has no such service: nothing is asked and no
// error is shown.

export const APPLICATION_NAME = 'Kestrane';
export const APPLICATION_VERSION: string = packageFile.version;
export const APPLICATION_AUTHOR: string = 'author' in packageFile ? String(packageFile.author) : '';

/** Within the built pages. */
export const APP_ICON_PATH = '/kestrane-icon.png';

export const DOCUMENTATION_URL = '';

/** The maker's own services. */
export const MAKER_SERVICES = {
  /** Take usage events, of packaged builds and of those that somebody works on. */
  usage: { production: '', development: '' },
  /** Says whether there is a newer version. */
  updates: '',
  /** Holds the new versions. `KESTRANE_UPDATE_FEED_URL` names another one. */
  updateFeed: '',
  /** The publisher's public key, in the form that `services/updates/feed.ts` describes. */
  updateKey: '',
};

/**
 * GDTF Share, the online library of fixture files: the `https:` address at which its public interface begins.
 * `KESTRANE_GDTF_SHARE_URL` names another one.
 */
export const GDTF_SHARE_ADDRESS = '';

/** The AI service that counts as long as the operator has named no other. */
export const AI_SERVICE_ADDRESS = 'https://api.openai.com/v1';

/** Where the pages come from while somebody works on them: the address of a page server on this computer. */
export function developmentPages(): string | undefined {
  return (!process.env.KESTRANE_LOAD_DIST && process.env.KESTRANE_DEV_SERVER) || undefined;
}

/** True when the application runs as operators run it: from its built pages. */
export function isProductionBuild(): boolean {
  return developmentPages() === undefined;
}

export function isDebugBuild(): boolean {
  return ['1', 'true'].includes(process.env.KESTRANE_DEBUG ?? '');
}
