/** True when the console can be worked with fingers. */
export function detectTouchInterface(): boolean {
  if (typeof navigator === 'undefined') return false;
  return navigator.maxTouchPoints > 0 || matchMedia('(any-pointer: coarse)').matches;
}
