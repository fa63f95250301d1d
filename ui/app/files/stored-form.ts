import type { ShowForm } from '../../../domain/show-file/written-show';
import type { App } from '../app';
import { currentViews } from '../views';

/** What a window adds to the show when it is stored: its views as they stand, and how many windows there are. */
export function storedForm(app: App): ShowForm {
  const { show, activeSavedLayoutId } = app.show.getState();
  return {
    views: currentViews(app),
    activeViewId: activeSavedLayoutId ?? undefined,
    displayWindowCount: app.window.getState().context?.windowCount ?? show.displayWindowCount,
    now: app.clock.now(),
  };
}
