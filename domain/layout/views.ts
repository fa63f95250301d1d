/*
 * Brings stored views and panels into a shape that fits their grid, and records the current panels
 * back into a view. Saved views pass each window through the same normalising step as the panels
 * kept for a show without a view. That step settles the size before the position, fills in
 * defaults by the kind of panel and carries unknown fields along. Unreadable input leads to
 * defaults or an empty record.
 */
import { isSameData, mapUnchanged } from '../core/identity';
import { createRecord, isRecord } from '../core/maps';
import { clampInteger, clampNumber, isFiniteNumber, isWholeNumber } from '../core/numbers';
import { asList, asObject, finiteOr, idOr, roundOr, textOr } from '../core/read';
import { capitalise } from '../core/text';
import type { ControlWindow, PanelGrid, PanelKind, SavedLayout } from '../records/layout';
import type { PaletteType } from '../records/palettes';
import { normalisePaletteType, paletteTypes } from '../show/items';
import { UniqueNumbers } from '../show/unique-numbers';
import { normaliseControlLayout } from './control-layout';
import {
  defaultViewGrid,
  normalisePanelGrid,
  normaliseTileRectangle,
  parseStoredJson,
  type TileRectangle,
  tileGridOf,
} from './grids';
import { panelTitles } from './panel-kinds';

/**
 * On 12 columns the first three stand side by side in rows 1 to 4, with the playbacks below in
 * rows 5 to 7.
 */
export const defaultViewWindows: readonly Readonly<ControlWindow>[] = [
  { id: 'win-fixtures', title: 'Fixtures', view: 'fixtures', x: 1, y: 1, w: 4, h: 4 },
  { id: 'win-attributes', title: 'Attribute Editor', view: 'programmer', x: 5, y: 1, w: 4, h: 4 },
  { id: 'win-palettes', title: 'Colour Palettes', view: 'palettes', paletteType: 'colour', x: 9, y: 1, w: 4, h: 4 },
  { id: 'win-playbacks', title: 'Playbacks', view: 'playbacks', x: 1, y: 5, w: 7, h: 3 },
];

/**
 * The windows are copied one by one, so changing a panel of this view leaves the shared defaults
 * alone. They are not normalised here, so settings such as playbacksPerPage are still absent.
 */
export function createDefaultView(): SavedLayout {
  return {
    id: 'view-default',
    slot: 1,
    name: 'Default',
    windows: defaultViewWindows.map((window) => ({ ...window })),
    gridRows: defaultViewGrid.rows,
    gridColumns: defaultViewGrid.columns,
    recordedAt: Date.now(),
  };
}

/** Brings stored views into shape. A legacy show's beam palettes were its gobo palettes too. */
export function normaliseSavedViews(stored: readonly unknown[], legacy = false): SavedLayout[] {
  // One register serves the whole list, so an earlier view keeps its slot and a later one with the
  // same number gets another.
  const slots = new UniqueNumbers();
  return stored.map((entry, index) => {
    const view = asObject(entry);
    const slot = isWholeNumber(view.slot) ? view.slot : index + 1;
    // The grid has to be settled before the windows, as they are fitted into it and not into the
    // stored numbers.
    const grid = normalisePanelGrid({ rows: view.gridRows, columns: view.gridColumns });
    // The stored fields come first, so unknown ones survive and the checked values below replace
    // the rest.
    return {
      ...(view as unknown as SavedLayout),
      id: idOr(view.id, 'layout'),
      slot: slots.take(slot),
      name: textOr(view.name, `View ${index + 1}`),
      windows: asList(view.windows)
        .filter(isRecord)
        .map((window) => normaliseViewWindow(legacy ? withGoboPalettes(window) : window, grid)),
      gridRows: grid.rows,
      gridColumns: grid.columns,
      recordedAt: finiteOr(view.recordedAt, 0),
    };
  });
}

/**
 * Adds gobo only where beam was offered without it: beam and colour become beam, colour and gobo.
 * A window without a list is left alone, because switcherTypes then offers every type anyway.
 */
function withGoboPalettes(window: Record<string, unknown>): Record<string, unknown> {
  const types = asList(window.paletteSwitcherTypes);
  if (window.view !== 'palettes' || !types.includes('beam') || types.includes('gobo')) return window;
  return { ...window, paletteSwitcherTypes: [...types, 'gobo'] };
}

/** Puts a panel into its grid and completes its settings. Settings that only some panels know stay as stored. */
export function normaliseViewWindow(stored: unknown, grid?: Partial<PanelGrid>): ControlWindow {
  // The cast checks nothing, so each value below is still read as if it could be of any type.
  const window = asObject(stored) as Partial<ControlWindow>;
  const { rows, columns } = normalisePanelGrid(grid);
  // Width and height come before x and y, whose upper limits depend on them. In 12 columns a panel
  // of width 6 stored at x 10 moves to 12 - 6 + 1 = 7.
  const w = clampInteger(roundOr(window.w, 4), 4, 1, columns);
  const h = clampInteger(roundOr(window.h, 3), 3, 1, rows);
  // The stored name dmx becomes patch; another unknown name passes through unchanged.
  const view = (window.view as string) === 'dmx' ? 'patch' : (window.view as PanelKind);
  const paletteType = normalisePaletteType(window.paletteType);
  const tiles = tileGridOf(view);
  // These four are taken out of the rest so that a stored value cannot slip through with it. Each
  // comes back below only if it is usable or the view calls for it.
  const {
    visualiserSceneHierarchyWidth: hierarchyWidth,
    visualiserScenePropertiesWidth: propertiesWidth,
    visualiser2DFixtureMimicSize: mimicSize,
    controlLayout,
    ...kept
  } = window;
  return {
    ...(kept as ControlWindow),
    id: idOr(window.id, 'window'),
    view,
    title: panelTitle(window, paletteType),
    x: clampInteger(roundOr(window.x, 1), 1, 1, columns - w + 1),
    y: clampInteger(roundOr(window.y, 1), 1, 1, rows - h + 1),
    w,
    h,
    paletteType,
    showPaletteSwitcher: Boolean(window.showPaletteSwitcher),
    paletteSwitcherTypes: switcherTypes(window.paletteSwitcherTypes),
    gridRows: clampInteger(roundOr(window.gridRows, tiles.rows), tiles.rows, 1, 32),
    gridColumns: clampInteger(roundOr(window.gridColumns, tiles.columns), tiles.columns, 1, 32),
    hideEmptyFixtureSlots: Boolean(window.hideEmptyFixtureSlots),
    showFixtureTypeFilter: Boolean(window.showFixtureTypeFilter),
    showFixtureSelectionOrder: window.showFixtureSelectionOrder !== false,
    playbacksPerPage: clampInteger(roundOr(window.playbacksPerPage, 12), 12, 4, 48),
    ...(isFiniteNumber(hierarchyWidth) && { visualiserSceneHierarchyWidth: clampNumber(hierarchyWidth, 210, 720) }),
    ...(isFiniteNumber(propertiesWidth) && { visualiserScenePropertiesWidth: clampNumber(propertiesWidth, 260, 720) }),
    ...(view === 'visualiser' && {
      visualiser2DFixtureMimicSize: mimicSize === 'small' || mimicSize === 'medium' ? mimicSize : 'large',
    }),
    trackingSheetVisible: Boolean(window.trackingSheetVisible),
    macroButtonsOnly: Boolean(window.macroButtonsOnly),
    hideHeader: Boolean(window.hideHeader),
    readOnly: Boolean(window.readOnly),
    locked: Boolean(window.locked),
    ...(view === 'control-layout' && { controlLayout: normaliseControlLayout(controlLayout) }),
  };
}

/**
 * Gets the window as stored, so it still sees the view dmx, which its caller has already renamed
 * in its own result.
 */
function panelTitle(window: Partial<ControlWindow>, paletteType: PaletteType): string {
  const view: string | undefined = window.view;
  const title = typeof window.title === 'string' ? window.title : '';
  const paletteTitle = `${capitalise(paletteType)} Palettes`;
  // Has to come before the check for a title of its own, or the stored one would win. Only the
  // exact words match: "focus Palettes" on a beam panel becomes "Beam Palettes", but "My Focus
  // Palettes" stays.
  if (view === 'palettes' && /^(?:gobo|focus) palettes$/i.test(title)) return paletteTitle;
  if (view === 'dmx') return 'Patch';
  if (title && !title.includes('undefinedundefined')) return title;
  return view === 'palettes' ? paletteTitle : (panelTitles.get(view ?? '') ?? 'Panel');
}

/**
 * No list at all means every type, while an empty list means none. The result follows the order of
 * paletteTypes and has no duplicates, whatever the stored order was.
 */
function switcherTypes(stored: unknown): PaletteType[] {
  if (!Array.isArray(stored)) return [...paletteTypes];
  const chosen = new Set(stored.map(normalisePaletteType));
  return paletteTypes.filter((type) => chosen.has(type));
}

/** The panels that a window keeps for a show without a view: the default ones when it has none that can be read. */
export function parseControlWindows(text: string | null | undefined, grid: Readonly<PanelGrid>): ControlWindow[] {
  const stored = asList(parseStoredJson(text)).filter(isRecord);
  // The defaults are fitted to the grid too: with 4 columns, the palettes panel moves from x 9 to
  // x 1.
  return (stored.length > 0 ? stored : defaultViewWindows).map((window) => normaliseViewWindow(window, grid));
}

export function parsePaletteLayouts(text: string | null | undefined): Record<string, TileRectangle> {
  const stored = parseStoredJson(text);
  if (!isRecord(stored)) return createRecord();
  // A tile keeps its key even when its place is incomplete; an empty object gives 2 by 2 at 1,1.
  return createRecord(Object.entries(stored).map(([tile, place]) => [tile, normaliseTileRectangle(place)]));
}

/** Records the panels on the screen into the active saved view; the same list comes back when nothing differs. */
export function recordSavedLayoutWindows(
  views: SavedLayout[],
  activeViewId: string | null,
  panels: ControlWindow[],
  grid: PanelGrid,
  time = Date.now(),
): SavedLayout[] {
  return mapUnchanged(views, (view) => {
    // Without an active view no id matches, and nothing is recorded.
    if (view.id !== activeViewId) return view;
    // Still carries the old recordedAt, so the comparison below sees only panels and grid. Setting
    // the new time here would make every call look like a change.
    const onScreen = { ...view, windows: panels, gridRows: grid.rows, gridColumns: grid.columns };
    return isSameData(onScreen, view) ? view : { ...onScreen, recordedAt: time };
  });
}
