import { build } from 'vite';
import { OLDEST_BROWSER } from '../host/shell/find-browser.mjs';

/**
 * `import source from './page/x?script'` gives the host the source text of a function that it can run in a page: the
 * default export of that module, with everything that it imports.
 * @returns {import('vite').Plugin}
 */
export function pageScript() {
  return {
    name: 'page-script',
    enforce: 'pre',
    async resolveId(source, importer) {
      if (!source.endsWith('?script')) return null;
      const resolved = await this.resolve(source.slice(0, -'?script'.length), importer);
      return resolved && `${resolved.id}?script`;
    },
    async load(id) {
      if (!id.endsWith('?script')) return null;
      const entry = id.slice(0, -'?script'.length);
      const [result] = /** @type {import('vite').Rolldown.RolldownOutput[]} */ (
        await build({
          configFile: false,
          plugins: [pageScript()],
          logLevel: 'warn',
          publicDir: false,
          build: {
            write: false,
            target: `chrome${OLDEST_BROWSER}`,
            lib: { entry, name: 'page', formats: ['iife'], fileName: 'page' },
          },
        })
      );
      const [chunk, ...others] = result.output;
      if (others.length > 0) throw new Error(`${entry} must fit in one script`);
      for (const file of chunk.moduleIds) this.addWatchFile(file);
      return `export default ${JSON.stringify(`(...given) => {${chunk.code}\nreturn page(...given);}`)};`;
    },
  };
}
