import { useEffect, useState } from 'react';
import type { KestraneBridge, WindowContext } from '../../host/bridge/channels';
import { showTheme, THEME_KEY, type Theme, themeFrom } from '../theme/theme';

export type HostState = 'connecting' | 'connected' | 'absent';

/** Whether the host answers, and what it says about this window. Without a bridge the page runs alone. */
export function useWindowContext(bridge: KestraneBridge | undefined): [HostState, WindowContext | null] {
  const [state, setState] = useState<HostState>(bridge ? 'connecting' : 'absent');
  const [context, setContext] = useState<WindowContext | null>(null);
  useEffect(() => {
    if (!bridge) return;
    const receive = (next: WindowContext | null) => {
      setState('connected');
      setContext(next);
    };
    bridge.getWindowContext().then(receive, (error: unknown) => {
      console.error('Could not initialise multi-window state:', error);
      setState('absent');
    });
    return bridge.onWindowContextChanged(receive);
  }, [bridge]);
  return [state, context];
}

/** The theme of all windows. The host keeps it; the page's storage has it ready for the next start. */
export function useTheme(bridge: KestraneBridge | undefined): [Theme, (theme: Theme) => void] {
  const [theme, setTheme] = useState(() => themeFrom(document.documentElement.dataset.theme));
  useEffect(() => {
    showTheme(theme);
    try {
      localStorage.setItem(THEME_KEY, theme);
    } catch {
      // It stays in force for as long as the window is open.
    }
  }, [theme]);
  useEffect(() => {
    if (!bridge) return;
    const receive = (preferences: { theme: Theme }) => setTheme(themeFrom(preferences.theme));
    bridge
      .getDesktopPreferences()
      .then(receive, (error: unknown) => console.error('Could not load desktop preferences:', error));
    return bridge.onDesktopPreferencesChanged(receive);
  }, [bridge]);
  const choose = (next: Theme) => {
    setTheme(next);
    bridge?.updateDesktopPreferences({ theme: next }).then(
      ({ preferences }) => preferences && setTheme(themeFrom(preferences.theme)),
      () => setTheme(theme),
    );
  };
  return [theme, choose];
}
