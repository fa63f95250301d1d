import { parseButtonSvgCached } from '../../../domain/button-drawings/parse';
import { memoised } from '../../../domain/core/identity';
import type { ButtonDrawing } from '../../../domain/records/button-drawings';
import { byId } from '../../../domain/show/show-index';

// A picture fills its key, wherever on its sheet it was drawn. How large it is only the page can tell.

const shapes = ['path', 'rect', 'circle', 'ellipse', 'line', 'polyline', 'polygon'];
const markers = ['marker-start', 'marker-mid', 'marker-end'];
const rememberedTexts = 64;

const fitted = new Map<string, string>();

/** The sanitised drawing, as large as what it draws; empty when it is refused. */
function fitButtonSvgViewBox(text: string | undefined): string {
  const svg = parseButtonSvgCached(text);
  if (!svg) return '';
  const known = fitted.get(svg);
  if (known !== undefined) return known;
  const viewBox = measure(svg);
  if (!viewBox) return svg;
  const fit = svg.replace(/ viewBox="[^"]*"/, ` viewBox="${viewBox}"`);
  fitted.set(svg, fit).set(fit, fit);
  for (const oldest of fitted.keys()) {
    if (fitted.size <= rememberedTexts) break;
    fitted.delete(oldest);
  }
  return fit;
}

/** For an image element, which runs and loads nothing of what it shows. */
const svgDataUrl = (text: string | undefined): string =>
  `data:image/svg+xml;charset=utf-8,${encodeURIComponent(fitButtonSvgViewBox(text))}`;

/** Kept as long as the drawing, so that a view full of them is not measured again. */
export const drawingUrl = memoised(({ svg }: ButtonDrawing) =>
  parseButtonSvgCached(svg) ? svgDataUrl(svg) : undefined,
);

/** The picture of a key; nothing for a drawing that is gone or refused. */
export function buttonDrawingUrl(
  drawings: readonly ButtonDrawing[],
  id: string | null | undefined,
  ownSvg?: string,
): string | undefined {
  const drawing = id ? byId(drawings).get(id) : undefined;
  return (drawing && drawingUrl(drawing)) ?? (parseButtonSvgCached(ownSvg) ? svgDataUrl(ownSvg) : undefined);
}

let sheet: ShadowRoot | undefined;

/** Out of sight, and out of reach for the page: the names in a drawing are its own. */
function createSheet(): ShadowRoot {
  const host = document.createElement('div');
  host.setAttribute('aria-hidden', 'true');
  host.style.cssText =
    'position:fixed;left:-10000px;top:0;width:1000px;height:1000px;visibility:hidden;pointer-events:none;contain:strict';
  document.body.append(host);
  return host.attachShadow({ mode: 'closed' });
}

/** The place and size of all that is drawn, with room for its lines. */
function measure(svg: string): string | undefined {
  if (typeof document === 'undefined' || !document.body) return undefined;
  sheet ??= createSheet();
  try {
    sheet.innerHTML = svg;
    const root = sheet.firstElementChild as SVGSVGElement;
    const { x, y, width, height } = root.getBBox();
    if (![x, y, width, height].every(Number.isFinite) || Math.max(width, height) <= 0) return undefined;
    const toRoot = root.getScreenCTM()?.inverse();
    const drawn = [...root.querySelectorAll<SVGGraphicsElement>(shapes.join())].filter(
      (shape) => !shape.closest('defs, marker, clipPath'),
    );
    const margin = Math.max(
      0.5,
      0.02 * Math.max(width, height),
      ...drawn.map((shape) => lineRoom(root, shape, toRoot)),
    );
    return [x - margin, y - margin, width + 2 * margin, height + 2 * margin].join(' ');
  } catch {
    return undefined;
  } finally {
    sheet.replaceChildren();
  }
}

/** How far a shape's line and the markers on it may reach beyond the shape. */
function lineRoom(root: SVGSVGElement, shape: SVGGraphicsElement, toRoot: DOMMatrix | undefined): number {
  const { stroke, strokeWidth, strokeMiterlimit } = getComputedStyle(shape);
  const toScreen = shape.getScreenCTM();
  const matrix = toRoot && toScreen ? toRoot.multiply(toScreen) : undefined;
  const scale = matrix ? Math.max(Math.hypot(matrix.a, matrix.b), Math.hypot(matrix.c, matrix.d)) : 1;
  const width = Number.parseFloat(strokeWidth) || 0;
  const miter = Math.max(1, Number.parseFloat(strokeMiterlimit) || 4);
  const onMarkers = markers.map((attribute) => {
    const id = /^url\(#(.*)\)$/.exec(shape.getAttribute(attribute) ?? '')?.[1];
    const marker = id && root.querySelector(`marker[id="${id}"]`);
    if (!marker) return 0;
    const size = (side: string) => Number.parseFloat(marker.getAttribute(side) ?? '') || 3;
    const unit = marker.getAttribute('markerUnits') === 'userSpaceOnUse' ? 1 : width;
    return Math.max(size('markerWidth'), size('markerHeight')) * scale * unit;
  });
  return Math.max(stroke === 'none' ? 0 : (width / 2) * scale * miter, ...onMarkers);
}
