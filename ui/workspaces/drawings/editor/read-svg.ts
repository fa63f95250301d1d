import { Circle, Ellipse, type FabricObject, loadSVGFromString, type Point } from 'fabric';
import { readArrow } from './arrow';
import { settle } from './objects';

/** The keys that lie on the left side of the canvas. */
const TOOLS_WIDTH = 84;
/** A drawing that takes less of the canvas is made larger. */
const SMALLEST_SHARE = 0.35;

/** The objects of a drawing, in the middle of a canvas of that size and large enough to be worked on. */
export async function readSvg(svg: string, canvas: { width: number; height: number; center: Point }) {
  const { objects } = await loadSVGFromString(svg);
  const found = objects.filter((object) => object !== null).map(asEllipse);
  place(found, canvas);
  return joinArrows(found.map(settle));
}

/** Of a circle only both sides at once could be stretched. */
function asEllipse(object: FabricObject): FabricObject {
  if (!(object instanceof Circle)) return object;
  const { type: _, ...options } = object.toObject();
  return new Ellipse({ ...options, rx: object.radius, ry: object.radius, clipPath: object.clipPath });
}

/** A drawing that was made here stays as it is. One from elsewhere may be as small as an icon, or lie beside the canvas. */
function place(objects: readonly FabricObject[], { width, height, center }: Parameters<typeof readSvg>[1]): void {
  const boxes = objects.map((object) => object.getBoundingRect());
  const left = Math.min(...boxes.map((box) => box.left));
  const top = Math.min(...boxes.map((box) => box.top));
  const right = Math.max(...boxes.map((box) => box.left + box.width));
  const bottom = Math.max(...boxes.map((box) => box.top + box.height));
  const share = Math.max((right - left) / width, (bottom - top) / height);
  const isInside = left >= TOOLS_WIDTH && top >= 0 && right <= width && bottom <= height;
  if (!(share > 0) || (isInside && share > SMALLEST_SHARE)) return;
  const scale = share > SMALLEST_SHARE && share < 0.9 ? 1 : 0.7 / share;
  for (const object of objects) {
    object.set({
      ...{ scaleX: object.scaleX * scale, scaleY: object.scaleY * scale },
      left: center.x + (object.left - (left + right) / 2) * scale,
      top: center.y + (object.top - (top + bottom) / 2) * scale,
    });
  }
}

function joinArrows(objects: readonly FabricObject[]): FabricObject[] {
  const joined: FabricObject[] = [];
  for (let at = 0; at < objects.length; at += 1) {
    const arrow = readArrow(objects.slice(at, at + 3));
    const object = arrow ?? objects[at];
    if (object) joined.push(object);
    if (arrow) at += 2;
  }
  return joined;
}
