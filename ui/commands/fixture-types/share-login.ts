import { messageOf, trimmedText } from '../../../domain/core/text';
import type { App } from '../../app/app';
import { retryMissingTypes } from './missing-types';

/** The login of the online library as the host keeps it. The password itself never comes here. */
export interface ShareLogin {
  loggedIn: boolean;
  username: string;
  credentialsSaved: boolean;
  /** Milliseconds since 1970. */
  lastLoginAt: number | null;
  message: string;
  hasFailed: boolean;
}

export const unknownShareLogin: ShareLogin = {
  loggedIn: false,
  username: '',
  credentialsSaved: false,
  lastLoginAt: null,
  message: 'Loading login details…',
  hasFailed: false,
};

const desktopOnly = 'GDTF Share login is available in the desktop application.';

/** The login as before, with the reason why something failed. */
async function attempt(before: ShareLogin, work: () => Promise<ShareLogin>): Promise<ShareLogin> {
  try {
    return await work();
  } catch (error) {
    return { ...before, message: messageOf(error), hasFailed: true };
  }
}

export const readShareLogin = (app: App) =>
  attempt(unknownShareLogin, async () => {
    if (!app.bridge?.gdtfShareStatus) return { ...unknownShareLogin, message: desktopOnly };
    const status = await app.bridge.gdtfShareStatus();
    if (!status.ok) throw new Error(status.error || 'Could not read the saved GDTF Share login.');
    const { loggedIn, username, credentialsSaved, lastLoginAt, error } = status;
    const unconnected = credentialsSaved ? 'Login saved; currently disconnected' : 'No saved login';
    return {
      ...{ loggedIn, username, credentialsSaved },
      lastLoginAt: lastLoginAt ? new Date(lastLoginAt).getTime() : null,
      message: error || (loggedIn ? 'Connected' : unconnected),
      hasFailed: Boolean(error),
    };
  });

export const saveShareLogin = (app: App, before: ShareLogin, username: string, password: string) =>
  attempt(before, async () => {
    if (!app.bridge?.loginGdtfShare) throw new Error(desktopOnly);
    const answer = await app.bridge.loginGdtfShare({ username, password });
    if (!answer.ok) throw new Error(answer.error || 'GDTF Share login failed.');
    retryMissingTypes(app);
    return {
      loggedIn: true,
      username: answer.username || trimmedText(username),
      credentialsSaved: answer.credentialsSaved,
      lastLoginAt: app.clock.date(),
      message: answer.notice || 'Connected and login saved securely.',
      hasFailed: false,
    };
  });

export const clearShareLogin = (app: App, before: ShareLogin) =>
  attempt(before, async () => {
    const answer = await app.bridge?.logoutGdtfShare();
    if (!answer?.ok) throw new Error(answer?.error || 'Could not clear the GDTF Share login.');
    return { ...unknownShareLogin, message: 'Saved GDTF Share login cleared.' };
  });
