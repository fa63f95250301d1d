const longestPause = 3000;
const mostTaps = 5;

/** The taps that count after a new one: those of one hand in one go. All times in milliseconds. */
export function addTap(taps: readonly number[], now: number): number[] {
  return [...taps.filter((at) => now - at < longestPause), now].slice(-mostTaps);
}

/** Beats per minute; nothing after a single tap. */
export function tempoOfTaps(taps: readonly number[]): number | undefined {
  const [first, last] = [taps[0], taps.at(-1)];
  if (first === undefined || last === undefined || last === first) return undefined;
  return (60_000 * (taps.length - 1)) / (last - first);
}
