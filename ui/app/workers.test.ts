import { expect, it, vi } from 'vitest';
import { readGdtf } from './files/gdtf-reader';
import { createTestApp } from './testing';
import type { StartWorker } from './workers';

it('a worker that fails is named and ended, and the operator reads what it was about', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const worker = Object.assign(new EventTarget(), {
    postMessage: () => void worker.dispatchEvent(Object.assign(new Event('error'), { message: 'Out of memory' })),
    terminate: vi.fn(),
  });
  const app = createTestApp({ startWorker: (() => worker) as unknown as StartWorker });
  await expect(readGdtf(app, new File([], 'lamp.gdtf'))).rejects.toThrow('lamp.gdtf could not be read.');
  expect(warn.mock.calls).toEqual([['The worker "gdtf-reader" has failed:', 'Out of memory']]);
  expect(worker.terminate).toHaveBeenCalledOnce();
  warn.mockRestore();
});
