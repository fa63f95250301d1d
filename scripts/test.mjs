// npm test [-- FILTER]: types, lint, unit tests, and tests of the whole application in a browser without a display.
import {
  buildApplication,
  inOwnNetwork,
  installBrowser,
  installPackages,
  installTestTools,
  main,
  run,
} from './setup.mjs';

const script = import.meta.filename;
const filters = process.argv.slice(2);

await main(async () => {
  if (!process.env.KESTRANE_OWN_NETWORK) {
    await installPackages();
    await installBrowser();
    await installTestTools();
    return inOwnNetwork(script, filters);
  }
  const tool = (file, ...args) => run(process.execPath, [`node_modules/${file}`, ...args]);
  const [types, lint, imports] = await Promise.all([
    tool('typescript/bin/tsc', '-b'),
    tool('@biomejs/biome/bin/biome', 'check', '--error-on-warnings'),
    run(process.execPath, ['scripts/check-imports.mjs']),
    buildApplication(),
  ]);
  const tests = await tool('vitest/vitest.mjs', 'run', ...filters);
  if (types) console.log('The types have errors: see above.');
  if (lint) console.log('Biome has found something: see above.');
  if (imports) console.log('Imports run against the order of the folders: see above.');
  return types || lint || imports || tests;
});
