import { takeKeys } from './keyboard';
import css from './surface.css?inline';

// The one element in which the shell draws menus and dialogs, out of reach of the page's styles and scripts.

const element = document.createElement('kestrane-shell');
const root = element.attachShadow({ mode: 'closed' });
const style = document.createElement('style');
style.textContent = css;
root.append(style);
// What is pressed here is not the page's business.
for (const type of ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click', 'dblclick', 'wheel', 'contextmenu']) {
  element.addEventListener(type, (event) => event.stopPropagation());
}

function showSurface(): void {
  if (!element.isConnected) document.documentElement.append(element);
}

export function draw<Node extends HTMLElement>(node: Node): Node {
  showSurface();
  root.append(node);
  return node;
}

export function make<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<Omit<HTMLElementTagNameMap[Tag], 'style'>> = {},
  ...children: (Node | string | false | undefined)[]
): HTMLElementTagNameMap[Tag] {
  const node = Object.assign(document.createElement(tag), properties);
  node.append(...children.filter((child) => child !== false && child !== undefined));
  return node;
}

export function icon(...paths: string[]): SVGSVGElement {
  const svg = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  svg.setAttribute('viewBox', '0 0 24 24');
  svg.setAttribute('aria-hidden', 'true');
  for (const d of paths) {
    const path = document.createElementNS('http://www.w3.org/2000/svg', 'path');
    path.setAttribute('d', d);
    svg.append(path);
  }
  return svg;
}

/**
 * Puts a dialog over everything in the window until `close` is called. It gets every key; what `onKey` does not answer
 * does what it always does in a dialog, and Escape cancels.
 */
export function openDialog(
  dialog: HTMLDialogElement,
  cancel: () => void,
  onKey: (event: KeyboardEvent) => void = () => {},
) {
  const giveBackKeys = takeKeys(onKey);
  dialog.addEventListener('cancel', (event) => {
    event.preventDefault();
    cancel();
  });
  // A press beside its fields and keys would give the dialog itself the focus, and the next keys would do nothing.
  dialog.addEventListener('focus', ({ relatedTarget }) => {
    if (relatedTarget instanceof HTMLElement) relatedTarget.focus();
  });
  draw(dialog).showModal();
  return function close() {
    if (!dialog.isConnected) return;
    giveBackKeys();
    dialog.close(); // the page has the focus back where it was
    dialog.remove();
  };
}
