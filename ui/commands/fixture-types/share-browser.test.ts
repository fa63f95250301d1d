import { describe, expect, it } from 'vitest';
import { bytesToBase64 } from '../../../domain/core/bytes';
import { testGdtf } from '../../../domain/gdtf/test-file';
import type { GdtfShareRevision, KestraneBridge } from '../../../host/bridge/channels';
import { createTestApp, fakeBridge, settle } from '../../app/testing';
import { gdtfImport } from './import-gdtf';
import {
  closeShareBrowser,
  importChosenModes,
  importShareRevision,
  loginToShare,
  logoutOfShare,
  openShareBrowser,
  shareBrowser,
} from './share-browser';
import { closeTypeImport } from './type-import';

const revision = (rid: number) => ({ rid, fixture: 'Spot', manufacturer: 'Acme' }) as GdtfShareRevision;
const list = [revision(7), revision(8)];

function open(methods: Partial<KestraneBridge> = {}) {
  const status = { ok: true, loggedIn: false, username: 'lamp', listCount: 0, credentialsSaved: false };
  const app = createTestApp({
    bridge: fakeBridge({
      gdtfShareStatus: async () => status,
      loginGdtfShare: async ({ username, password }) =>
        password === 'right'
          ? { ok: true, status: 200, username: username.trim(), notice: '', credentialsSaved: true }
          : { ok: false, error: 'Wrong password' },
      listGdtfShareFixtures: async () => ({ ok: true, status: 200, timestamp: 1, list }),
      downloadGdtfShareRevision: async (rid) => ({
        ...{ ok: true, status: 200, rid, fileName: '', contentType: '', size: 1, revision: { rid, revision: 'B' } },
        dataBase64: bytesToBase64(testGdtf({ modes: [['Basic', 'Dimmer']] })),
      }),
      logoutGdtfShare: async () => ({ ok: true }),
      ...methods,
    }),
  });
  openShareBrowser(app);
  return { app, browser: () => shareBrowser(app).getState() };
}

describe('the browser of the online library', () => {
  it('logs in, fetches a revision, and waits behind it until its modes are taken', async () => {
    const { app, browser } = open();
    expect(await loginToShare(app, 'lamp ', 'wrong')).toBe(false);
    expect(browser()).toMatchObject({ connected: false, busy: false, problem: 'Wrong password' });
    expect(await loginToShare(app, 'lamp ', 'right')).toBe(true);
    expect(browser()).toMatchObject({
      ...{ connected: true, username: 'lamp', problem: '', selectedId: 7, status: 'Loaded 2 GDTF Share revisions' },
      revisions: list,
    });

    await importShareRevision(app, revision(8));
    expect(gdtfImport(app).getState().preview?.shareRevision).toMatchObject({ rid: 8, revision: 'B', fixture: 'Spot' });
    closeTypeImport(gdtfImport(app));
    expect(browser()).toMatchObject({ isOpen: true, selectedId: 7, revisions: list });
    await importShareRevision(app, revision(8));
    await importChosenModes(app);
    expect(browser().isOpen).toBe(false);
    expect(app.show.getState().fixtureLibrary.at(-1)).toMatchObject({ model: 'Spot', sourceRevisionId: '8' });
  });

  it('says when the login could not be removed, which is used again at the next start', async () => {
    const { app, browser } = open({ logoutGdtfShare: async () => ({ ok: false, error: 'The disk is full' }) });
    await loginToShare(app, 'lamp', 'right');
    await logoutOfShare(app);
    expect(browser()).toMatchObject({ connected: false, busy: false, revisions: [], problem: 'The disk is full' });
  });

  it('forgets what comes after it was closed', async () => {
    let answer = (_: { ok: false; error: string }) => {};
    const { app, browser } = open({
      downloadGdtfShareRevision: () =>
        new Promise((resolve) => {
          answer = resolve;
        }),
    });
    await settle();
    const download = importShareRevision(app, revision(7));
    closeShareBrowser(app);
    openShareBrowser(app);
    answer({ ok: false, error: 'Too late' });
    await download;
    expect(browser()).toMatchObject({ isOpen: true, busy: false, problem: '' });
  });
});
