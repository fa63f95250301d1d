// How wide the parts of the window can be drawn, in pixels.

export const sidebarArea = { min: 176, initial: 248, max: 360, collapsed: 74, collapsesAt: 150 } as const;
export const drawerArea = { min: 360, initial: (windowWidth: number) => Math.max(360, Math.round(0.8 * windowWidth)) };
export const activeEffectsArea = { min: 180, initial: 300, max: 720 } as const;
export const customKeyframesArea = { min: 420, initial: 720, max: 1200 } as const;
export const layerColumnArea = { min: 260, initial: 420, max: 760 } as const;
