import { defineConfig } from 'vitest/config';
import { pageScript } from './scripts/page-script.mjs';

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [pageScript()],
        test: {
          name: 'unit',
          include: ['{domain,host,ui,workers,remote,scripts}/**/*.test.{ts,tsx}'],
          environment: 'node',
          testTimeout: 20_000,
        },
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
