// Refuses imports that run back up: inside `domain/` and `ui/` each folder knows only those that stand before it here.
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { main, ROOT } from './setup.mjs';

const order = {
  domain: [
    ...['records', 'core'],
    ...['audio', 'button-drawings', 'gdtf', 'fixtures', 'gdtf-document'],
    ...['show', 'visualiser', 'stage', 'output', 'layout'],
    ...['effects', 'pixel-mapper', 'power', 'patch', 'programmer', 'cues'],
    ...['engine', 'playback'],
    ...['rig-drawings', 'control', 'engine-worker', 'palettes', 'words', 'macros', 'remote', 'mvr'],
    ...['show-file', 'testing'],
  ],
  ui: ['theme', 'shared', 'fields', 'app', 'commands', 'workspaces', 'panels', 'frame', 'start', 'gallery'],
};

/** What tests are made of may reach for anything. */
const isForTests = (file) => /\.test\.tsx?$|\/testing\/|\/test-[^/]*$/.test(file);

const imported = /(?:\bfrom|\bimport|\bimport\()\s*'(\.[^']+)'/g;

await main(() => {
  const wrong = Object.entries(order).flatMap(([house, folders]) => {
    const floorOf = (file) => folders.indexOf(file.split(path.sep)[1]);
    const files = readdirSync(path.join(ROOT, house), { recursive: true }).map((file) => path.join(house, file));
    const inFolders = files.filter((file) => /\.tsx?$/.test(file) && file.split(path.sep).length > 2);
    const homeless = new Set(inFolders.filter((file) => floorOf(file) < 0).map((file) => path.dirname(file)));
    return [
      ...[...homeless].map((folder) => `${folder} has no place in the order`),
      ...inFolders
        .filter((file) => !isForTests(file.replaceAll('\\', '/')))
        .flatMap((file) =>
          [...readFileSync(file, 'utf8').matchAll(imported)]
            .map(([, name]) => path.join(path.dirname(file), name))
            .filter((other) => floorOf(other) > floorOf(file))
            .map((other) => `${file} imports ${other}`),
        ),
    ];
  });
  if (wrong.length === 0) return 0;
  console.error(`${wrong.join('\n')}\nEach folder knows only those before it in the order of ${import.meta.filename}.`);
  return 1;
});
