// Pixel layouts, the live pixel mapper and stored looks, as they come from files.

import { isRecord } from '../core/maps';
import { clampInteger, clampNumber, isFiniteNumber } from '../core/numbers';
import { asList, asObject, finiteOr, textOr } from '../core/read';
import type {
  PixelMapperCell,
  PixelMapperLayout,
  PixelMapperSettings,
  PixelMapperSnapshot,
} from '../records/pixel-mapper';
import { normalisePixelLayers } from './layers';

/** Size of a new layout in cells. */
export const defaultPixelCanvas = { width: 50, height: 30 };

/** At least one layout, since the pixel mapper always shows one. */
export function normalisePixelMapperLayouts(stored: unknown): PixelMapperLayout[] {
  const layouts = asList(stored).filter(isRecord);
  if (layouts.length === 0) {
    return [{ id: 'pixel-layout-1', name: 'Pixel Layout 1', ...defaultPixelCanvas, cells: [] }];
  }
  return layouts.map((layout, index) => ({
    id: textOr(layout.id, `pixel-layout-${index + 1}`),
    name: textOr(layout.name, `Pixel Layout ${index + 1}`),
    width: clampInteger(layout.width || 16, 16, 1, 128),
    height: clampInteger(layout.height || 8, 8, 1, 128),
    cells: asList(layout.cells)
      .filter(isRecord)
      .map((cell, place) => normaliseCell(cell, `pixel-cell-${index + 1}-${place + 1}`)),
  }));
}

function normaliseCell(stored: Record<string, unknown>, id: string): PixelMapperCell {
  const cell: PixelMapperCell = {
    id: textOr(stored.id, id),
    fixtureId: textOr(stored.fixtureId, ''),
    segment: finiteOr(stored.segment, 0),
    x: finiteOr(stored.x, 0),
    y: finiteOr(stored.y, 0),
    rotation: finiteOr(stored.rotation, 0),
    scaleX: Math.max(0.05, finiteOr(stored.scaleX, 1)),
    scaleY: Math.max(0.05, finiteOr(stored.scaleY, 1)),
    mirrorX: Boolean(stored.mirrorX),
    mirrorY: Boolean(stored.mirrorY),
  };
  const layoutPosition = normaliseLayoutPosition(stored.layoutPosition);
  if (layoutPosition) cell.layoutPosition = layoutPosition;
  if (typeof stored.layoutLinked === 'boolean') cell.layoutLinked = stored.layoutLinked;
  return cell;
}

function normaliseLayoutPosition(stored: unknown): PixelMapperCell['layoutPosition'] {
  if (!isRecord(stored)) return undefined;
  const { x, y, unit, unitX, unitY } = stored;
  if (!isFiniteNumber(x) || !isFiniteNumber(y) || !isFiniteNumber(unit)) return undefined;
  return {
    x,
    y,
    unit,
    ...(isFiniteNumber(unitX) && { unitX }),
    ...(isFiniteNumber(unitY) && { unitY }),
  };
}

/** The live setting. It keeps its layout when that still exists. */
export function normalisePixelMapperSettings(
  stored: unknown,
  layouts: readonly PixelMapperLayout[],
): PixelMapperSettings {
  const fields = asObject(stored);
  return {
    enabled: Boolean(fields.enabled),
    ...normalisePixelMapperSnapshot(fields, layouts, layouts[0]?.id ?? ''),
    masterOpacity: clampNumber(finiteOr(fields.masterOpacity, 1), 0, 1),
    previewMode: fields.previewMode === 'full' ? 'full' : 'fixtures',
  };
}

/** The look of a cue or palette. One whose layout is gone moves to the live setting's. */
export function normalisePixelMapperSnapshot(
  stored: Record<string, unknown>,
  layouts: readonly PixelMapperLayout[],
  liveLayoutId: string,
): PixelMapperSnapshot {
  return {
    layoutId: layouts.find((layout) => layout.id === stored.layoutId)?.id ?? liveLayoutId,
    bpm: clampNumber(finiteOr(stored.bpm, 120), 20, 300),
    layers: normalisePixelLayers(stored.layers),
  };
}
