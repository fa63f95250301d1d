import { afterEach, expect, it, vi } from 'vitest';
import { followHostClock, keepFollowingHostClock, pageClock } from './clock';

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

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

it('catches up when the host has counted the hours that the computer slept, and never goes back', async () => {
  const start = pageClock.now();
  let ahead = 0;
  vi.useFakeTimers({ toFake: ['setInterval'] });
  keepFollowingHostClock({ getClock: async () => start + ahead });
  for (const [slept, follows] of [
    [900, 0],
    [3_600_000, 3_600_000],
    [0, 3_600_000],
  ] as const) {
    ahead = slept;
    await vi.advanceTimersByTimeAsync(5000);
    expect(Math.abs(pageClock.now() - start - follows)).toBeLessThan(200);
  }
});
