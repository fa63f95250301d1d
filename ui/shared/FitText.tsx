import { type ElementType, memo } from 'react';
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
      <span className="fitted-slot-text">{children}</span>
    </Label>
  );
});

/** Reports new labels and changed ones together, after layout and before the screen is drawn. */
let sizes: ResizeObserver | undefined;

function keepFitted(label: HTMLElement): () => void {
  sizes ??= new ResizeObserver((entries) => fitLabels(entries.map(({ target }) => target as HTMLElement)));
  sizes.observe(label);
  return () => sizes?.unobserve(label);
}

const textOf = (label: HTMLElement) => label.firstElementChild as HTMLElement;

function fitLabels(labels: HTMLElement[]): void {
  if (document.fonts.status === 'loading') {
    for (const label of labels) textOf(label).style.visibility = 'hidden';
    document.fonts.ready.then(() => fitLabels(labels.filter((label) => label.isConnected)));
    return;
  }
  // A label is as high as its text: the size that it got in another place must not decide how many lines it has here.
  for (const label of labels) textOf(label).removeAttribute('style');
  const places = labels
    .map((label) => {
      const { fontSize, lineHeight } = getComputedStyle(label);
      const { clientWidth: width, clientHeight: height } = label;
      const lines = Math.max(1, Math.round(height / Number.parseFloat(lineHeight)));
      return { text: textOf(label), width, height, lines, size: Number.parseFloat(fontSize) };
    })
    .filter(({ width, height }) => width > 0 && height > 0);
  const show = (fontSizes: readonly number[]) =>
    places.forEach(({ text }, place) => {
      text.style.fontSize = `${fontSizes[place]}px`;
    });
  const fitted = fitFontSizes(
    places.map(({ size }) => size),
    (fontSizes) => {
      show(fontSizes);
      return places.map(({ text, width, height }) => text.scrollWidth <= width && text.scrollHeight <= height);
    },
  );
  show(fitted.map((size) => Math.max(size, SMALLEST)));
  places.forEach(({ text, width, lines }, place) => {
    if ((fitted[place] ?? 0) >= SMALLEST) return;
    // The only line is filled to its end: "Fixture 1" says more than "Fixture".
    if (lines === 1) text.style.wordBreak = 'break-all';
    if (width >= LEAST_FOR_DOTS) text.style.setProperty('--lines', String(lines));
  });
}
