import type { CellSelectionMode, CellShape } from '../../../domain/pixel-mapper/arrange';
import { mean, pixelToPercent } from '../../../domain/pixel-mapper/placement';
import type { PixelMapperCell, PixelMapperLayout } from '../../../domain/records/pixel-mapper';

/** What the fields of several cells show: the place and shape of the first, and in which of them the others differ. */
export function batchReference(
  { width, height }: PixelMapperLayout,
  cells: readonly PixelMapperCell[],
  mode: CellSelectionMode,
): { shape: CellShape; mixed: ReadonlySet<keyof CellShape> } {
  const [first] = cells;
  const own = cells.filter(({ fixtureId }) => fixtureId === first?.fixtureId);
  const { x, y } = mode === 'fixtures' ? mean(own) : (first ?? { x: 0, y: 0 });
  const read: Record<keyof CellShape, (cell: PixelMapperCell) => unknown> = {
    x: (cell) => pixelToPercent(cell.x, width),
    y: (cell) => pixelToPercent(cell.y, height),
    rotation: ({ rotation = 0 }) => rotation,
    scaleX: ({ scaleX = 1 }) => scaleX,
    scaleY: ({ scaleY = 1 }) => scaleY,
    mirrorX: ({ mirrorX = false }) => mirrorX,
    mirrorY: ({ mirrorY = false }) => mirrorY,
  };
  const keys = Object.keys(read) as (keyof CellShape)[];
  const mixed = new Set(keys.filter((key) => cells.some((cell) => read[key](cell) !== (first && read[key](first)))));
  const isMirrored = (key: 'mirrorX' | 'mirrorY') => cells.every((cell) => cell[key] === true);
  const { rotation, scaleX, scaleY } = first ?? {};
  const shape = { x, y, rotation, scaleX, scaleY, mirrorX: isMirrored('mirrorX'), mirrorY: isMirrored('mirrorY') };
  return { shape, mixed };
}
