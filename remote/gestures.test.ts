import { expect, test, vi } from 'vitest';
import { watchGlide } from './gestures';

test('a page glides as long as it moves after a swipe, and not when it is only drawn elsewhere', () => {
  vi.useFakeTimers();
  const page = new EventTarget();
  const isGliding = watchGlide(page as Document);
  const after = (pause: number, ...events: string[]) => {
    vi.advanceTimersByTime(pause);
    for (const name of events) page.dispatchEvent(new Event(name));
    return isGliding();
  };
  expect(after(1000, 'scroll')).toBe(false);
  expect(after(1000, 'pointercancel', 'scroll', 'touchend')).toBe(true);
  for (let frame = 0; frame < 5; frame++) expect(after(60, 'scroll')).toBe(true);
  expect(after(120)).toBe(false);
  expect(after(0, 'touchend', 'scroll')).toBe(false);
  vi.useRealTimers();
});
