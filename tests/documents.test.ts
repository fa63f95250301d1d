import { expect, test } from 'vitest';
import { type Application, startApplication, temporaryFolder } from './application';

/** A page that edits without a pause: every turn is autosaved, every third one saved. `last` holds what was confirmed. */
const editing = (path: string, from: number) => `void (async () => {
  window.last = { autosaved: 0, saved: 0 };
  const lists = { fixtures: [], personalities: [], cues: [], cueLists: [], playbacks: [] };
  for (let turn = ${from}; ; turn++) {
    const show = { id: 'tour', name: 'Turn ' + turn, version: 6, ...lists, filling: String(turn).repeat(200000), turn };
    kestrane.setShowDirtyState(true);
    if (turn % 3 === 0 && (await kestrane.saveShow(show, ${JSON.stringify(path)})).ok) last.saved = turn;
    if (turn % 3 !== 0 && (await kestrane.saveAutosaveShow(show)).ok) last.autosaved = turn;
  }
})()`;

interface Confirmed {
  autosaved: number;
  saved: number;
}

test('a host that is killed at any moment loses nothing that was confirmed', async () => {
  const userData = temporaryFolder();
  const path = `${userData}/tour.kestrane.json`;
  let confirmed: Confirmed = { autosaved: 0, saved: 0 };
  let turn = 1;

  for (let kill = 0; kill < 4; kill++) {
    const application = await startApplication({ userData });
    const page = await application.window();
    const newest = Math.max(confirmed.autosaved, confirmed.saved);
    if (newest > 0) {
      const [current] = await page.evaluate<{ id: string; valid: boolean; requiresRecovery: boolean }[]>(
        `kestrane.listAutosaveShows(${JSON.stringify(path)}).then(({ candidates }) => candidates)`,
      );
      const loaded = `kestrane.loadAutosaveShow().then(({ show, path }) => [show.turn, show.filling === String(show.turn).repeat(200000), path])`;
      const [found, whole, file] = await page.evaluate<[number, boolean, string]>(loaded);
      expect(current).toMatchObject({ id: 'current', valid: true });
      expect([found >= newest, whole, file]).toEqual([true, true, path]);
      // The file itself has it when the last thing was a save; otherwise the operator is asked.
      if (found % 3 !== 0) expect(current?.requiresRecovery).toBe(true);
      turn = found + 1;
    }
    await page.evaluate(editing(path, turn));
    await page.until('last.saved');
    confirmed = await killAtRandom(application, () => page.evaluate('last'));
  }
});

async function killAtRandom(application: Application, ask: () => Promise<Confirmed>): Promise<Confirmed> {
  await new Promise((resolve) => setTimeout(resolve, Math.random() * 100));
  const confirmed = await ask();
  application.process.kill('SIGKILL');
  await application.ended;
  return confirmed;
}
