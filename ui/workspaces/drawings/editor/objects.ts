import { Ellipse, type FabricObject, Line, Path, Point, Polyline, Rect, util } from 'fabric';
import { dashPattern, lineStyleOf } from '../../../../domain/button-drawings/arrows';
import { type Arrow, isArrow, remakeArrow } from './arrow';
import { type DrawingStyle, fillOf, hexOf, isSeen, strokeOf } from './style';

/** Round lines have no points that stick out, and a key leaves no room for them. */
export function lineOptions(style: DrawingStyle) {
  const { strokeWidth, lineStyle } = style;
  return {
    ...{ stroke: strokeOf(style), strokeWidth, strokeDashArray: dashPattern(lineStyle, strokeWidth) },
    ...({ strokeLineCap: 'round', strokeLineJoin: 'round', strokeMiterLimit: 1, strokeUniform: true } as const),
  };
}

/**
 * The object after it was stretched: its size goes into its geometry, so that its line is as thick on the key as it is here.
 * What can't take it in has a line that stretches along.
 */
export function settle(object: FabricObject): FabricObject {
  if (isArrow(object)) return remakeArrow(object);
  const { scaleX, scaleY, strokeUniform } = object;
  const center = object.getCenterPoint();
  const ratio = Math.sqrt(Math.abs(scaleX * scaleY)) || 1;
  const isSettled = !object.clipPath && !object.skewX && !object.skewY && stretch(object, scaleX, scaleY);
  if (isSettled) object.set({ scaleX: 1, scaleY: 1 });
  if (isSettled !== strokeUniform) widen(object, isSettled ? ratio : 1 / ratio);
  object.set({ strokeUniform: isSettled, dirty: true });
  object.setPositionByOrigin(center, 'center', 'center');
  object.setCoords();
  return object;
}

function widen(object: FabricObject, ratio: number): void {
  const { strokeWidth, strokeDashArray, strokeDashOffset } = object;
  object.set({
    strokeWidth: strokeWidth * ratio,
    strokeDashArray: strokeDashArray?.map((length) => length * ratio) ?? null,
    strokeDashOffset: strokeDashOffset * ratio,
  });
}

/** False for an object that has no geometry of its own. */
function stretch(object: FabricObject, x: number, y: number): boolean {
  if (object instanceof Rect) {
    object.set({ width: object.width * x, height: object.height * y, rx: object.rx * x, ry: object.ry * y });
  } else if (object instanceof Ellipse) object.set({ rx: object.rx * x, ry: object.ry * y });
  else if (object instanceof Line) object.set({ width: object.width * x, height: object.height * y });
  else if (object instanceof Polyline) {
    object.points = object.points.map((point) => new Point(point.x * x, point.y * y));
    object.setDimensions();
  } else if (object instanceof Path) {
    object.path = util.transformPath(object.path, [x, 0, 0, y, 0, 0], new Point(0, 0));
    object.setDimensions();
  } else return false;
  return true;
}

/** Lines have no inside. A path has one when it was filled before, as in a picture from elsewhere. */
const hasInside = (object: FabricObject) =>
  !(object instanceof Line) && !(object instanceof Path && !isSeen(object.fill));

/** Only what has changed: another width leaves the colours alone. */
export function restyle(object: FabricObject, style: DrawingStyle, changed: Partial<DrawingStyle>): FabricObject {
  if (isArrow(object)) return remakeArrow(object, changed);
  if (('fill' in changed || 'isFillTransparent' in changed) && hasInside(object)) object.set({ fill: fillOf(style) });
  if ('stroke' in changed || 'isStrokeTransparent' in changed) object.set({ stroke: strokeOf(style) });
  if ('strokeWidth' in changed) {
    const before = lineStyleOf(object.strokeDashArray, object.strokeWidth);
    if (object.strokeWidth > 0) widen(object, style.strokeWidth / object.strokeWidth);
    else object.set({ strokeWidth: style.strokeWidth });
    if (before) object.set({ strokeDashArray: dashPattern(before, style.strokeWidth) });
  }
  if ('lineStyle' in changed) {
    const { strokeDashArray, strokeLineCap, strokeLineJoin } = lineOptions({
      ...style,
      strokeWidth: object.strokeWidth,
    });
    object.set({ strokeDashArray, strokeLineCap, strokeLineJoin });
  }
  object.set({ dirty: true });
  object.setCoords();
  return object;
}

/** What the fields show of an object that is selected alone. */
export function styleOf(object: FabricObject | Arrow): Partial<DrawingStyle> {
  if (isArrow(object)) return object.buttonDrawingArrow;
  const { fill, stroke, strokeWidth, strokeDashArray } = object;
  return {
    ...(hasInside(object) && { isFillTransparent: !isSeen(fill), ...(isSeen(fill) && { fill: hexOf(fill) }) }),
    ...{ isStrokeTransparent: !isSeen(stroke), ...(isSeen(stroke) && { stroke: hexOf(stroke) }) },
    ...(isSeen(stroke) && { strokeWidth, lineStyle: lineStyleOf(strokeDashArray, strokeWidth) ?? 'solid' }),
  };
}
