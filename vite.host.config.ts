import { readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { defineConfig } from 'vite';
import { pageScript } from './scripts/page-script.mjs';

// The host and its threads: every `*-worker.ts` outside the `page/` folders becomes a file of its own beside `main.js`.
const workers = readdirSync('host', { recursive: true, encoding: 'utf8' })
  .map((file) => `host/${file.replaceAll('\\', '/')}`)
  .filter((file) => file.endsWith('-worker.ts') && !file.includes('/page/'));

export default defineConfig({
  plugins: [pageScript()],
  publicDir: false,
  build: {
    ssr: true,
    target: 'node20',
    outDir: 'build/host',
    emptyOutDir: false, // the pages stand beside it
    rolldownOptions: {
      input: Object.fromEntries(['host/main.ts', ...workers].map((file) => [basename(file, '.ts'), file])),
    },
  },
});
