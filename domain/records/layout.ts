import type { PaletteType } from './palettes';

export type PanelKind =
  | 'views'
  | 'fixtures'
  | 'groups'
  | 'programmer'
  | 'palettes'
  | 'playbacks'
  | 'executors'
  | 'cue-list'
  | 'effects'
  | 'pixel-mapper'
  | 'visualiser'
  | 'macros'
  | 'rig-drawings'
  | 'patch'
  | 'midi-mapping'
  | 'settings'
  | 'control-layout'
  | 'tracking-sheet';

/** One panel of the operator's screen, in grid cells from 1. */
export interface ControlWindow {
  id: string;
  view: PanelKind;
  title: string;
  x: number;
  y: number;
  w: number;
  h: number;
  paletteType?: PaletteType;
  showPaletteSwitcher?: boolean;
  paletteSwitcherTypes?: PaletteType[];
  gridRows?: number;
  gridColumns?: number;
  hideEmptyFixtureSlots?: boolean;
  showFixtureTypeFilter?: boolean;
  showFixtureSelectionOrder?: boolean;
  fixtureTypeFilter?: string;
  playbacksPerPage?: number;
  singlePlaybackId?: string;
  hideFlash?: boolean;
  hideTimedFlash?: boolean;
  cueListSidebarVisible?: boolean;
  hideSettings?: boolean;
  visualiserSceneHierarchyWidth?: number;
  visualiserScenePropertiesWidth?: number;
  visualiser2DFixtureMimicSize?: 'small' | 'medium' | 'large';
  visualiserMode?: '2d' | '3d';
  visualiser3DCamera?: unknown;
  visualiser3DCameraAngles?: unknown[];
  visualiserLayoutId?: string;
  visualiserScenePanelOpen?: boolean;
  showVisualiserLayoutSwitcher?: boolean;
  trackingSheetVisible?: boolean;
  macroButtonsOnly?: boolean;
  hideHeader?: boolean;
  readOnly?: boolean;
  locked?: boolean;
  controlLayout?: ControlLayout;
  /** Artwork of a single playback, chosen as in `ControlLayoutItem`. */
  buttonDrawingId?: string | null;
}

/** A saved view: a named arrangement of panels. */
export interface SavedLayout {
  id: string;
  slot: number;
  name: string;
  windows: ControlWindow[];
  gridRows: number;
  gridColumns: number;
  recordedAt: number;
  buttonDrawingId?: string;
}

/** The tile grid inside a panel. */
export interface GridSettings {
  rows: number;
  columns: number;
  hideEmptySlots: boolean;
  showTypeFilter: boolean;
  showSelectionOrder: boolean;
  typeFilter?: string;
  /** Somebody has set the columns: a single one stays the only one, however wide its drawer is. */
  ownColumns?: boolean;
}

export interface PanelGrid {
  rows: number;
  columns: number;
}

export type ControlLayoutItemKind = 'panel' | 'playback' | 'palette' | 'executor' | 'view' | 'text';

/** A control on a control layout. Later items are drawn over earlier ones. */
export interface ControlLayoutItem {
  id: string;
  kind: ControlLayoutItemKind;
  x: number;
  y: number;
  w: number;
  h: number;
  targetId?: string;
  hideFlash?: boolean;
  hideTimedFlash?: boolean;
  /** Absent: the target's own artwork; null: none. */
  buttonDrawingId?: string | null;
  panel?: ControlWindow;
  text?: string;
  fontSize: number;
  fontWeight: number;
  colour?: string;
  textAlign: 'left' | 'center' | 'right' | 'justify';
  verticalAlign: 'top' | 'middle' | 'bottom';
  backgroundColour: string;
}

export interface ControlLayout {
  number: number;
  name: string;
  columns: number;
  rows: number;
  background: string;
  items: ControlLayoutItem[];
}
