import { type FabricObject, Group, Line, Point, Polygon } from 'fabric';
import {
  arrowheadLength,
  arrowheadPoints,
  arrowId,
  dashPattern,
  readArrowId,
} from '../../../../domain/button-drawings/arrows';
import { type DrawingStyle, firstStyle, hexOf, isSeen, strokeOf } from './style';

/** What an arrow is made of. It is made anew whenever something of it changes. */
type ArrowStyle = Omit<DrawingStyle, 'fill' | 'isFillTransparent'>;

export interface Arrow extends Group {
  id: string;
  /** Kept by the snapshots of the canvas. */
  buttonDrawingArrow: ArrowStyle;
}

export const isArrow = (object: FabricObject | undefined): object is Arrow =>
  object instanceof Group && 'buttonDrawingArrow' in object && Boolean(object.buttonDrawingArrow);

let made = 0;
const newSuffix = () => {
  made += 1;
  return `${Date.now().toString(36)}-${made}`;
};

/** It lies along its line, so that its frame does as well. */
export function createArrow(from: Point, to: Point, style: ArrowStyle, suffix = newSuffix()): Arrow {
  const { strokeWidth, arrowSize, arrowShape, lineStyle, start, end } = style;
  const stroke = strokeOf({ ...firstStyle, ...style });
  const half = from.distanceFrom(to) / 2;
  const line = new Line([-half, 0, half, 0], {
    ...{ stroke, strokeWidth, strokeLineCap: 'round', strokeMiterLimit: 1, strokeUniform: true },
    strokeDashArray: dashPattern(lineStyle, strokeWidth),
  });
  // A head that isn't shown is there all the same, and keeps its size.
  const head = (isShown: boolean, left: number, angle: number) =>
    new Polygon(arrowheadPoints(arrowShape, arrowSize), {
      ...{ left, top: 0, angle, fill: stroke, stroke, strokeWidth: 0 },
      opacity: Number(isShown),
    });
  const arrow = new Group([line, head(start, -half, 180), head(end, half, 0)], {
    id: arrowId(style, suffix),
    buttonDrawingArrow: style,
  } as object) as Arrow;
  const angle = (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI;
  arrow.set({ ...from.midPointFrom(to), angle });
  arrow.setPositionByOrigin(from.midPointFrom(to), 'center', 'center');
  arrow.setCoords();
  return arrow;
}

/** Where the line begins and ends on the canvas, however the arrow was turned and stretched. */
function endsOf(line: Line): [Point, Point] {
  const { x1, y1, x2, y2 } = line.calcLinePoints();
  const matrix = line.calcTransformMatrix();
  return [new Point(x1, y1).transform(matrix), new Point(x2, y2).transform(matrix)];
}

/** The same arrow with another look, or as it should be after it was stretched. */
export function remakeArrow(arrow: Arrow, changed: Partial<ArrowStyle> = {}): Arrow {
  const [from, to] = endsOf(arrow.item(0) as Line);
  return createArrow(from, to, { ...arrow.buttonDrawingArrow, ...changed }, readArrowId(arrow.id)?.suffix);
}

/** The arrow that a line and the two objects after it have been; none when they are something else. */
export function readArrow([line, start, end]: readonly FabricObject[]): Arrow | undefined {
  if (!(line instanceof Line) || !(start instanceof Polygon) || !(end instanceof Polygon)) return undefined;
  const look = readArrowId((line as { id?: string }).id);
  const [from, to] = endsOf(line);
  const isAt = (head: Polygon, point: Point) => head.getCenterPoint().distanceFrom(point) < 1 + head.width / 20;
  // Without its id only the places of the heads tell it from any line between two shapes.
  if (!look && !(isAt(start, from) && isAt(end, to) && start.points.length === 3 && end.points.length === 3)) {
    return undefined;
  }
  const arrowShape = look?.arrowShape ?? 'triangle';
  return createArrow(
    from,
    to,
    {
      ...{
        stroke: hexOf(line.stroke),
        isStrokeTransparent: !isSeen(line.stroke),
        strokeWidth: line.strokeWidth,
        arrowShape,
      },
      arrowSize: end.width / arrowheadLength(arrowShape) || Math.max(6, 3.4 * line.strokeWidth),
      lineStyle: look?.lineStyle ?? 'solid',
      start: look?.start ?? start.opacity > 0,
      end: look?.end ?? end.opacity > 0,
    },
    look?.suffix,
  );
}
