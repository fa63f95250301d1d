import { clampNumber } from '../../../../domain/core/numbers';
import type { PlanPoint, PlanScene } from './scene';

/** How the plan lies on the screen. */
export interface PlanCamera {
  /** Pixels of a metre. */
  scale: number;
  /** The point in the middle of the picture. */
  centre: PlanPoint;
}

export interface Size {
  width: number;
  height: number;
}

const closest = 400;
const farthest = 2;
/** A single lamp doesn't fill the picture, in metres. */
const leastWidth = 8;
const leastDepth = 4;
/** Room for the symbols at the edge, and for the keys that float on the picture. */
const margin = { side: 44, top: 36, topWithKeys: 80, bottom: 96 };
/** A smaller picture has smaller margins, or there would be nothing between them. */
const fullMargins = 400;

export function toScreen({ scale, centre }: PlanCamera, { width, height }: Size, { x, y }: PlanPoint): PlanPoint {
  return { x: width / 2 + (x - centre.x) * scale, y: height / 2 + (y - centre.y) * scale };
}

export function toStage({ scale, centre }: PlanCamera, { width, height }: Size, { x, y }: PlanPoint): PlanPoint {
  return { x: centre.x + (x - width / 2) / scale, y: centre.y + (y - height / 2) / scale };
}

/** The rig as large as it can be, with room for the names to its left and for keys above it. */
export function fitPlan({ lamps, places }: PlanScene, size: Size, nameRoom: number, hasKeys: boolean): PlanCamera {
  const points = [...lamps, ...places.flatMap(({ outlines, label }) => outlines?.flat() ?? [label])];
  const x = extent(
    points.map((point) => point.x),
    leastWidth,
  );
  const y = extent(
    points.map((point) => point.y),
    leastDepth,
  );
  const share = (pixels: number) => Math.min(1, pixels / fullMargins);
  const down = share(size.height);
  const side = margin.side * share(size.width);
  const left = side + nameRoom;
  const top = (hasKeys ? margin.topWithKeys : margin.top) * down;
  const bottom = margin.bottom * down;
  const scale = clampNumber(
    Math.min((size.width - left - side) / x.size, (size.height - top - bottom) / y.size),
    farthest,
    closest,
  );
  const aside = { x: (left - side) / 2 / scale, y: (top - bottom) / 2 / scale };
  return { scale, centre: { x: x.middle - aside.x, y: y.middle - aside.y } };
}

function extent(values: readonly number[], least: number): { middle: number; size: number } {
  const known = values.filter(Number.isFinite);
  if (known.length === 0) return { middle: 0, size: least };
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const value of known) {
    low = Math.min(low, value);
    high = Math.max(high, value);
  }
  return { middle: (low + high) / 2, size: Math.max(least, high - low) };
}

/** What lies under the pointer stays there. */
export function zoomPlan(camera: PlanCamera, size: Size, at: PlanPoint, factor: number): PlanCamera {
  const scale = clampNumber(camera.scale * factor, farthest, closest);
  const held = toStage(camera, size, at);
  const moved = toStage({ ...camera, scale }, size, at);
  return { scale, centre: { x: camera.centre.x + held.x - moved.x, y: camera.centre.y + held.y - moved.y } };
}

export function panPlan({ scale, centre }: PlanCamera, way: PlanPoint): PlanCamera {
  return { scale, centre: { x: centre.x - way.x / scale, y: centre.y - way.y / scale } };
}
