const STEPS = 9;

/**
 * For each text the largest size up to its base that fits, to hundredths of a pixel and at least 1. All of them are
 * tried at once, because the page lays itself out anew for each try.
 */
export function fitFontSizes(bases: readonly number[], tryAll: (sizes: readonly number[]) => boolean[]): number[] {
  const atBase = tryAll(bases);
  if (atBase.every(Boolean)) return [...bases];
  const ranges = bases.map((base, text) => (atBase[text] ? { low: base, high: base } : { low: 1, high: base }));
  for (let step = 0; step < STEPS; step++) {
    const middles = ranges.map(({ low, high }) => (low + high) / 2);
    const fits = tryAll(middles);
    ranges.forEach((range, text) => {
      range[fits[text] ? 'low' : 'high'] = middles[text] ?? 1;
    });
  }
  return ranges.map(({ low }, text) => (atBase[text] ? low : Math.max(1, Math.floor(low * 100) / 100)));
}
