import { afterEach, expect, it, vi } from 'vitest';
import { followHostClock, pageClock } from './clock';

afterEach(() => void vi.restoreAllMocks());

it('takes over the clock of the host, and goes on when that of the system is set', async () => {
  // The first answer comes late, and must not count.
  const ways = [200, 0, 0, 0, 0];
  const host = () => 5_000_000 + performance.now();
  const getClock = async () => {
    const time = host();
    await new Promise((resolve) => setTimeout(resolve, ways.shift()));
    return time;
  };
  await followHostClock({ getClock });
  expect(Math.abs(pageClock.now() - host())).toBeLessThan(50);
  vi.spyOn(Date, 'now').mockReturnValue(0);
  expect(Math.abs(pageClock.now() - host())).toBeLessThan(50);
  expect(pageClock.date()).toBe(0);
});
