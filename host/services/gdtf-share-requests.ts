import { join } from 'node:path';
import { asObject } from '../../domain/core/read';
import { trimmedText } from '../../domain/core/text';
import type { RequestHandlers } from '../bridge/requests';
import { explain, FileQueue } from '../files';
import { savePrivateConfig } from '../settings/json-config';
import type { ServiceSettings } from '../settings/service-settings';
import type { SecureStorage, ShellWindow } from '../shell/types';
import { type GdtfShareClient, LOGIN_FIRST, NO_ADDRESS, refuse } from './gdtf-share';

interface GdtfShareRequestOptions {
  client: GdtfShareClient;
  /** The login as it was stored. */
  stored: ServiceSettings['gdtfShare'];
  userData: string;
  secureStorage(): Promise<SecureStorage>;
  /** A login that was typed in this window was taken. */
  onConnected(sender: ShellWindow): void;
}

type LoginState = { ok: true } | ReturnType<typeof refuse>;

/** Keeps the login in a file, its password encrypted, and logs in with it when a window needs the library. */
export function gdtfShareRequests({ client, stored, userData, secureStorage, onConnected }: GdtfShareRequestOptions) {
  const file = join(userData, 'gdtf-share.json');
  let config = stored;
  const isSaved = () => Boolean(config.username && config.encryptedPassword);

  // Logins and logouts of all windows, each with what it does to the file: the last one asked for counts.
  const queue = new FileQueue();
  const inTurn = <Result>(job: () => Promise<Result>) => queue.run(file, job);

  async function decryptGdtfSharePassword(): Promise<string> {
    const storage = await secureStorage();
    try {
      return config.encryptedPassword && storage.decrypt(config.encryptedPassword);
    } catch (error) {
      if (!storage.available()) throw error;
      throw new Error('The saved GDTF Share login can not be read any more. Log in again.', { cause: error });
    }
  }

  async function rememberGdtfShareCredentials(username: string, password: string): Promise<void> {
    const storage = await secureStorage();
    const login = { username: trimmedText(username), encryptedPassword: storage.encrypt(password) };
    await savePrivateConfig(file, login);
    config = login;
  }

  /** Also when the file can't be written, nothing logs in with it again before the next start. */
  async function forgetGdtfShareCredentials(): Promise<void> {
    config = { username: '', encryptedPassword: '' };
    await savePrivateConfig(file, config);
  }

  /** The answer that needs no login, if there is one. */
  function knownState(): LoginState | undefined {
    if (client.status().loggedIn) return { ok: true };
    return isSaved() ? undefined : refuse(401, LOGIN_FIRST);
  }

  let pending: Promise<LoginState> | undefined;

  /** However many windows wait for it, it logs in once. */
  async function ensureGdtfShareLogin(): Promise<LoginState> {
    const known = knownState();
    if (known) return known;
    pending ??= inTurn(
      async () => knownState() ?? client.login(config.username, await decryptGdtfSharePassword()),
    ).finally(() => {
      pending = undefined;
    });
    return pending;
  }

  async function loggedIn<Answer>(act: () => Promise<Answer>) {
    try {
      const login = await ensureGdtfShareLogin();
      return login.ok ? await act() : login;
    } catch (error) {
      return failed(error);
    }
  }

  return {
    gdtfShareStatus: async () => {
      // Before anybody types a password for nothing.
      const error = client.hasAddress ? await ensureGdtfShareLogin().then(() => undefined, explain) : NO_ADDRESS;
      const status = client.status();
      return { ...status, username: status.username || config.username, credentialsSaved: isSaved(), error };
    },

    loginGdtfShare: (sender, credentials) =>
      inTurn(async () => {
        const { username, password } = asObject(credentials);
        const answer = await client.login(username, password);
        if (!answer.ok) return answer;
        onConnected(sender);
        const saved = await rememberGdtfShareCredentials(answer.username, String(password)).then(
          () => ({ credentialsSaved: true, notice: 'Login saved securely.' }),
          (error) => ({ credentialsSaved: false, notice: `Login could not be saved: ${explain(error)}` }),
        );
        return { ...answer, ...saved, notice: `${answer.notice} ${saved.notice}` };
      }).catch(failed),

    listGdtfShareFixtures: () => loggedIn(client.getList),
    downloadGdtfShareRevision: (_, revisionId) => loggedIn(() => client.downloadFile(revisionId)),

    logoutGdtfShare: () =>
      inTurn(async () => {
        client.logout();
        await forgetGdtfShareCredentials();
        return { ok: true as const };
      }).catch(failed),
  } satisfies Partial<RequestHandlers>;
}

const failed = (error: unknown) => ({ ok: false as const, error: explain(error) });
