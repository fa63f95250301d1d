/*
 * Checks that a shutdown finishes and stops the healthy task even when one task throws and another
 * never settles.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { RuntimeShutdown } from './runtime-shutdown';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('ends although a device hangs and a service fails', async () => {
  vi.useFakeTimers();
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const shutdown = new RuntimeShutdown();
  const stopped: string[] = [];
  shutdown.addImmediate('Failed to close it:', () => {
    throw new Error('gone');
  });
  shutdown.add(() => new Promise(() => {}));
  shutdown.add(() => stopped.push('server'));
  const ended = shutdown.start();
  expect(shutdown.start()).toBe(ended);
  // The fake clock passes the 5-second limit, which ends the wait for the hanging task and brings
  // the second warning.
  await vi.advanceTimersByTimeAsync(10_000);
  await ended;
  expect(stopped).toEqual(['server']);
  expect(warn.mock.calls.map(([text]) => text)).toEqual(['Failed to close it:', 'Runtime shutdown task failed:']);
});
