import { expect, it } from 'vitest';
import { bytesToBase64 } from '../../../domain/core/bytes';
import { testGdtf } from '../../../domain/gdtf/test-file';
import { testPersonality } from '../../../domain/patch/test-records';
import type { Personality } from '../../../domain/records/fixture-types';
import type { GdtfShareRevision } from '../../../host/bridge/channels';
import { createTestApp, fakeBridge } from '../../app/testing';
import { addFixtures } from '../patch/fixtures';
import { savePersonalities } from './save';
import { shareBrowser } from './share-browser';
import { shareUpdate, updateGdtfShareFixtures } from './update-types';

const type = (model: string, mode: string, rid: number): Personality =>
  testPersonality(`${model}-${mode}`, 'dimmer', {
    ...{ sourceType: 'gdtf', sourceUuid: model, sourceRevisionId: String(rid), manufacturer: 'Acme', model, mode },
  });

/** By the id of the newest revision: what the library has now. */
const files: Record<number, Parameters<typeof testGdtf>[0]> = {
  11: {
    name: 'Spot',
    uuid: 'Spot',
    modes: [
      ['Basic', 'Dimmer Pan Tilt'],
      ['Basic 2', 'Dimmer Pan'],
    ],
  },
  12: {
    name: 'Wash',
    uuid: 'Wash',
    modes: [
      ['Another', 'Dimmer Pan'],
      ['Third', 'Dimmer Pan Tilt'],
    ],
  },
  13: { name: 'Empty', uuid: 'Empty', modes: [['Basic', '']] },
};
const revision = (rid: number, fixture: string) =>
  ({ rid, fixture, manufacturer: 'Acme', uuid: fixture, lastModified: rid }) as GdtfShareRevision;

function createApp(isLoggedIn = true) {
  const list = [
    revision(1, 'Spot'),
    revision(11, 'Spot'),
    revision(12, 'Wash'),
    revision(13, 'Empty'),
    revision(14, 'Zap'),
  ];
  const app = createTestApp({
    bridge: fakeBridge({
      listGdtfShareFixtures: async () =>
        isLoggedIn ? { ok: true, status: 200, timestamp: 1, list } : { ok: false, error: 'Login to GDTF Share first.' },
      downloadGdtfShareRevision: async (rid) => {
        const file = files[rid];
        if (!file) return { ok: false };
        const fields = { status: 200, rid, fileName: '', contentType: '', size: 1, revision: { rid } };
        return { ok: true, ...fields, dataBase64: bytesToBase64(testGdtf(file)) };
      },
    }),
  });
  return app;
}

it('brings the newest revisions to the lamps that are patched, and tells what it could not do', async () => {
  const app = createApp();
  savePersonalities(app, [
    ...[type('Spot', 'Basic', 1), type('Spot', 'Gone', 1), type('Wash', 'Standard', 2)],
    ...[type('Empty', 'Basic', 3), type('Zap', 'Basic', 4), type('Lost', 'Basic', 5)],
  ]);
  // Saving has chosen the first of them.
  addFixtures(app);

  await updateGdtfShareFixtures(app);
  const { show, fixtureLibrary } = app.show.getState();
  const lamp = show.fixtures.at(-1);
  const patched = show.personalities.find(({ id }) => id === lamp?.personalityId);
  expect(patched).toMatchObject({ id: 'Spot-Basic', sourceRevisionId: '11', footprint: 3 });
  expect(fixtureLibrary.find(({ id }) => id === 'Empty-Basic')?.attributes).toHaveLength(1);
  expect(app.status.store.getState().text).toBe('Updated 1 personality across 1 GDTF fixture type; 5 issues');
  const noMatch = 'none of its DMX modes matched the library personalities';
  expect(shareUpdate(app).getState()).toEqual({
    ...{ busy: false, completed: 5, total: 5 },
    problem: `Some GDTF fixtures could not be fully updated. Acme Empty: ${noMatch}; Acme Lost: no matching revision was found; Acme Spot: 1 mode(s) could not be matched; and 2 more.`,
  });
});

it('asks for a login where there is none', async () => {
  const app = createApp(false);
  savePersonalities(app, [type('Spot', 'Basic', 1)]);
  await updateGdtfShareFixtures(app);
  expect(shareBrowser(app).getState()).toMatchObject({ isOpen: true, problem: 'Login to GDTF Share first.' });
  expect(shareUpdate(app).getState().busy).toBe(false);
});
