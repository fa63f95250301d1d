import type { ColumnSetting } from '../../../domain/cues/columns';
import type { ControlWindow, GridSettings, PanelGrid } from '../../../domain/records/layout';
import type { PaletteType } from '../../../domain/records/palettes';

/** Place of a palette's tile on a 12 by 12 grid. */
export interface PaletteTile {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface LayoutState {
  /** The panels on screen: earlier ones lie above. */
  windows: ControlWindow[];
  /** Panels that are fading out. */
  closingWindowIds: string[];
  controlGrid: PanelGrid;
  /** The panel that was added last: Edit mode begins with it in the hand. */
  addedWindowId: string | null;
  paletteLayouts: Record<string, PaletteTile>;
  selectedPaletteType: PaletteType;
  fixtureGrid: GridSettings;
  groupGrid: GridSettings;
  paletteGrid: GridSettings;
  executorGrid: GridSettings;
  viewsGrid: GridSettings;
  playbacksPerPage: number;
  cueListSidebarVisible: boolean;
  trackingSheetVisible: boolean;
  cueListColumns: ColumnSetting[];
  showCuesOpen: boolean;
  sidebarWidth: number;
  sidebarCollapsed: boolean;
  drawerWidth: number;
  /** The open workspace: its id, "show", or none. */
  drawer: string | null;
  /** The workspace of the effects is to offer the new ones. */
  newEffectRequested: boolean;
  /** The workspace of the patch is to show where universes get their outputs. */
  routingRequested: boolean;
}
