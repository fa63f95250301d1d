/*
 * Rebuilds an SVG text from lists of allowed names and returns it in one canonical form, or
 * throws. The text is checked for length and document types, parsed, and written again element by
 * element by an SvgWriter, which counts what it visits and sorts the attributes that pass. The
 * root gets its view box, size and paint on the way. parseButtonSvgCached wraps this for callers
 * that want undefined instead of an error, and keeps a small memory of answers for the whole
 * module.
 */
import { escapeXml } from '../core/text';
import { childElements, parseXml, type XmlElement } from '../core/xml';

// Artwork comes from files and from an AI service, and is drawn in windows, phones and prints. Only plain vector shapes
// pass, written in one form, so that equal drawings are equal texts.

const longestSvg = 131_072;
/**
 * The root counts, and so does an element that is then dropped, but not what lies inside a dropped
 * one.
 */
const mostElements = 2000;
const deepestNesting = 32;
const rememberedTexts = 64;
const svgNamespace = 'http://www.w3.org/2000/svg';

const shapes = new Set(['path', 'rect', 'circle', 'ellipse', 'line', 'polyline', 'polygon']);
const elements = new Set(['svg', 'g', 'defs', 'marker', 'clipPath', ...shapes]);
const paints = new Set(['fill', 'stroke']);
const references = new Set(['clip-path', 'marker-start', 'marker-mid', 'marker-end']);
/** What a style attribute may set. */
const styleProperties = new Set([
  'fill',
  'stroke',
  'stroke-width',
  'stroke-linecap',
  'stroke-linejoin',
  'fill-rule',
  'opacity',
  'fill-opacity',
  'stroke-opacity',
]);
const attributes = new Set([
  ...['viewBox', 'x', 'y', 'x1', 'x2', 'y1', 'y2', 'cx', 'cy', 'r', 'rx', 'ry', 'width', 'height', 'd', 'points'],
  ...['transform', 'id', 'vector-effect', 'stroke-miterlimit', 'stroke-dasharray', 'stroke-dashoffset', 'clip-rule'],
  ...['markerWidth', 'markerHeight', 'refX', 'refY', 'orient', 'markerUnits', 'clipPathUnits'],
  ...references,
  ...styleProperties,
]);

/**
 * Has to match the whole value: "rgba(0, 50%, 1, .5)" and "red" pass, "url(#a)" does not.
 */
const paint = /^(none|transparent|currentColor|#[0-9a-f]{3,8}|(rgb|hsl)a?\([\d\s.,%+-]*\)|[a-z]+)$/i;
const localReference = /^url\(#[a-z_][a-z0-9_.-]*\)$/i;
const suspicious = /url\s*\(|javascript:|https?:|data:|[<>]/i;

/** The drawing in its one form; refused with an error that says why. What it leaves open is filled with the paint. */
export function sanitiseButtonSvg(text: unknown, fill = '#ffffff'): string {
  if (typeof text !== 'string' || text.length > longestSvg) throw new Error('SVG must be smaller than 128 KB.');
  const source = text
    .trim()
    .replace(/^```(svg|xml)?\s*/i, '')
    .replace(/\s*```$/, '');
  // Comes before parsing, so that the parser is not given a document type at all.
  if (/<!(DOCTYPE|ENTITY)/i.test(source)) throw new Error('SVG document types and entities are not supported.');
  const writer = new SvgWriter(fill);
  const svg = writer.write(parseRoot(source), 0);
  // Known only after writing, because the writer notes shapes as it meets them.
  if (!writer.hasShapes) {
    throw new Error('SVG must contain vector shapes or paths (not a bitmap or text). Export text as paths first.');
  }
  return svg;
}

function parseRoot(source: string): XmlElement {
  try {
    const root = parseXml(source).documentElement;
    if (root?.localName === 'svg') return root;
  } catch {
    // Told below, in words that help more than the parser's.
  }
  throw new Error('Choose a valid SVG image.');
}

class SvgWriter {
  hasShapes = false;
  private visited = 0;

  constructor(private readonly fill: string) {}

  write(element: XmlElement, depth: number): string {
    this.visited += 1;
    // The root is at depth 0, so 32 levels below it pass. Checking before the children are visited
    // also keeps the recursion short.
    if (this.visited > mostElements || depth > deepestNesting) {
      throw new Error('SVG is too complex for a palette button.');
    }
    const name = element.localName ?? '';
    // Returns before the children are visited, so a dropped element takes its whole content with
    // it. An element without a namespace passes, as artwork may lack the xmlns.
    if (!elements.has(name) || (element.namespaceURI && element.namespaceURI !== svgNamespace)) return '';
    if (shapes.has(name)) this.hasShapes = true;
    const kept = keptAttributes(element);
    if (depth === 0) completeRoot(kept, this.fill);
    // Sorting with a fixed locale gives the same order on each machine, which the comparison of
    // drawings as texts relies on.
    const written = [...kept]
      .sort(([a], [b]) => a.localeCompare(b, 'en'))
      .map(([attribute, value]) => ` ${attribute}="${escapeXml(value)}"`);
    const children = childElements(element).map((child) => this.write(child, depth + 1));
    return `<${name}${written.join('')}>${children.join('')}</${name}>`;
  }
}

function keptAttributes(element: XmlElement): Map<string, string> {
  const kept = new Map<string, string>();
  for (const { name, value } of element.attributes) {
    if (attributes.has(name)) kept.set(name, value);
  }
  // Runs after the attributes, so that a style replaces an attribute of the same name, as it does
  // in a browser.
  for (const declaration of (element.getAttribute('style') ?? '').split(';')) {
    const colon = declaration.indexOf(':');
    // Without a colon the index is -1, and slice(0, -1) would turn "fillx" into "fill". Math.max
    // makes the name empty instead.
    const property = declaration.slice(0, Math.max(0, colon)).trim();
    if (styleProperties.has(property)) kept.set(property, declaration.slice(colon + 1).trim());
  }
  // Values are judged after merging, so those from styles meet the same tests as those from
  // attributes.
  for (const [name, value] of kept) {
    const plain = value.replace(/[\t\n\r]/g, ' ');
    if (isSafe(name, plain)) kept.set(name, plain);
    else kept.delete(name);
  }
  return kept;
}

function isSafe(name: string, value: string): boolean {
  if (paints.has(name)) return paint.test(value.trim());
  if (references.has(name)) return localReference.test(value);
  return !suspicious.test(value);
}

/** The drawing fills its button. */
function completeRoot(kept: Map<string, string>, fill: string): void {
  // Has to be read before width and height are set to 100% below, which would otherwise be taken
  // for a size of 100 by 100.
  const viewBox = kept.get('viewBox')?.trim() || viewBoxFromSize(kept);
  const numbers = viewBox.split(/[\s,]+/).map(Number);
  const [, , width = 0, height = 0] = numbers;
  if (numbers.length !== 4 || !numbers.every(Number.isFinite) || width <= 0 || height <= 0) {
    throw new Error('SVG has an invalid viewBox.');
  }
  kept.set('viewBox', viewBox);
  kept.set('xmlns', svgNamespace);
  kept.set('width', '100%');
  kept.set('height', '100%');
  if (!kept.has('fill')) kept.set('fill', fill);
}

function viewBoxFromSize(kept: Map<string, string>): string {
  const width = Number.parseFloat(kept.get('width') ?? '');
  const height = Number.parseFloat(kept.get('height') ?? '');
  return width > 0 && height > 0 ? `0 0 ${width} ${height}` : '0 0 100 100';
}

const parsed = new Map<string, string | undefined>();

/** The sanitised drawing, or nothing when it is refused. Buttons ask for it many times a second. */
export function parseButtonSvgCached(text: unknown): string | undefined {
  if (typeof text !== 'string' || !text || text.length > longestSvg) return undefined;
  // Asks has() first, because a refusal is remembered as undefined and would otherwise be parsed
  // again at each call.
  if (parsed.has(text)) return parsed.get(text);
  let svg: string | undefined;
  try {
    svg = sanitiseButtonSvg(text);
  } catch {
    svg = undefined;
  }
  // A Map keeps the order of insertion, so its first key is the text stored longest ago. Being
  // asked for again does not renew a text's place.
  const [oldest] = parsed.keys();
  if (parsed.size >= rememberedTexts && oldest !== undefined) parsed.delete(oldest);
  parsed.set(text, svg);
  return svg;
}
