import { afterEach, expect, it, vi } from 'vitest';

afterEach(() => {
  vi.doUnmock('./kept-light');
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it('keeps light that rests again and again, so that a crash after a long scene finds it new', async () => {
  vi.useFakeTimers();
  let keptAt = 0;
  const keepLight = () => {
    keptAt = Date.now();
  };
  vi.doMock('./kept-light', () => ({ keptLight: async () => undefined, keepLight }));
  const listen = vi.fn();
  vi.stubGlobal('addEventListener', listen);
  await import('./output-engine');
  listen.mock.lastCall?.[1]({ data: { type: 'lit', effectTime: 0 }, ports: [] });
  await vi.advanceTimersByTimeAsync(30 * 60_000);
  expect(Date.now() - keptAt).toBeLessThan(2 * 60_000);
});
