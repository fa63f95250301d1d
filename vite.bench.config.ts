import { readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { defineConfig } from 'vite';
import { pageScript } from './scripts/page-script.mjs';

// The measurements in `bench/` and their threads, each as a file of its own.
const files = readdirSync('bench').filter((file) => file.endsWith('.ts'));

export default defineConfig({
  plugins: [pageScript()],
  publicDir: false,
  build: {
    ssr: true,
    target: 'node20',
    outDir: 'build/bench',
    rolldownOptions: {
      input: Object.fromEntries(files.map((file) => [basename(file, '.ts'), `bench/${file}`])),
    },
  },
});
