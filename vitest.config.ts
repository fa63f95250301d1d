import { defineConfig } from 'vitest/config';
import { pageScript } from './scripts/page-script.mjs';

// The files of a worker share what they import. None may leave anything behind in it.
const unit = { environment: 'node', testTimeout: 20_000, isolate: false } as const;

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [pageScript()],
        test: { ...unit, name: 'domain', include: ['domain/**/*.test.ts'] },
      },
      {
        plugins: [pageScript()],
        test: { ...unit, name: 'unit', include: ['{host,ui,workers,remote,scripts}/**/*.test.{ts,tsx}'] },
      },
      {
        test: {
          name: 'application',
          include: ['tests/**/*.test.ts'],
          environment: 'node',
          testTimeout: 120_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 15_000 } },
          // Each starts a browser or two: after the unit tests, and few at a time.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
        },
      },
    ],
  },
});
