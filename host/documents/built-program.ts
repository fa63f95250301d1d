import { basename, join } from 'node:path';
import { build } from 'vite';

/** For tests: a module of this folder as a file that Node.js can run, in a process or thread of its own. */
export async function buildProgram(module: string, folder: string): Promise<string> {
  await build({
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    ssr: { noExternal: true },
    build: {
      ssr: join(import.meta.dirname, module),
      outDir: folder,
      rollupOptions: { output: { entryFileNames: '[name].mjs' } },
    },
  });
  return join(folder, basename(module).replace(/ts$/, 'mjs'));
}
