// How wide the parts of the window can be drawn, in pixels.

export interface WidthRange {
  min: number;
  initial: number;
  max: number;
}

/** Pulled to `collapsesAt` or less, the sidebar shows nothing but its icons. */
export const sidebarArea = { min: 176, initial: 248, max: 360, collapsed: 74, collapsesAt: 150 };
export const drawerArea = { min: 360, initial: (windowWidth: number) => Math.max(360, Math.round(0.8 * windowWidth)) };
export const activeEffectsArea: WidthRange = { min: 180, initial: 300, max: 720 };
export const customKeyframesArea: WidthRange = { min: 420, initial: 720, max: 1200 };
export const layerColumnArea: WidthRange = { min: 260, initial: 420, max: 760 };
export const cueSettingArea: WidthRange = { min: 320, initial: 440, max: 720 };
