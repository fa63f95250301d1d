import type { DesktopPreferences, PanelView, WindowContext } from '../../../host/bridge/channels';
import type { AdminPinRecord } from '../storage/admin-pin';

export interface WindowChrome {
  sidebar: 'left' | 'right' | 'none';
  topBar: 'top' | 'bottom' | 'none';
}

/** Who this window is, how far its start has come, and how it is dressed. */
export interface WindowState {
  /** None until the host has answered. */
  context: WindowContext | null;
  /** Set in a pop-out panel window. */
  popOutPanel: PanelView | null;
  sharedStateReady: boolean;
  recoveryCheckDone: boolean;
  fixtureLibraryLoaded: boolean;
  chromeByWindow: Record<string, WindowChrome>;
  preferences: DesktopPreferences;
  /** Only what plays the show can be used. */
  locked: boolean;
  /** None when the console can't be locked. */
  adminPin: AdminPinRecord | null;
}
