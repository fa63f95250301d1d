// npm run bench -- NAME: runs bench/NAME.ts, which prints a line for each figure: name, value, unit.
import { existsSync, readdirSync } from 'node:fs';
import { buildApplication, inOwnNetwork, installBrowser, installPackages, main } from './setup.mjs';

const [name, ...args] = process.argv.slice(2);

await main(async () => {
  const names = readdirSync('bench').filter((file) => file.endsWith('.ts') && !file.endsWith('-worker.ts'));
  if (!name || !existsSync(`bench/${name}.ts`)) {
    throw new Error(
      `npm run bench -- NAME, where NAME is one of: ${names.map((file) => file.slice(0, -3)).join(', ')}`,
    );
  }
  await installPackages();
  await installBrowser();
  await buildApplication();
  const { build } = await import('vite');
  const { pageScript } = await import('./page-script.mjs');
  const input = readdirSync('bench')
    .filter((file) => file === `${name}.ts` || file.endsWith('-worker.ts'))
    .map((file) => `bench/${file}`);
  await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    plugins: [pageScript()],
    build: { ssr: true, target: 'node20', outDir: 'build/bench', rolldownOptions: { input } },
  });
  return inOwnNetwork(`build/bench/${name}.js`, args);
});
