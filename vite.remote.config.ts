import { readFileSync } from 'node:fs';
import { defineConfig, type Plugin } from 'vite';

/** A phone gets one document, and beside it only the style sheet and the icon: its script stands within. */
const scriptWithin: Plugin = {
  name: 'script-within',
  enforce: 'post',
  generateBundle(_, bundle) {
    const page = bundle['index.html'];
    if (page?.type !== 'asset') throw new Error('The remote has no page');
    let html = String(page.source);
    for (const [name, file] of Object.entries(bundle)) {
      if (file.type !== 'chunk') continue;
      const tag = new RegExp(`<script[^>]* src="[^"]*${file.fileName}"></script>`);
      // Within a document a script ends where this text stands.
      const code = file.code.replaceAll('</script', '<\\/script');
      html = html.replace(tag, () => '').replace('</body>', () => `<script type="module">${code}</script></body>`);
      delete bundle[name];
    }
    page.source = html;
    this.emitFile({ type: 'asset', fileName: 'mavrin-icon.png', source: readFileSync('assets/kestrane-icon.png') });
  },
};

// The page that phones open. The host puts the name of the application where it says %APPLICATION_NAME%.
export default defineConfig({
  root: 'remote',
  base: '/mavrin/',
  plugins: [scriptWithin],
  build: {
    outDir: '../build/host/remote',
    emptyOutDir: true,
    target: ['es2020', 'safari14', 'chrome87'],
    // The font stands in the style sheet: the host serves no file of its own for it.
    assetsInlineLimit: 1_000_000,
    cssCodeSplit: false,
    modulePreload: false,
    rolldownOptions: { output: { assetFileNames: 'mavrin[extname]' } },
  },
});
