import { clampNumber } from '../../core/numbers';
import { isColourMixKey } from '../../fixtures/attributes';
import { black, blendPixelColour } from '../../pixel-mapper/colours';
import { pixelLayerPainter } from '../../pixel-mapper/generators';
import { blurRadius, placeOnAxis } from '../../pixel-mapper/render';
import type { PixelColour, PixelMapperLayer, PixelMapperLayout } from '../../records/pixel-mapper';
import type { Show } from '../../records/show';
import { showIndex, type Target } from '../../show/show-index';
import { BlurredLayer } from './blurred-layer';
import { findSlot, type Plan } from './plan';

/** One attribute that a pixel drives. */
export interface PixelAttribute {
  key: string;
  slot: number;
  isColour: boolean;
}

/** A fixture or cell under the canvas. */
export interface PixelTarget {
  attributes: readonly PixelAttribute[];
  hasWhite: boolean;
  /** The points whose mean it shows. */
  points: Int32Array;
}

/** Which points of a canvas are read, and by whom. */
export interface PixelPlan {
  width: number;
  height: number;
  /** Index of each point in the canvas, row by row. */
  points: Int32Array;
  targets: readonly PixelTarget[];
}

const known = new WeakMap<PixelMapperLayout, { plan: Plan; pixelPlan: PixelPlan }>();

export function pixelPlan(show: Show, plan: Plan, layout: PixelMapperLayout): PixelPlan {
  const last = known.get(layout);
  if (last?.plan === plan) return last.pixelPlan;
  const made = buildPixelPlan(show, plan, layout);
  known.set(layout, { plan, pixelPlan: made });
  return made;
}

function buildPixelPlan(show: Show, plan: Plan, layout: PixelMapperLayout): PixelPlan {
  const index = showIndex(show);
  const width = Math.max(1, Math.round(layout.width));
  const height = Math.max(1, Math.round(layout.height));
  const places = new Map<number, number>();
  const pointOf = ({ x, y }: { x: number; y: number }) => {
    const column = clampNumber(Math.round(x), 0, width - 1);
    const pixel = clampNumber(Math.round(y), 0, height - 1) * width + column;
    const point = places.get(pixel) ?? places.size;
    places.set(pixel, point);
    return point;
  };
  // Cells of one id are one cell, the last of them.
  const pointOfCell = new Map(layout.cells.map((cell) => [cell.id, pointOf(cell)]));
  const pointsOfFixture = new Map<string, number[]>();
  for (const { id, fixtureId } of layout.cells) {
    const points = pointsOfFixture.get(fixtureId) ?? [];
    points.push(pointOfCell.get(id) as number);
    pointsOfFixture.set(fixtureId, points);
  }
  const targets: PixelTarget[] = [];
  for (const [fixtureId, points] of pointsOfFixture) {
    const target = index.target(fixtureId);
    if (target && !target.personality.segments?.length) targets.push(pixelTarget(plan, target, points));
  }
  for (const { id, fixtureId, segment } of layout.cells) {
    const segments = index.target(fixtureId)?.personality.segments ?? [];
    for (const { id: segmentId } of segment < 0 ? segments : segments.slice(segment, segment + 1)) {
      const target = index.target(`${fixtureId}.${segmentId}`);
      if (target) targets.push(pixelTarget(plan, target, [pointOfCell.get(id) as number]));
    }
  }
  return { width, height, points: Int32Array.from(places.keys()), targets };
}

function pixelTarget(plan: Plan, { id, unit }: Target, points: number[]): PixelTarget {
  return {
    attributes: unit.attributes
      .filter(({ key, group }) => isColourMixKey(key) || key === 'dimmer' || group === 'intensity')
      .map(({ key }) => ({ key, slot: findSlot(plan, id, key), isColour: isColourMixKey(key) })),
    hasWhite: unit.own.has('white'),
    points: Int32Array.from(points),
  };
}

/** The colours of the points. Nothing else is painted, save for what a blur brings in. */
export function renderPoints(
  { width, height, points }: PixelPlan,
  layers: readonly PixelMapperLayer[],
  bpm: number,
  time: number,
  audioLevel = 0,
): PixelColour[] {
  const colours: PixelColour[] = Array.from(points, () => black);
  for (const layer of layers) {
    if (!layer.enabled) continue;
    const paint = pixelLayerPainter(layer, bpm, time, audioLevel);
    const radius = blurRadius(layer.blur);
    const blurred = radius > 0 ? new BlurredLayer(paint, width, height, radius) : undefined;
    for (const [point, pixel] of points.entries()) {
      const top =
        blurred?.colourAt(pixel) ??
        paint(placeOnAxis(pixel % width, width), placeOnAxis(Math.floor(pixel / width), height));
      colours[point] = blendPixelColour(colours[point] as PixelColour, top, layer.blendMode);
    }
  }
  return colours;
}

export function meanColour(colours: readonly PixelColour[], points: Int32Array): PixelColour {
  const mean = { red: 0, green: 0, blue: 0, alpha: 1 };
  for (const point of points) {
    const colour = colours[point] as PixelColour;
    mean.red += colour.red;
    mean.green += colour.green;
    mean.blue += colour.blue;
  }
  mean.red /= points.length;
  mean.green /= points.length;
  mean.blue /= points.length;
  return mean;
}
