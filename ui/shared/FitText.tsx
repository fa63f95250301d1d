import type { ElementType } from 'react';

/** A name that gets smaller until it fits its place. */
export function FitText({ children, as: Label = 'strong' }: { children: string; as?: ElementType }) {
  // A new text is a new label: it is measured before the screen is drawn, so nobody sees it at a wrong size.
  return (
    <Label key={children} ref={keepFitted} className="fitted-slot-label" title={children}>
      <span className="fitted-slot-text">{children}</span>
    </Label>
  );
}

const fitted = new Map<Element, () => void>();
let sizes: ResizeObserver | undefined;

function keepFitted(label: HTMLElement): () => void {
  sizes ??= new ResizeObserver((entries) => {
    for (const entry of entries) fitted.get(entry.target)?.();
  });
  const span = label.firstElementChild as HTMLElement;
  let fittedFor = '';
  const refit = () => {
    if (!fitted.has(label)) return;
    const { clientWidth, clientHeight } = label;
    if (document.fonts.status === 'loading') {
      span.style.visibility = 'hidden';
      document.fonts.ready.then(refit);
      return;
    }
    const base = Number.parseFloat(getComputedStyle(label).fontSize);
    const place = `${clientWidth}:${clientHeight}:${base}`;
    if (place === fittedFor) return;
    if (clientWidth <= 0 || clientHeight <= 0) {
      span.style.visibility = 'hidden';
      return;
    }
    fittedFor = place;
    const size = fitFontSize(base, (tried) => {
      span.style.fontSize = `${tried}px`;
      return span.scrollWidth <= clientWidth && span.scrollHeight <= clientHeight;
    });
    span.style.fontSize = `${size}px`;
    span.style.visibility = '';
  };
  fitted.set(label, refit);
  sizes.observe(label);
  refit();
  return () => {
    fitted.delete(label);
    sizes?.unobserve(label);
  };
}

/** The largest size up to `base` that fits, to hundredths of a pixel and at least 1. */
export function fitFontSize(base: number, fits: (size: number) => boolean): number {
  if (fits(base)) return base;
  let low = 1;
  let high = base;
  for (let step = 0; step < 9; step++) {
    const middle = (low + high) / 2;
    if (fits(middle)) low = middle;
    else high = middle;
  }
  return Math.max(1, Math.floor(low * 100) / 100);
}
