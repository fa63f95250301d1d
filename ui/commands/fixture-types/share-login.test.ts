import { expect, it } from 'vitest';
import type { GdtfShareStatus } from '../../../host/bridge/channels';
import { createTestApp, fakeBridge } from '../../app/testing';
import { clearShareLogin, readShareLogin, saveShareLogin, unknownShareLogin } from './share-login';

const status = { ok: true, loggedIn: false, username: '', listCount: 0, credentialsSaved: false };

it.each<[Partial<GdtfShareStatus>, string, boolean]>([
  [{}, 'No saved login', false],
  [{ credentialsSaved: true }, 'Login saved; currently disconnected', false],
  [{ loggedIn: true }, 'Connected', false],
  [{ credentialsSaved: true, error: 'Log in again.' }, 'Log in again.', true],
  [{ ok: false }, 'Could not read the saved GDTF Share login.', true],
])('says how it stands with the saved login: %o', async (fields, message, hasFailed) => {
  const app = createTestApp({ bridge: fakeBridge({ gdtfShareStatus: async () => ({ ...status, ...fields }) }) });
  expect(await readShareLogin(app)).toMatchObject({ message, hasFailed });
});

it('keeps what is known of the login when another one is refused, and forgets it when it is cleared', async () => {
  const app = createTestApp({
    bridge: fakeBridge({
      loginGdtfShare: async ({ password }) =>
        password === 'right'
          ? { ok: true, status: 200, username: '', notice: '', credentialsSaved: true }
          : { ok: false, error: 'Wrong password' },
      logoutGdtfShare: async () => ({ ok: true }),
    }),
  });
  const login = await saveShareLogin(app, unknownShareLogin, ' lamp ', 'right');
  expect(login).toMatchObject({ loggedIn: true, username: 'lamp', credentialsSaved: true, hasFailed: false });
  expect(await saveShareLogin(app, login, 'other', 'wrong')).toEqual({
    ...login,
    ...{ message: 'Wrong password', hasFailed: true },
  });
  expect(await clearShareLogin(app, login)).toMatchObject({ loggedIn: false, username: '', credentialsSaved: false });
});
