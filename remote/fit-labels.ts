import { fitFontSizes } from '../domain/layout/fit-font-sizes';

/** Two lines of the label's own size. */
const BOX = 2.24;
/** Nobody reads less than this: a longer name is cut instead. */
const SMALLEST = 10;
const MOST_KNOWN = 1000;

/** What each label was fitted for. */
const fitted = new WeakMap<Element, string>();
const knownSizes = new Map<string, number>();
const resizes = new ResizeObserver((entries) => fitAll(entries.map(({ target }) => target as HTMLElement)));

/** Names get smaller until they fit into two lines. Only new texts and new widths are measured. */
export function fitLabels(content: Element): void {
  const changed: HTMLElement[] = [];
  for (const label of content.querySelectorAll<HTMLElement>('.slot-label')) {
    if (!fitted.has(label)) resizes.observe(label);
    else if (fitted.get(label)?.startsWith(`${label.textContent}\n`)) continue;
    changed.push(label);
  }
  if (changed.length > 0) fitAll(changed);
}

const textOf = (label: HTMLElement) => label.firstElementChild as HTMLElement;

function fitAll(labels: readonly HTMLElement[]): void {
  if (document.fonts.status === 'loading') {
    for (const label of labels) {
      fitted.set(label, `${label.textContent}\n`);
      textOf(label).style.visibility = 'hidden';
    }
    document.fonts.ready.then(() => {
      for (const label of labels) textOf(label).style.visibility = '';
      fitAll(labels);
    });
    return;
  }
  const places = labels.flatMap((label) => {
    const width = label.clientWidth;
    if (width === 0) return [];
    const size = Number.parseFloat(getComputedStyle(label).fontSize);
    const place = `${label.textContent}\n${width} ${size}`;
    return fitted.get(label) === place ? [] : [{ label, text: textOf(label), width, size, place }];
  });
  for (const { label, place } of places) fitted.set(label, place);
  const show = ({ text, size }: (typeof places)[number], wanted: number) => {
    text.style.fontSize = wanted < size ? `${Math.max(wanted, SMALLEST)}px` : '';
  };
  const fresh = places.filter(({ place }) => !knownSizes.has(place));
  const sizes = fitFontSizes(
    fresh.map(({ size }) => size),
    (tried) => {
      fresh.forEach(({ text }, at) => {
        text.style.fontSize = `${tried[at]}px`;
      });
      return fresh.map(
        ({ text, width, size }) => text.scrollWidth <= width && text.offsetHeight <= Math.ceil(BOX * size),
      );
    },
  );
  if (knownSizes.size > MOST_KNOWN) knownSizes.clear();
  fresh.forEach(({ place, size }, at) => void knownSizes.set(place, sizes[at] ?? size));
  for (const place of places) show(place, knownSizes.get(place.place) ?? place.size);
}
