// The show of a big tour in the whole application: how long it takes to open, and how long an edit of it would be lost if
// the computer failed. `npm run bench -- documents 0.5` takes half of its fixtures, cues and media.

import { copyFileSync, linkSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { writeShow } from '../domain/show-file/written-show';
import { DocumentStore } from '../host/documents/document-store';
import { end, evaluate, folder, home, press, print, send, start, type, until, userData } from './application';
import { createTouringShow, scaledSize } from './touring-show';

const scale = Number(process.argv[2] ?? 1);
writeFileSync(join(home, 'Documents', 'tour.kestrane.json'), writeShow(createTouringShow(scaledSize(scale)), {}));
await start();

await press('Show');
await press('Open Show');
await until(`document.activeElement.localName === 'kestrane-shell'`);
// It has still to list its folder.
await pause(2000);
for (const key of ['t', 'Enter']) await type(key);
const opening = performance.now();
await until(`document.body.innerText.includes('Opened Touring show')`);
print('open', performance.now() - opening, 'ms');
await rename('first');
await rename('later');
await press('Show', '.show-drawer');
await press('New Show');
await press('Save First');
await until(`document.body.innerText.includes('Created new show')`);
await evaluate(`document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, bubbles: true }))`);
await rename('undone');
print('page.longest', await evaluate<number>('longest'), 'ms');
await end();

/** Takes a copy of what a failure would leave again and again, and finds the first from which the edit comes back. */
async function rename(name: string): Promise<void> {
  await press('Show', '.show-drawer');
  await evaluate(`document.querySelector('.show-drawer input').select()`);
  await send('Input.insertText', { text: `Edit ${name}` });
  await type('Enter');
  const edited = performance.now();
  const copies: { at: number; place: string }[] = [];
  while (performance.now() < edited + 15_000) {
    const place = join(folder, `${name}-${copies.length}`);
    copies.push({ at: performance.now() - edited, place });
    copyAutosaves(join(place, 'autosaves'));
    await pause(performance.now() < edited + 3000 ? 50 : 1000);
  }
  let [lost, safe] = [-1, copies.length];
  while (safe - lost > 1) {
    const middle = Math.floor((safe + lost) / 2);
    if ((await findShow(copies[middle]?.place ?? '')) === `Edit ${name}`) safe = middle;
    else lost = middle;
  }
  print(`edit.${name}`, copies[safe]?.at ?? Number.POSITIVE_INFINITY, 'ms');
  for (const { place } of copies) rmSync(place, { recursive: true });
}

/** Shows are never changed in place, so another name for the same file is enough. */
function copyAutosaves(target: string): void {
  const source = join(userData, 'autosaves');
  mkdirSync(target, { recursive: true });
  const names = readdirSync(source).filter((name) => /^(changes-.*|places|current\.json)$/.test(name));
  for (const name of names) {
    const copy = name.endsWith('.log') || name === 'places' ? copyFileSync : linkSync;
    try {
      copy(join(source, name), join(target, name));
    } catch {
      // It has just been deleted.
    }
  }
}

/** The name under which the next start would offer what was left. */
async function findShow(place: string): Promise<string | undefined> {
  // The log names the very file beside it.
  for (const name of readdirSync(join(place, 'autosaves')).filter((name) => name.endsWith('.show'))) {
    rmSync(join(userData, 'autosaves', name), { force: true });
    linkSync(join(place, 'autosaves', name), join(userData, 'autosaves', name));
  }
  const store = new DocumentStore(place);
  await store.recover();
  const [version] = await store.listAutosaves(undefined);
  // Otherwise the store goes on to lay the changes over it.
  rmSync(join(place, 'autosaves', 'current.json'), { force: true });
  return version?.current ? version.name : undefined;
}
