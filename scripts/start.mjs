// npm start [-- --headless] [--user-data FOLDER]
import { buildApplication, installBrowser, installPackages, main } from './setup.mjs';

await main(async () => {
  await installPackages();
  await installBrowser();
  await buildApplication();
  await import('../build/host/main.js');
});
