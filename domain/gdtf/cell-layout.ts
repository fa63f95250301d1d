import { hashText } from '../core/hash';
import { memoised } from '../core/identity';
import { createRecord, isRecord, ownValue } from '../core/maps';
import { isFiniteNumber } from '../core/numbers';
import type { CellLayout, CellLayoutCell, Personality, Segment } from '../records/fixture-types';
import type { GdtfGeometry } from '../records/gdtf';
import { fitCellGrid, roundCoordinate } from './cell-grid';
import { type GeometryPlace, locateGeometries } from './geometry-places';

export type CellArrangement =
  'left' | 'right' | 'top' | 'bottom' | 'horizontal' | 'vertical' | 'rotate' | 'mirror-x' | 'mirror-y';

export interface CellPosition {
  layoutX: number;
  layoutY: number;
}

const coordinates = ['layoutX', 'layoutY', 'physicalX', 'physicalY', 'physicalZ'] as const;

export function isCompleteCellLayout(layout: unknown): layout is CellLayoutCell {
  return (
    isRecord(layout) &&
    typeof layout.cellUUID === 'string' &&
    layout.cellUUID !== '' &&
    coordinates.every((field) => isFiniteNumber(layout[field]))
  );
}

/** The geometry that the cell's channels belong to, or an empty text. */
export function segmentGeometryName(segment: Segment): string {
  return segment.attributes.find((attribute) => attribute.gdtf?.geometry)?.gdtf?.geometry ?? '';
}

/** Stored with every layout: a different text means that the layout, moved by hand or not, is made anew. */
export function cellLayoutHash(value: unknown): string {
  return hashText(JSON.stringify(value)).toString(16);
}

/** The tree may be large, all modes of a fixture have the same one, and every save asks for every one of them. */
const geometryHashes = memoised((_geometries: GdtfGeometry[]) => new Map<string | undefined, string>());

function geometryHash(root: string | undefined, geometries: GdtfGeometry[] | undefined): string {
  const known = geometries && geometryHashes(geometries);
  const hash = known?.get(root) ?? cellLayoutHash([root, geometries]);
  known?.set(root, hash);
  return hash;
}

/**
 * Gives every cell its place on the grid of cell pickers, from the fixture's geometry. A layout that still fits the
 * fixture type stays, and so does the type itself, unless forced.
 */
export function buildCellLayout(personality: Personality, force = false): Personality {
  const { segments, metadata } = personality;
  if (!segments?.length) {
    if (personality.cellLayout === undefined) return personality;
    const { cellLayout, ...withoutLayout } = personality;
    return withoutLayout;
  }
  const structure = cellLayoutHash(segments.map((segment) => [segment.id, segmentGeometryName(segment)]));
  const geometry = geometryHash(metadata?.gdtfRootGeometry, metadata?.gdtfGeometries);
  const hasGeometries = metadata?.gdtfGeometries !== undefined;
  if (!force && isCurrent(personality.cellLayout, structure, hasGeometries ? geometry : undefined)) {
    if (segments.every((segment) => isCompleteCellLayout(segment.cellLayout))) return personality;
  }

  const geometries = locateGeometries(metadata?.gdtfGeometries, metadata?.gdtfRootGeometry);
  const places = segments.map((segment) =>
    hasGeometries ? geometries.find(segmentGeometryName(segment)) : storedPlace(segment),
  );
  const known = places.filter((place) => place !== undefined);
  const resolved = known.length === segments.length;
  const points = resolved ? fitCellGrid(known.map((place) => place.position)) : [];
  const spots = new Set(known.map((place) => place.position.map(roundCoordinate).join(' ')));
  return {
    ...personality,
    cellLayout: {
      version: 1,
      structure,
      geometry,
      source: resolved && (segments.length === 1 || spots.size > 1) ? 'geometry' : 'fallback',
      custom: false,
    },
    segments: segments.map((segment, index) => {
      const place = places[index];
      const [physicalX = 0, physicalY = 0, physicalZ = 0] = place?.position.map(roundCoordinate) ?? [];
      const cellLayout: CellLayoutCell = {
        cellUUID: segment.cellLayout?.cellUUID || createCellId(personality, segment),
        geometryUUID: place?.path,
        layoutX: points[index]?.x ?? index,
        layoutY: points[index]?.y ?? 0,
        physicalX,
        physicalY,
        physicalZ,
        geometryResolved: place !== undefined,
      };
      return { ...segment, cellLayout };
    }),
  };
}

function isCurrent(layout: CellLayout | undefined, structure: string, geometry: string | undefined): boolean {
  return (
    layout?.version === 1 && layout.structure === structure && (geometry === undefined || layout.geometry === geometry)
  );
}

/** Copies without geometry, such as those of the page's library cache, keep the positions found earlier. */
function storedPlace(segment: Segment): Pick<GeometryPlace, 'position' | 'path'> | undefined {
  const layout = segment.cellLayout;
  if (!isCompleteCellLayout(layout) || !layout.geometryResolved) return undefined;
  return {
    position: [layout.physicalX, layout.physicalY, layout.physicalZ],
    path: layout.geometryUUID ?? segmentGeometryName(segment),
  };
}

function createCellId({ sourceUuid, manufacturer, model, mode }: Personality, segment: Segment): string {
  return `cell-${cellLayoutHash([sourceUuid || manufacturer, model, mode, segment.id])}`;
}

/** Moves cells by hand; those without an entry stay where they are. */
export function setCustomCellPositions(
  personality: Personality,
  positions: Readonly<Record<string, CellPosition>>,
): Personality {
  if (!personality.cellLayout) return personality;
  return {
    ...personality,
    cellLayout: { ...personality.cellLayout, custom: true },
    segments: personality.segments?.map((segment) => {
      const position = ownValue(positions, segment.id);
      if (!segment.cellLayout || !isFiniteNumber(position?.layoutX) || !isFiniteNumber(position.layoutY)) {
        return segment;
      }
      const layoutX = roundCoordinate(position.layoutX);
      const layoutY = roundCoordinate(position.layoutY);
      return { ...segment, cellLayout: { ...segment.cellLayout, layoutX, layoutY } };
    }),
  };
}

export function arrangeCellLayout(
  personality: Personality,
  segmentIds: readonly string[],
  arrangement: CellArrangement,
): Personality {
  const cells = (personality.segments ?? []).flatMap(({ id, cellLayout }) =>
    cellLayout && segmentIds.includes(id) ? [{ id, x: cellLayout.layoutX, y: cellLayout.layoutY }] : [],
  );
  if (cells.length === 0) return personality;
  cells.sort((a, b) => (arrangement === 'horizontal' ? a.x - b.x : a.y - b.y));
  const minX = Math.min(...cells.map((cell) => cell.x));
  const maxX = Math.max(...cells.map((cell) => cell.x));
  const minY = Math.min(...cells.map((cell) => cell.y));
  const maxY = Math.max(...cells.map((cell) => cell.y));
  const centreX = (minX + maxX) / 2;
  const centreY = (minY + maxY) / 2;
  const steps = Math.max(1, cells.length - 1);
  const moves: Record<CellArrangement, (x: number, y: number, rank: number) => [x: number, y: number]> = {
    left: (_, y) => [minX, y],
    right: (_, y) => [maxX, y],
    top: (x) => [x, minY],
    bottom: (x) => [x, maxY],
    horizontal: (_, y, rank) => [minX + (rank * (maxX - minX)) / steps, y],
    vertical: (x, _, rank) => [x, minY + (rank * (maxY - minY)) / steps],
    rotate: (x, y) => [centreX - (y - centreY), centreY + (x - centreX)],
    'mirror-x': (x, y) => [minX + maxX - x, y],
    'mirror-y': (x, y) => [x, minY + maxY - y],
  };
  const positions = cells.map(({ id, x, y }, rank): [string, CellPosition] => {
    const [layoutX, layoutY] = moves[arrangement](x, y, rank);
    return [id, { layoutX, layoutY }];
  });
  return setCustomCellPositions(personality, createRecord(positions));
}

/** The part of the grid that the cells take up, in cells. */
export function cellLayoutBounds(segments: readonly Segment[]) {
  const xs = segments.map((segment, index) => segment.cellLayout?.layoutX ?? index);
  const ys = segments.map((segment) => segment.cellLayout?.layoutY ?? 0);
  const minX = xs.length > 0 ? Math.min(...xs) : 0;
  const minY = ys.length > 0 ? Math.min(...ys) : 0;
  return {
    minX,
    minY,
    width: Math.max(1, ...xs.map((x) => x - minX + 1)),
    height: Math.max(1, ...ys.map((y) => y - minY + 1)),
  };
}
