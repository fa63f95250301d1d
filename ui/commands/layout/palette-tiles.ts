/*
 * Moves, resizes and places palette tiles. The three commands differ only in their label and
 * patch; `change` takes the undo step, works out the new rectangle and stores it under the id of
 * the tile.
 */
import { ownValue } from '../../../domain/core/maps';
import { normaliseTileRectangle, type TileRectangle } from '../../../domain/layout/grids';
import type { App } from '../../app/app';
import { recordUndoHistory } from '../../app/history';

// Where the tiles of palettes stand on their grid of 12 by 12. `tile` is the place of one that was never moved.

export function movePaletteTile(app: App, id: string, tile: TileRectangle, dx: number, dy: number): void {
  change(app, 'Move palette tile', id, tile, ({ x, y }) => ({ x: x + dx, y: y + dy }));
}

export function resizePaletteTile(app: App, id: string, tile: TileRectangle, dw: number, dh: number): void {
  change(app, 'Resize palette tile', id, tile, ({ w, h }) => ({ w: w + dw, h: h + dh }));
}

export function updatePaletteTile(app: App, id: string, tile: TileRectangle): void {
  change(app, 'Update palette tile', id, tile, () => tile);
}

function change(
  app: App,
  label: string,
  id: string,
  tile: TileRectangle,
  patch: (tile: TileRectangle) => Partial<TileRectangle>,
): void {
  recordUndoHistory(app, label);
  const { paletteLayouts } = app.layout.getState();
  const before = normaliseTileRectangle(ownValue(paletteLayouts, id) ?? tile);
  // The patch sees the fitted rectangle, and its result is fitted again: a tile 2 wide at x 10,
  // moved by 5, ends at 11.
  const changed = normaliseTileRectangle({ ...before, ...patch(before) });
  app.layout.setState({ paletteLayouts: { ...paletteLayouts, [id]: changed } });
}
