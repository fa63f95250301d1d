/*
 * Stores sidebar and drawer widths in the layout store and derives from them, with the window's
 * width, what is to be shown. Resizing rounds and clamps before it writes. The stored width and
 * the shown one may differ, because a narrow window collapses the sidebar without touching the
 * store.
 */
import { useSyncExternalStore } from 'react';
import { clampNumber } from '../../domain/core/numbers';
import type { App } from '../app/app';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import type { LayoutState } from '../app/stores/layout';
import { ownChrome } from '../app/window-chrome';
import { drawerArea, sidebarArea } from '../shared/tables/areas';

/** A window that has no room for names beside the icons. */
const NARROW_WINDOW = 1400;

export function resizeSidebar(app: App, width: number): void {
  // At or below the threshold the flag alone is written and no width. Above it the width is
  // clamped, so a drag just past the threshold may give `min`.
  if (width <= sidebarArea.collapsesAt) app.layout.setState({ sidebarCollapsed: true });
  else {
    const sidebarWidth = clampNumber(Math.round(width), sidebarArea.min, sidebarArea.max);
    app.layout.setState({ sidebarCollapsed: false, sidebarWidth });
  }
}

export function sidebarWidth({ sidebarCollapsed, sidebarWidth: width }: LayoutState, windowWidth: number): number {
  return sidebarCollapsed || isNarrow(windowWidth) ? sidebarArea.collapsed : width;
}

export const isNarrow = (windowWidth: number) => windowWidth < NARROW_WINDOW;

export function resizeDrawer(app: App, width: number): void {
  app.layout.setState({ drawerWidth: clampNumber(Math.round(width), drawerArea.min, maxDrawerWidth(app)) });
}

/** What the sidebar leaves of the window. */
export function maxDrawerWidth(app: App, windowWidth = innerWidth): number {
  const sidebar = ownChrome(app).sidebar === 'none' ? 0 : sidebarWidth(app.layout.getState(), windowWidth);
  // The drawer's minimum wins over the room left, so the upper bound handed to the clamp in
  // `resizeDrawer` cannot fall below the lower one.
  return Math.max(drawerArea.min, windowWidth - sidebar);
}

export function useWindowWidth(): number {
  // `followResize` stands outside the hook to keep one identity; a new function on each render
  // would make React subscribe again.
  return useSyncExternalStore(followResize, () => innerWidth);
}

function followResize(changed: () => void): () => void {
  addEventListener('resize', changed);
  return () => removeEventListener('resize', changed);
}

/** Where this window has its two bars. */
export function useChrome() {
  const app = useApp();
  // Both slices are read for their subscription alone: a change in either renders again, and
  // `ownChrome` then gives the new answer.
  useSlice(app.window, (state) => state.context);
  useSlice(app.window, (state) => state.chromeByWindow);
  return ownChrome(app);
}
