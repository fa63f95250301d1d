import type { App } from './app';
import { activeSavedLayoutId, readActiveSavedLayout, writeActiveSavedLayout } from './storage/active-layouts';
import { writeText } from './storage/page-storage';
import { watch } from './store';
import { showView, storeActiveView } from './views';

/** A view follows the panels when they have come to rest. */
const REST_MS = 120;

/** Keeps the active view and the screen in step, and each display at the view that it showed last. */
export function followActiveView(app: App): (() => void) | undefined {
  if (app.window.getState().popOutPanel) return undefined;
  let cancelTimer: (() => void) | undefined;
  const follow = () => {
    cancelTimer?.();
    cancelTimer = app.clock.after(REST_MS, () => storeActiveView(app));
  };
  const stops = [
    watch(app.layout, ({ windows }) => windows, follow),
    watch(app.layout, ({ controlGrid }) => controlGrid, follow),
    watch(
      app.show,
      ({ savedLayouts }) => savedLayouts,
      (views) => {
        const { activeSavedLayoutId: active } = app.show.getState();
        if (active && !views.some((view) => view.id === active)) app.show.setState({ activeSavedLayoutId: null });
      },
    ),
    app.bridge
      ? followDisplay(app)
      : watch(
          app.show,
          (state) => state.activeSavedLayoutId,
          (id) => writeText(app.storage, activeSavedLayoutId.key, id),
        ),
  ];
  return () => {
    cancelTimer?.();
    for (const stop of stops) stop();
  };
}

function followDisplay(app: App): () => void {
  const restored = new Set<string>();
  let cancelTimer: (() => void) | undefined;

  const restore = () => {
    cancelTimer = undefined;
    const { sharedStateReady, recoveryCheckDone, context } = app.window.getState();
    const { show, savedLayouts, activeSavedLayoutId: active } = app.show.getState();
    if (!context || !sharedStateReady || !recoveryCheckDone || savedLayouts.length === 0) return;
    const ids = savedLayouts.map((view) => view.id);
    const last = readActiveSavedLayout(app.storage, show.id, context.displayId, ids);
    const view = savedLayouts.find(({ id }) => id === last);
    if (view && view.id !== active) showView(app, view);
    restored.add(show.id);
    // A display that never changes its view keeps it too, whatever the others go on to.
    if (!view) remember(active);
  };
  // Not at once: whoever opens a show has still to put its panels on the screen.
  const restoreSoon = () => {
    if (!restored.has(app.show.getState().show.id)) cancelTimer ??= app.clock.after(0, restore);
  };
  const remember = (id: string | null) => {
    const { show } = app.show.getState();
    const { context } = app.window.getState();
    if (id && context && restored.has(show.id)) writeActiveSavedLayout(app.storage, show.id, context.displayId, id);
  };
  restoreSoon();
  const stops = [
    watch(app.show, (state) => state.activeSavedLayoutId, remember),
    app.window.subscribe(restoreSoon),
    app.show.subscribe(restoreSoon),
  ];
  return () => {
    cancelTimer?.();
    for (const stop of stops) stop();
  };
}
