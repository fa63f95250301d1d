/*
 * Checks how changes to the library reach the show, the library file and the other windows. Most
 * tests start from createDesk, whose bridge records each library it is given and replies with a
 * chosen answer. That lets a test tell a refusal before the write from a write that failed. The
 * last two tests build their own bridges, one to join two windows and one to fail the first read.
 */
import { expect, it, vi } from 'vitest';
import { testFixture, testPersonality } from '../../../domain/patch/test-records';
import type { Personality } from '../../../domain/records/fixture-types';
import { loadFixtureLibrary, persistFixtureLibrary, takeSharedTypes } from '../../app/files/fixture-library';
import { readLibraryTombstones } from '../../app/storage/fixture-library-cache';
import { createTestApp, fakeBridge, type TestApp } from '../../app/testing';
import { loneWindow } from '../../app/window-context';
import { patchForm } from '../patch/patch-form';
import { applyGdtfDocument, deleteFromLibrary } from './library-changes';
import { savePersonalities } from './save';

/** Two lamps side by side, and two that overlap already. */
function createDesk(answer: { ok: true } | { ok: false; error: string } = { ok: true }) {
  const written: unknown[] = [];
  const app = createTestApp({
    bridge: fakeBridge({
      saveFixtureLibrary: async (library) => {
        written.push(library);
        return answer;
      },
    }),
  });
  const head = testPersonality('head', 'dimmer pan');
  savePersonalities(app, [head, testPersonality('spare', 'dimmer')]);
  const lamp = (id: string, universe: number, address: number) =>
    testFixture(id, { personalityId: 'head', universe, address });
  const { show } = app.show.getState();
  // A head has two channels: a fills 1 and 2 of universe 1, b fills 3 and 4. A third channel would
  // make a reach 3 and run into b. In universe 2, c and d already share 511.
  const fixtures = [lamp('a', 1, 1), lamp('b', 1, 3), lamp('c', 2, 510), lamp('d', 2, 511)];
  // Only head is used by lamps. The type spare is in the library alone, so it can go without
  // leaving a lamp behind.
  app.show.setState({ show: { ...show, fixtures, personalities: [head] } });
  return { app, written };
}

const mode = (attributes: string, id = 'head') => testPersonality(id, attributes);
const status = (app: TestApp) => app.status.store.getState().text;
const ids = (app: TestApp) => app.show.getState().fixtureLibrary.map(({ id }) => id);

// Each row meets another check: three channels need room that a does not have, a mode without
// attributes cannot be saved, and head would vanish while four lamps use it.
it.each([
  ['overlaps another lamp', [mode('dimmer pan tilt')], 'The edited mode would overlap another patched fixture.'],
  ['does nothing', [mode('dimmer pan'), mode('', 'new')], 'The mode Basic has no channel that does anything.'],
  ['is gone, and a lamp uses it', [mode('dimmer', 'new')], 'Repatch fixtures before deleting a mode'],
])('refuses a document in which a mode %s, before anything is written', async (_, types, reason) => {
  const { app, written } = createDesk();
  const before = app.show.getState();
  // Clears what createDesk left in the status line, so that the text read below comes from the
  // refusal.
  app.status.say('');
  expect(await applyGdtfDocument(app, types, ['head'])).toBe(false);
  expect(status(app).startsWith(reason)).toBe(true);
  expect(app.show.getState()).toBe(before);
  expect(written).toEqual([]);
});

it('puts the modes of a document in the place of the former ones', async () => {
  const { app, written } = createDesk();
  // It has the name of the one that goes.
  const heir = { ...mode('dimmer tilt', 'heir'), model: 'spare' };
  expect(await applyGdtfDocument(app, [mode('dimmer tilt'), heir], ['head', 'spare'])).toBe(true);
  expect(ids(app).slice(-2)).toEqual(['head', 'heir']);
  expect(app.show.getState().show.personalities[0]?.attributes[1]?.key).toBe('tilt');
  // The whole document goes to the file in one write, though two modes come and two go.
  expect(written).toHaveLength(1);
  // The type spare was marked as deleted, but no mark is left, because the heir with its name was
  // saved after the marking.
  expect(readLibraryTombstones(app.storage)).toEqual([]);
  // Whoever wanted the type for new lamps sees where there is room for them.
  expect(patchForm(app).getState()).toMatchObject({ personalityId: 'head', universe: 1, address: 5 });
});

it('deletes types that no lamp needs, and only what the file can do without', async () => {
  const { app } = createDesk();
  // Other types may stand before these two, so they are taken from the end of the library.
  const [head, spare] = app.show.getState().fixtureLibrary.slice(-2);
  if (!head || !spare) throw new Error('no types');
  // No lamp needs spare, yet it stays too: one type in use refuses the whole call.
  expect(await deleteFromLibrary(app, [spare, head])).toBe(false);
  expect(await deleteFromLibrary(app, [spare])).toBe(true);
  expect(ids(app)).not.toContain('spare');
  expect(readLibraryTombstones(app.storage)).toMatchObject([{ id: 'spare' }]);

  // The same deletion with a file that cannot be written. The type has to stay in memory, since
  // the file still has it.
  const full = createDesk({ ok: false, error: 'The disk is full' }).app;
  expect(await deleteFromLibrary(full, [spare])).toBe(false);
  expect([status(full), ids(full).includes('spare')]).toEqual([
    'Could not save fixture library: The disk is full',
    true,
  ]);
});

it('brings a type that nobody has patched yet to the other windows', () => {
  // Replaced when the first app subscribes. What the second app shares is then handed straight to
  // that listener.
  let tell = (_: { types: Personality[] }) => {};
  const onFixtureTypesShared = (listener: typeof tell) => {
    tell = listener;
    return () => {};
  };
  const first = createTestApp({ bridge: fakeBridge({ onFixtureTypesShared }) });
  takeSharedTypes(first);
  const shareFixtureTypes = async (types: unknown) => {
    // A copy, as a message between windows would be, so that the two apps have no objects in
    // common.
    tell({ types: structuredClone(types) as Personality[] });
    return { ok: true as const };
  };
  const second = createTestApp({ bridge: fakeBridge({ shareFixtureTypes }) });
  second.window.setState({ context: { ...loneWindow('window-2'), isPrimary: false, windowCount: 2 } });
  savePersonalities(second, [mode('dimmer pan')]);
  return vi.waitFor(() => expect(ids(first)).toContain('head'));
});

it('takes nothing out of a library file that could not be read at the start', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const written: string[][] = [];
  // The order matters: the read at the start gets the failure, and a later one gets what the file
  // really holds.
  const answers = [
    { ok: false as const, personalities: [], error: 'The disk reports an error' },
    { ok: true as const, personalities: [mode('dimmer', 'in-file')] },
  ];
  const app = createTestApp({
    bridge: fakeBridge({
      loadFixtureLibrary: async () => answers.shift() ?? { ok: true, personalities: [] },
      saveFixtureLibrary: async (library) => {
        written.push((library as Personality[]).map(({ id }) => id));
        return { ok: true };
      },
    }),
  });
  await loadFixtureLibrary(app);
  await persistFixtureLibrary(app, [mode('dimmer', 'new')]);
  // Only new was passed in, so in-file must have come from reading the file again. Without that,
  // the write would have erased it.
  expect(written[0]?.slice(-2)).toEqual(['in-file', 'new']);
  expect(ids(app)).toContain('in-file');
});
