import { type ElementType, memo } from 'react';
import { fitFontSizes } from './fit-font-sizes';

interface FitTextProps {
  children: string;
  as?: ElementType;
}

/** Nobody reads less than this: a longer name is cut instead. */
const SMALLEST = 6.5;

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
  const places = labels
    .map((label) => ({
      text: textOf(label),
      width: label.clientWidth,
      height: label.clientHeight,
      size: Number.parseFloat(getComputedStyle(label).fontSize),
    }))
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
  for (const { text } of places) text.style.visibility = '';
}
