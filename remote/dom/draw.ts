import type { Control } from './control';
import { type Child, type Piece, piecesOf } from './pieces';

const SVG = 'http://www.w3.org/2000/svg';
const svgTags = new Set(['svg', 'use', 'image']);

const controls = new WeakMap<Element, Control>();
const drawn = new WeakMap<Element, readonly Piece[]>();

/** Fields that somebody is filling in: what stands in them is theirs. */
export const inHand = new Set<Element>();

/** The control at this place of the page. */
export function controlAt(place: EventTarget | null): { element: HTMLElement; control: Control } | undefined {
  for (let at = place instanceof Element ? place : null; at; at = at.parentElement) {
    const control = controls.get(at);
    if (control) return at.matches(':disabled') ? undefined : { element: at as HTMLElement, control };
  }
  return undefined;
}

export function setControl(element: Element, control: Control): void {
  controls.set(element, control);
}

/** Makes the element show this. What hasn't changed isn't touched, so the focus, open disclosures and scroll positions stay. */
export function draw(element: Element, ...content: Child[]): void {
  const pieces = piecesOf(content);
  drawChildren(element, drawn.get(element) ?? [], pieces);
  drawn.set(element, pieces);
}

function drawChildren(parent: Element, before: readonly Piece[], after: readonly Piece[]): void {
  const isSame = before.length === after.length && before.every((piece, place) => fits(piece, after[place]));
  if (isSame) {
    after.forEach((piece, place) => void drawPiece(before[place], piece));
    return;
  }
  const free = new Map<string, Piece[]>();
  for (const piece of before) {
    const name = nameOf(piece);
    const same = free.get(name);
    if (same) same.push(piece);
    else free.set(name, [piece]);
  }
  const kept = after.map((piece) => free.get(nameOf(piece))?.shift());
  for (const pieces of free.values()) for (const { node } of pieces) node?.remove();
  let next = parent.firstChild;
  after.forEach((piece, place) => {
    const node = drawPiece(kept[place], piece);
    if (node === next) next = next.nextSibling;
    else parent.insertBefore(node, next);
  });
}

const fits = (a: Piece, b: Piece | undefined) => a.tag === b?.tag && a.key === b.key;
const nameOf = ({ tag, key = '' }: Piece) => `${tag} ${key}`;

function drawPiece(before: Piece | undefined, piece: Piece): Element | Text {
  if (piece.tag === '#text') {
    const node = before?.node ?? document.createTextNode('');
    if (before?.text !== piece.text) node.textContent = piece.text;
    piece.node = node;
    return node as Text;
  }
  const node = (before?.node ?? createElement(piece.tag)) as HTMLElement;
  piece.node = node;
  if (piece.control) controls.set(node, piece.control);
  else controls.delete(node);
  // An open list of choices closes when its choices change.
  if (before && piece.tag === 'select' && inHand.has(node)) {
    Object.assign(piece, { children: before.children, attributes: before.attributes, style: before.style });
    return node;
  }
  writeAttributes(node, before?.attributes ?? {}, piece.attributes);
  writeStyle(node, before?.style ?? {}, piece.style);
  drawChildren(node, before?.children ?? [], piece.children);
  writeValue(node, piece);
  return node;
}

function createElement(tag: string): Element {
  return svgTags.has(tag) ? document.createElementNS(SVG, tag) : document.createElement(tag);
}

function writeAttributes(node: Element, before: Piece['attributes'], after: Piece['attributes']): void {
  for (const name in after) {
    const value = after[name];
    // A finger that marks cells shows at once what it does, and the desk has the last word.
    const isKnown = name === 'aria-pressed' ? node.getAttribute(name) === String(value) : value === before[name];
    if (isKnown) continue;
    if (value === undefined || (value === false && !name.startsWith('aria-'))) node.removeAttribute(name);
    else node.setAttribute(name, value === true && !name.startsWith('aria-') ? '' : String(value));
  }
  for (const name in before) if (!(name in after)) node.removeAttribute(name);
}

function writeStyle(node: HTMLElement, before: Piece['style'], after: Piece['style']): void {
  for (const name in after) {
    const value = after[name];
    if (value !== before[name]) node.style.setProperty(name, value === undefined ? null : String(value));
  }
  for (const name in before) if (!(name in after)) node.style.removeProperty(name);
}

function writeValue(node: Element, { value, checked }: Piece): void {
  if (inHand.has(node)) return;
  if (checked !== undefined) (node as HTMLInputElement).checked = checked;
  if (value === undefined) return;
  const field = node as HTMLInputElement;
  if (field.value !== value) field.value = value;
  if (field.type === 'range') fillSlider(field);
}

/** The lit part of its track. */
export function fillSlider({ value, min, max, style }: HTMLInputElement): void {
  const [from, to] = [Number(min), Number(max)];
  const percent = to > from ? ((Number(value) - from) / (to - from)) * 100 : 0;
  const text = percent.toFixed(1);
  if (style.getPropertyValue('--value') !== text) style.setProperty('--value', text);
}
