import { readFileSync } from 'node:fs';
import path from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { OLDEST_BROWSER } from './host/shell/find-browser.mjs';

/** The host shows it in its About box. */
const applicationIcon: Plugin = {
  name: 'application-icon',
  generateBundle() {
    const fileName = 'kestrane-icon.png';
    this.emitFile({ type: 'asset', fileName, source: readFileSync(`assets/${fileName}`) });
  },
};

/** All that the console begins with comes beside the page's first script, not after it. What is loaded with `lazy` waits. */
const filesBeside: Plugin = {
  name: 'files-beside',
  transformIndexHtml: {
    order: 'post',
    handler: (_html, { bundle = {}, chunk }) =>
      Object.values(bundle)
        .filter((file) => file.name === 'workspaces' || chunk?.imports.includes(file.fileName))
        .map(({ fileName }) => ({
          tag: 'link',
          attrs: { rel: 'modulepreload', crossorigin: true, href: `/${fileName}` },
          injectTo: 'head',
        })),
  },
};

interface Modules {
  getModuleInfo(id: string): { importedIds: string[]; dynamicallyImportedIds: string[] } | null;
}

let ofPage = new Set<string>();
let ofWorkspaces: Set<string> | undefined;

/** One file for what the page begins with, and one for all that only workspaces import: many small ones would make the first picture later. */
function fileOf(id: string, modules: Modules): string | null {
  const withImports = (ids: readonly string[], found = new Set<string>()): Set<string> => {
    for (const one of ids) {
      if (found.has(one)) continue;
      found.add(one);
      withImports(modules.getModuleInfo(one)?.importedIds ?? [], found);
    }
    return found;
  };
  if (!ofWorkspaces) {
    const table = modules.getModuleInfo(path.resolve('ui/workspaces/workspaces.ts'));
    ofWorkspaces = withImports(table?.dynamicallyImportedIds ?? []);
    ofPage = withImports([path.resolve('ui/index.html')]);
    for (const one of ofPage) ofWorkspaces.delete(one);
    // What starts the page must run with that page only: others share the rest of this file.
    for (const one of ['ui/index.html', 'ui/main.tsx']) ofPage.delete(path.resolve(one));
  }
  if (ofWorkspaces.has(id)) return 'workspaces';
  return ofPage.has(id) ? 'page' : null;
}

// The pages of the windows.
export default defineConfig({
  root: 'ui',
  plugins: [react(), applicationIcon, filesBeside],
  // Its loaders ask for the other half of the library, which would come along a second time.
  resolve: { alias: [{ find: /^three$/, replacement: 'three/webgpu' }] },
  worker: {
    format: 'es',
    rolldownOptions: {
      // The host serves everything in sandbox/ with a policy that shuts it off from the network.
      output: {
        entryFileNames: ({ name }) => `${name === 'macro-script' ? 'sandbox' : 'assets'}/[name]-[hash].js`,
      },
    },
  },
  build: {
    outDir: '../build/host/site',
    emptyOutDir: true,
    target: `chrome${OLDEST_BROWSER}`,
    chunkSizeWarningLimit: 4000,
    // One sheet: the look must not depend on which workspace was opened first.
    cssCodeSplit: false,
    modulePreload: false,
    rolldownOptions: {
      output: {
        codeSplitting: {
          includeDependenciesRecursively: false,
          groups: [{ name: fileOf, debugName: 'page and workspaces' }],
        },
      },
    },
  },
});
