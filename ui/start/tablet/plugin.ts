/** On a tablet the host is a native app, which the page reaches through one plugin. */
export interface TabletPlugin {
  invoke(request: { channel: string; args: unknown[] }): Promise<unknown>;
  addListener(name: 'event', listener: (event: { channel: string; payload?: unknown }) => void): unknown;
}

declare global {
  interface Window {
    /** Put there by the native app that shows the page. */
    nativeApp?: { platform: string; plugins: { Kestrane?: TabletPlugin } };
  }
}

export const isTabletBuild = () => window.nativeApp?.platform === 'ios';
