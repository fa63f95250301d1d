import type { App } from './app';
import { isPrimary } from './window-context';

/** Opens the windows that the show was saved with, as far as there are displays for them. */
export function restoreWindowCount(app: App): () => void {
  let asked = '';
  const restore = () => {
    const { context, recoveryCheckDone } = app.window.getState();
    if (!app.bridge || !context || !isPrimary(app) || !recoveryCheckDone) return;
    const { id, displayWindowCount } = app.show.getState().show;
    const wanted = Math.min(Math.max(1, context.displays.length), Math.max(1, Math.round(displayWindowCount || 1)));
    const request = `${id}:${wanted}`;
    if (context.windowCount >= wanted || asked === request) return;
    asked = request;
    app.bridge.ensureWindowCount(wanted).then(
      ({ ok, error }) => {
        if (!ok) console.warn('Could not restore Kestrane windows:', error);
      },
      (error) => console.warn('Could not restore Kestrane windows:', error),
    );
  };
  restore();
  const stops = [app.window.subscribe(restore), app.show.subscribe(restore)];
  return () => {
    for (const stop of stops) stop();
  };
}
