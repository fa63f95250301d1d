/*
 * Applies desktop preferences to the window state, the theme, the stored copy and the undo
 * history. Both the host's answers and local changes go through `applyDesktopPreferences`, so
 * these four stay in step.
 */
import { messageOf } from '../../domain/core/text';
import type { DesktopPreferences } from '../../host/bridge/channels';
import { themeFrom } from '../theme/theme';
import type { App } from './app';
import { clearUndoHistory } from './history';
import { writeStoredPreferences } from './storage/window-settings';

// The host keeps these for all windows. Until it has answered, the page goes by what it stored the last time.

export function followPreferences(app: App): (() => void) | undefined {
  // Shows the theme already in the window state, without waiting for the host.
  app.page.showTheme(app.window.getState().preferences.theme);
  if (!app.bridge) return undefined;
  const receive = (preferences: DesktopPreferences) => applyDesktopPreferences(app, preferences);
  app.bridge
    .getDesktopPreferences()
    .then(receive)
    .catch((error) => {
      // A failed request leaves the preferences as they are; later changes still arrive through
      // the subscription below.
      console.warn('Could not load desktop preferences:', error);
    });
  return app.bridge.onDesktopPreferencesChanged(receive);
}

export function applyDesktopPreferences(app: App, received: DesktopPreferences): void {
  // Only an explicit false turns undo off; a missing value counts as on.
  const preferences: DesktopPreferences = {
    ...received,
    undoHistoryEnabled: received.undoHistoryEnabled !== false,
    theme: themeFrom(received.theme),
  };
  app.window.setState({ preferences });
  app.page.showTheme(preferences.theme);
  writeStoredPreferences(app.storage, preferences);
  if (!preferences.undoHistoryEnabled) clearUndoHistory(app);
}

/**
 * With a host, nothing changes here until it agrees, and then its reply counts, not the requested
 * change. A refusal and a thrown error both end in the same message, with the previous preferences
 * applied again.
 */
export async function updateDesktopPreferences(app: App, change: Partial<DesktopPreferences>): Promise<void> {
  const previous = app.window.getState().preferences;
  if (!app.bridge) {
    applyDesktopPreferences(app, { ...previous, ...change });
    return;
  }
  let problem: string | undefined;
  try {
    const reply = await app.bridge.updateDesktopPreferences(change);
    if (reply.ok) {
      applyDesktopPreferences(app, reply.preferences);
      app.status.say('Desktop preferences updated');
      return;
    }
    problem = reply.error;
  } catch (error) {
    problem = messageOf(error);
  }
  applyDesktopPreferences(app, previous);
  app.status.say(`Could not update desktop preferences: ${problem || 'unknown error'}`);
}
