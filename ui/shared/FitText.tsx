import { type ElementType, memo, type ReactNode } from 'react';
import { fitFontSizes } from '../../domain/layout/fit-font-sizes';

interface FitTextProps {
  children: string;
  as?: ElementType;
}

/** Nobody reads less than this at a desk: a longer name is cut instead. */
const SMALLEST = 10;
/** In less width three dots would take the place of letters. */
const LEAST_FOR_DOTS = 48;

/** A name that gets smaller until it fits its place. */
export const FitText = memo(function FitText({ children, as: Label = 'strong' }: FitTextProps) {
  // A new text is a new label, and a new label is measured.
  return (
    <Label key={children} ref={keepFitted} className="fitted-slot-label" title={children}>
      <span className="fitted-slot-text">{withTail(children)}</span>
    </Label>
  );
});

/** The number at the end of a name stays when the name is cut: "RGBW 10" must not read "RGBW 1". */
function withTail(name: string): ReactNode {
  const [, stem, tail] = /^(.*\s)(\d{1,3})$/.exec(name) ?? [];
  if (!stem) return name;
  return (
    <>
      <span>{stem}</span>
      <span>{tail}</span>
    </>
  );
}

/** Reports new labels and changed ones together, after layout and before the screen is drawn. */
let sizes: ResizeObserver | undefined;

function keepFitted(label: HTMLElement): () => void {
  sizes ??= new ResizeObserver((entries) => fitLabels(entries.map(({ target }) => target as HTMLElement)));
  sizes.observe(label);
  return () => sizes?.unobserve(label);
}

const textOf = (label: HTMLElement) => label.firstElementChild as HTMLElement;

/**
 * What has been found out for a text in its place: each try lays the page out anew, and views come and go with the same
 * keys.
 */
const found = new Map<string, number>();
const REMEMBERED = 5000;

function fitLabels(labels: HTMLElement[]): void {
  if (document.fonts.status === 'loading') {
    for (const label of labels) textOf(label).style.visibility = 'hidden';
    document.fonts.ready.then(() => fitLabels(labels.filter((label) => label.isConnected)));
    return;
  }
  if (found.size > REMEMBERED) found.clear();
  // A label is as high as its text: the size that it got in another place must not decide how many lines it has here.
  for (const label of labels) textOf(label).removeAttribute('style');
  const places = labels
    .map((label) => {
      const text = textOf(label);
      const { fontSize, lineHeight } = getComputedStyle(label);
      const { clientWidth: width, clientHeight: height } = label;
      const { scrollWidth, scrollHeight } = text;
      return {
        ...{ text, width, height },
        fits: scrollWidth <= width && scrollHeight <= height,
        lines: Math.max(1, Math.round(height / Number.parseFloat(lineHeight))),
        size: Number.parseFloat(fontSize),
        key: [fontSize, width, height, scrollWidth, scrollHeight, text.textContent].join(' '),
      };
    })
    .filter(({ width, height, fits }) => width > 0 && height > 0 && !fits);
  const unknown = places.filter(({ key }) => !found.has(key));
  const tryAll = (tried: typeof places, fontSizes: readonly number[]) => {
    tried.forEach(({ text }, place) => {
      text.style.fontSize = `${fontSizes[place]}px`;
    });
    return tried.map(({ text, width, height }) => text.scrollWidth <= width && text.scrollHeight <= height);
  };
  // Names that will be cut need no more than this one try.
  const fitting = tryAll(
    unknown,
    unknown.map(() => SMALLEST),
  );
  for (const [place, { key }] of unknown.entries()) if (!fitting[place]) found.set(key, 0);
  const smaller = unknown.filter((_, place) => fitting[place]);
  fitFontSizes(
    smaller.map(({ size }) => size),
    (fontSizes) => tryAll(smaller, fontSizes),
  ).forEach((size, place) => {
    found.set(smaller[place]?.key ?? '', size);
  });
  for (const { text, width, lines, key } of places) {
    const size = found.get(key) ?? SMALLEST;
    text.style.fontSize = `${Math.max(size, SMALLEST)}px`;
    if (size >= SMALLEST) continue;
    // The only line is filled to its end.
    if (lines === 1) text.style.wordBreak = 'break-all';
    if (width >= LEAST_FOR_DOTS) text.style.setProperty('--lines', String(lines));
  }
}
