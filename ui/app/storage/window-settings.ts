import { asObject } from '../../../domain/core/read';
import { parseStoredJson } from '../../../domain/layout/grids';
import type { DesktopPreferences } from '../../../host/bridge/channels';
import { THEME_KEY, themeFrom } from '../../theme/theme';
import type { WindowChrome } from '../stores/window';
import { flag, json } from './formats';
import { type PageStorage, readText, writeText } from './page-storage';

export const defaultWindowChrome: Readonly<WindowChrome> = { sidebar: 'left', topBar: 'top' };

const chromeKey = 'kestrane.windowChrome.';

const windowChrome = (windowId: string) =>
  json(chromeKey + windowId, (stored): WindowChrome => {
    const { sidebar, topBar } = asObject(parseStoredJson(stored));
    return {
      sidebar: sidebar === 'right' || sidebar === 'none' ? sidebar : defaultWindowChrome.sidebar,
      topBar: topBar === 'bottom' || topBar === 'none' ? topBar : defaultWindowChrome.topBar,
    };
  });

/** Where a window has its sidebar and top bar. */
export function readWindowChrome(storage: PageStorage, windowId: string): WindowChrome {
  return windowChrome(windowId).read(storage);
}

export function writeWindowChrome(storage: PageStorage, windowId: string, chrome: WindowChrome): void {
  const setting = windowChrome(windowId);
  writeText(storage, setting.key, setting.write(chrome));
}

/** The window whose chrome lies under this key of the storage. */
export function windowOfChromeKey(key: string | null): string | undefined {
  return key?.startsWith(chromeKey) ? key.slice(chromeKey.length) : undefined;
}

const undoHistory = flag('kestrane.undoHistoryEnabled', true);

/** The host keeps the preferences; the page has the two that its first picture needs. */
export function readStoredPreferences(storage: PageStorage): Pick<DesktopPreferences, 'undoHistoryEnabled' | 'theme'> {
  return { undoHistoryEnabled: undoHistory.read(storage), theme: themeFrom(readText(storage, THEME_KEY)) };
}

export function writeStoredPreferences(storage: PageStorage, preferences: DesktopPreferences): void {
  writeText(storage, undoHistory.key, undoHistory.write(preferences.undoHistoryEnabled));
  writeText(storage, THEME_KEY, preferences.theme);
}
