/*
 * Feeds prepared host answers to the settings call and checks the token kept for display and the
 * sentence said, also where the host reports a failure together with a new token.
 */
import { expect, it } from 'vitest';
import { createTestApp, fakeBridge } from '../../app/testing';
import { configureLocalApi } from './local-api';

it.each([
  [{ ok: true }, '', 'Local API settings updated'],
  [{ ok: true, token: 'new' }, 'new', 'Local API configured; copy the new token now'],
  // The old token no longer counts, so the new one must be seen.
  [{ ok: false, token: 'new', error: 'Port in use' }, 'new', 'Local API error: Port in use'],
  [{ ok: false }, '', 'Local API error: unknown error'],
])('shows what became of %o', async (answer, token, said) => {
  // The cast admits answers that leave out fields of the real type.
  const app = createTestApp({ bridge: fakeBridge({ configureControlApi: async () => answer as never }) });
  await configureLocalApi(app, {});
  expect([app.services.getState().controlApiToken, app.status.store.getState().text]).toEqual([token, said]);
});
