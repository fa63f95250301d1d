import { isRecord } from '../core/maps';
import { clampInteger } from '../core/numbers';
import { asObject, roundOr } from '../core/read';
import type { ControlWindow, GridSettings, PanelGrid } from '../records/layout';

/** The panel grid of a new view. */
export const defaultViewGrid: Readonly<PanelGrid> = { rows: 9, columns: 12 };

/** Where a palette tile stands on its 12 by 12 grid. */
export interface TileRectangle {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** 4 to 32 cells each way; what is missing or unreadable takes the fallback. */
export function normalisePanelGrid(stored: unknown, fallback: Readonly<PanelGrid> = defaultViewGrid): PanelGrid {
  const grid = asObject(stored);
  return {
    rows: clampInteger(roundOr(grid.rows, fallback.rows), fallback.rows, 4, 32),
    columns: clampInteger(roundOr(grid.columns, fallback.columns), fallback.columns, 4, 32),
  };
}

/** The tile grid that a window keeps under one of its storage keys. */
export function parseGridSettings(text: string | null | undefined, fallback: GridSettings): GridSettings {
  const stored = parseStoredJson(text);
  if (!isRecord(stored)) return fallback;
  return {
    rows: clampInteger(roundOr(stored.rows, fallback.rows), fallback.rows, 1, 32),
    columns: clampInteger(roundOr(stored.columns, fallback.columns), fallback.columns, 1, 32),
    hideEmptySlots: Boolean(stored.hideEmptySlots),
    showTypeFilter: Boolean(stored.showTypeFilter),
    showSelectionOrder: stored.showSelectionOrder !== false,
    ...(typeof stored.typeFilter === 'string' && { typeFilter: stored.typeFilter }),
    ...(stored.ownColumns === true && { ownColumns: true }),
  };
}

/** A stored text that is missing or damaged gives nothing. */
export function parseStoredJson(text: string | null | undefined): unknown {
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function normaliseTileRectangle(stored: unknown): TileRectangle {
  const tile = asObject(stored);
  const w = clampInteger(roundOr(tile.w, 2), 2, 1, 4);
  const h = clampInteger(roundOr(tile.h, 2), 2, 1, 3);
  const x = clampInteger(roundOr(tile.x, 1), 1, 1, 13 - w);
  const y = clampInteger(roundOr(tile.y, 1), 1, 1, 13 - h);
  return { x, y, w, h };
}

/** The tile grid inside a panel. Only panels of fixtures have the filters and the order of selection. */
export function resolveWindowGridSettings(window: ControlWindow): GridSettings {
  const fallback = tileGridOf(window.view);
  const isFixtures = window.view === 'fixtures';
  return {
    rows: clampInteger(roundOr(window.gridRows, fallback.rows), fallback.rows, 1, 32),
    columns: clampInteger(roundOr(window.gridColumns, fallback.columns), fallback.columns, 1, 32),
    hideEmptySlots: isFixtures && Boolean(window.hideEmptyFixtureSlots),
    showTypeFilter: isFixtures && Boolean(window.showFixtureTypeFilter),
    showSelectionOrder: isFixtures && window.showFixtureSelectionOrder !== false,
    ...(isFixtures && window.fixtureTypeFilter && { typeFilter: window.fixtureTypeFilter }),
  };
}

/** The widest that a tile gets in a drawer. */
const WIDEST_TILE = 260;

/** A single column that nobody has chosen becomes as many as fill the drawer. */
export function fillDrawer(grid: GridSettings, width: number): GridSettings {
  if (grid.columns > 1 || grid.ownColumns) return grid;
  return { ...grid, columns: clampInteger(Math.ceil(width / WIDEST_TILE), 1, 1, 32) };
}

export function tileGridOf(view: string): PanelGrid {
  if (view === 'fixtures') return { rows: 6, columns: 6 };
  return view === 'groups' ? { rows: 4, columns: 1 } : { rows: 4, columns: 4 };
}
