import { createId } from '../../../domain/core/ids';
import {
  type ArrangeDirection,
  alignPixelCells,
  type CellPatches,
  type CellSelectionMode,
  type CellShape,
  cellsByFixture,
  distributePixelCells,
  transformPixelFixtures,
} from '../../../domain/pixel-mapper/arrange';
import type { PixelMapperCell, PixelMapperLayout } from '../../../domain/records/pixel-mapper';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { recordUndoHistory } from '../../app/history';
import { type ShowRecipe, updateShow } from '../../app/show-changes';
import { changePixelLayout } from './layouts';

/** The chosen cells of a layout, and what counts as one of them. */
export interface CellSelection {
  layout: PixelMapperLayout;
  cells: readonly PixelMapperCell[];
  mode: CellSelectionMode;
}

/** To be called before a hand moves cells: all of its way is one undo step. Quick steps by keys are one as well. */
export function beginCellDrag(app: App, { always = true } = {}): void {
  recordUndoHistory(app, 'Move pixel cells', { always });
}

/** A step of a drag, without an undo entry of its own. */
export function updatePixelMapperCells(app: App, layoutId: string, patches: CellPatches): void {
  updateShow(app, patchedCells(app, layoutId, patches), undefined, { history: false });
}

/** Made from the records themselves: a wall of thousands of cells follows the hand. */
function patchedCells(app: App, layoutId: string, patches: CellPatches): ShowRecipe {
  const changes = new Map(Object.entries(patches));
  const cells = byId(app.show.getState().show.pixelMapperLayouts)
    .get(layoutId)
    ?.cells.map((cell) => (changes.has(cell.id) ? { ...cell, ...changes.get(cell.id) } : cell));
  return ({ pixelMapperLayouts }) => {
    const layout = pixelMapperLayouts.find(({ id }) => id === layoutId);
    if (layout && cells) layout.cells = cells;
  };
}

export function alignPixelSelection(app: App, selection: CellSelection, direction: ArrangeDirection): void {
  arrange(app, selection, direction, alignPixelCells, 'Align', 'Aligned');
}

export function distributePixelSelection(app: App, selection: CellSelection, direction: ArrangeDirection): void {
  const isPair = countSelected(selection) < 3;
  if (isPair) alignPixelSelection(app, selection, direction);
  else arrange(app, selection, direction, distributePixelCells, 'Distribute', 'Distributed');
}

function arrange(
  app: App,
  selection: CellSelection,
  direction: ArrangeDirection,
  place: typeof alignPixelCells,
  verb: string,
  done: string,
): void {
  const { layout, cells, mode } = selection;
  const count = countSelected(selection);
  if (count < 2) return;
  const patches = place(cells, layout, direction, mode);
  updateShow(app, patchedCells(app, layout.id, patches), `${verb} pixel cells`);
  app.status.say(`${done} ${count} ${mode === 'fixtures' ? 'fixture(s)' : 'sub-fixture(s)'} ${direction}`);
}

/** Fixtures, or cells. */
export function countSelected({ cells, mode }: Pick<CellSelection, 'cells' | 'mode'>): number {
  return mode === 'fixtures' ? cellsByFixture(cells).size : cells.length;
}

/** Gives all selected cells a place or shape; fixtures take it as wholes. */
export function editSelectedCells(app: App, { layout, cells, mode }: CellSelection, shape: CellShape): void {
  const chosen = new Set(cells.map(({ id }) => id));
  const fixtureIds = new Set(cells.map(({ fixtureId }) => fixtureId));
  const changed =
    mode === 'fixtures'
      ? transformPixelFixtures(layout.cells, fixtureIds, shape, layout)
      : layout.cells.map((cell) => (chosen.has(cell.id) ? { ...cell, ...shape, layoutLinked: false } : cell));
  changePixelLayout(app, layout.id, (draft) => Object.assign(draft, { cells: changed }), 'Edit pixel cells');
}

/** A cell that is changed by itself no longer follows the cell layout of its fixture type. */
export function editCell(app: App, layoutId: string, cellId: string, fields: Partial<PixelMapperCell>): void {
  const change = ({ cells }: PixelMapperLayout) => {
    const cell = cells.find(({ id }) => id === cellId);
    if (cell) Object.assign(cell, fields, { layoutLinked: false });
  };
  changePixelLayout(app, layoutId, change, 'Edit pixel cell');
}

export function duplicateCell(app: App, layoutId: string, cell: PixelMapperCell): void {
  const copy = { ...cell, id: createId('pixel-cell'), x: cell.x + 1 };
  const add = ({ cells }: PixelMapperLayout) => cells.splice(cells.findIndex(({ id }) => id === cell.id) + 1, 0, copy);
  changePixelLayout(app, layoutId, add, 'Duplicate pixel cell');
}

export function removeCell(app: App, layoutId: string, cellId: string): void {
  const remove = (layout: PixelMapperLayout) => {
    layout.cells = layout.cells.filter(({ id }) => id !== cellId);
  };
  changePixelLayout(app, layoutId, remove, 'Remove pixel cell');
}
