import { readFileSync } from 'node:fs';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

/** The host shows it in its About box. */
const applicationIcon: Plugin = {
  name: 'application-icon',
  generateBundle() {
    const fileName = 'kestrane-icon.png';
    this.emitFile({ type: 'asset', fileName, source: readFileSync(`assets/${fileName}`) });
  },
};

// The pages of the windows.
export default defineConfig({
  root: 'ui',
  plugins: [react(), applicationIcon],
  worker: { format: 'es' },
  build: {
    outDir: '../build/host/site',
    emptyOutDir: true,
    target: 'chrome140',
    chunkSizeWarningLimit: 4000,
  },
});
