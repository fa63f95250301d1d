/*
 * Kills the application with SIGKILL and starts it again on the same `userData` folder to see
 * which show comes back. The first test lets a loop inside the page save without pause and
 * compares what is found with the last turn that was confirmed; the second changes a name by hand
 * and waits until it is on disk before the kill. Both read the result through `findShow`, which
 * takes the name from the status line, after accepting the recovery dialog if there is one.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createNewShow } from '../domain/show-file/new-show';
import { startApplication, temporaryFolder } from './application';
import type { Page } from './page';

/** Edits without a pause: every turn is autosaved, every third one saved. `confirmed` is the last that the host has. */
const editing = (path: string, from: number) => `void (async () => {
  window.confirmed = { turn: 0, saves: 0 };
  for (let turn = ${from}; ; turn++) {
    const show = { ...${JSON.stringify(createNewShow())}, name: 'Turn ' + turn, filling: String(turn).repeat(200000) };
    kestrane.setShowDirtyState(true);
    const isSave = turn % 3 === 0;
    const { ok } = await (isSave ? kestrane.saveShow(show, ${JSON.stringify(path)}) : kestrane.saveAutosaveShow(show));
    if (ok) confirmed = { turn, saves: confirmed.saves + isSave };
  }
})()`;

const recoveryDialog = `document.querySelector('.recovery-dialog')`;

/** The name of the show that the console brings back by itself, or offers as lost work. */
async function findShow(page: Page): Promise<string> {
  const status = `document.querySelector('.topbar-status > p')?.textContent`;
  await page.until(`${recoveryDialog} || /Restored|failed/.test(${status})`);
  if (await page.evaluate(`Boolean(${recoveryDialog})`)) {
    await page.click('.recovery-dialog .primary');
    await page.until(`/Recovered|failed/.test(${status})`);
  }
  const said = await page.evaluate<string>(status);
  // `Recovered Turn 7` gives `Turn 7`; a text that fits neither form, such as a failure, fails the
  // test with that text.
  return /(?:Restored saved|Recovered) (.+)/.exec(said)?.[1] ?? expect.fail(said);
}

test('a host that is killed at any moment loses nothing that was confirmed', async () => {
  const userData = temporaryFolder();
  const path = `${userData}/tour.kestrane.json`;
  let turn = 0;

  for (let kill = 0; kill < 5; kill++) {
    const application = await startApplication({ userData });
    const page = await application.window();
    if (kill > 0) {
      const found = Number((await findShow(page)).replace('Turn ', ''));
      // More than the confirmed turn is allowed, since a turn can reach the disk before its
      // confirmation reaches the page or this test.
      expect(found).toBeGreaterThanOrEqual(turn);
      turn = found;
    }
    // The console would autosave its own show beside these.
    await page.send('Network.enable');
    await page.send('Network.setBlockedURLs', { urls: ['*/assets/*'] });
    // The mark disappears with the old document, so the wait below cannot end before the reload
    // has happened.
    await page.evaluate('window.before = true; location.reload()');
    await page.until('!window.before && window.kestrane');
    await page.evaluate(editing(path, turn + 1));
    // With a start at turn 1, turns 1 and 2 are autosaved and turn 3 is the first save, so this
    // wait ends after turn 3 at the earliest.
    await page.until('confirmed.saves');
    await new Promise((resolve) => setTimeout(resolve, Math.random() * 100));
    turn = await page.evaluate('confirmed.turn');
    await application.end('SIGKILL');
  }
});

test('what a hand changed last is offered after a crash, also when the show was never saved', async () => {
  const userData = temporaryFolder();
  const application = await startApplication({ userData });
  const page = await application.window();
  await page.until(`document.querySelector('.playback') && !document.querySelector('#kestrane-startup-splash')`);
  await page.click('[data-midi-control="workspace:show"]');
  const folder = join(userData, 'autosaves');
  const isIn = (name: string, file: string) => readFileSync(join(folder, file)).includes(`"${name}"`);
  // Returns once `isKept` holds, so a kill that follows cannot come before the name is on disk.
  const rename = async (name: string, isKept: () => boolean) => {
    await page.click('.show-drawer input');
    await page.press('Control+a');
    await page.type(name);
    await page.press('Enter');
    await expect.poll(isKept).toBe(true);
  };
  await rename('Early', () => isIn('Early', 'current.json'));
  // From now on a change counts as soon as it is logged.
  await rename('Late', () => readdirSync(folder).some((file) => isIn('Late', file)));
  await application.end('SIGKILL');
  const again = await (await startApplication({ userData })).window();
  await again.until(recoveryDialog);
  // What is on offer would be written over.
  await again.press('Escape');
  expect(await findShow(again)).toBe('Late');
  await again.click('[data-midi-control="workspace:show"]');
  await again.choose('Recovery');
  await again.until(recoveryDialog);
  // Opened by hand, the dialog gives way to Escape.
  await again.press('Escape');
  await again.until(`!${recoveryDialog}`);
});
