/*
 * Drives the library code against a local test server: first through a whole started host and its
 * request channels, then through the client alone, and last through the two pure functions for
 * file names and revisions. A fresh server is started before each test; tests replace its `serve`
 * to break an answer and read `visits` to see what was really asked. In the host tests the address
 * must be stubbed before start(), while the user folder and the keyring outlive a start, which is
 * how a restart is played.
 */
import { mkdir, mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { events, type RequestArguments, type RequestName, requests } from '../bridge/channels';
import { FakeDesktop } from '../shell/fake-desktop';
import { startTestHost } from '../testing';
import { createGdtfShareClient, inferFileName, normalizeRevision } from './gdtf-share';
import { type HttpClient, safeFetch } from './safe-fetch';
import { json, LIST, type Serve, TestShare, USER } from './test-share';

/**
 * The last byte, 0xff, is not valid UTF-8, so a download that passed through a string on its way
 * would come back with other bytes and other base64.
 */
const FILE = Buffer.from([0x50, 0x4b, 3, 4, 0, 0xff]);

let share: TestShare;

beforeEach(async () => {
  share = await new TestShare(FILE).start();
});
afterEach(() => share.close());

describe('in the host', () => {
  let userData: string;
  let desktop: FakeDesktop;

  beforeEach(async () => {
    userData = await mkdtemp(join(tmpdir(), 'kestrane-share-'));
    vi.stubEnv('KESTRANE_GDTF_SHARE_URL', share.address);
    desktop = new FakeDesktop();
  });
  afterEach(async () => {
    vi.unstubAllEnvs();
    vi.restoreAllMocks();
    await rm(userData, { recursive: true, force: true });
  });

  /** Starts the application, again with the same keyring and files, and answers what its window can ask. */
  async function start() {
    // The keyring is carried over to the new desktop. Without it a second start could not decrypt
    // the password that the first one stored.
    const { keyring } = desktop;
    desktop = new FakeDesktop();
    desktop.keyring = keyring;
    await startTestHost(userData, desktop);
    // The round trip through JSON leaves plain data and drops undefined fields, so a status
    // without an error has no `error` key at all.
    return async <Name extends RequestName>(name: Name, ...args: RequestArguments<Name>) =>
      JSON.parse(JSON.stringify(await desktop.request('window-1', requests[name].channel, ...args)));
  }

  // The spaces around the name are there to be trimmed: the answers below name the user as 'lamp'.
  const login = { username: ` ${USER.user} `, password: USER.password };
  const stored = async () => JSON.parse(await readFile(join(userData, 'gdtf-share.json'), 'utf8'));

  it('logs in, hands out the library, and keeps the login without showing it', async () => {
    // These spies replace nothing, they only record, so that the end of the test can search the
    // console output for the password.
    const written = (['log', 'info', 'warn', 'error'] as const).map((name) => vi.spyOn(console, name));
    let ask = await start();
    // The status before any login, and again after the logout at the end.
    const nobody = {
      ok: true,
      loggedIn: false,
      username: '',
      lastLoginAt: null,
      listCount: 0,
      credentialsSaved: false,
    };
    // With nothing saved, the attempt to log in resolves to a 401 refusal instead of throwing, and
    // the status handler reports only what was thrown. Hence no error here.
    expect(await ask('gdtfShareStatus')).toEqual(nobody);
    const first = { ok: false, status: 401, error: 'Login to GDTF Share first.' };
    expect(await ask('listGdtfShareFixtures')).toEqual(first);
    // Both questions were answered without asking the server.
    expect(share.visits).toEqual([]);

    // Opens window-2, so that there is another window to be told about the login.
    await ask('openWindow');
    const answers = [await ask('loginGdtfShare', login)];
    expect(answers[0]).toEqual({
      ok: true,
      status: 200,
      username: 'lamp',
      notice: 'Welcome. Login saved securely.',
      credentialsSaved: true,
    });
    // The other one may have asked in vain before.
    const told = ['window-1', 'window-2'].map(
      (id) => desktop.windows.get(id)?.received(events.onGdtfShareConnected.channel).length,
    );
    // The window that logged in has its answer already and gets no event; the other one gets
    // exactly one.
    expect(told).toEqual([0, 1]);
    const { list, ...rest } = await ask('listGdtfShareFixtures');
    expect(rest).toEqual({ ok: true, status: 200, timestamp: 7 });
    // The list is long on purpose. Index 41 holds the revision with rid 42, which is downloaded
    // next. The match is partial, because reading a revision fills in fields that the server may
    // not have sent.
    expect([list.length, list[41]]).toMatchObject([10_000, LIST[41] ?? {}]);
    // The file name and `revision` come from the list fetched just before. Had no list been
    // loaded, the client would know nothing but the rid.
    expect(await ask('downloadGdtfShareRevision', 42)).toEqual({
      ok: true,
      status: 200,
      rid: 42,
      fileName: 'Big_Lamp_Co_Spot_41_42.gdtf',
      contentType: 'application/octet-stream',
      size: FILE.length,
      dataBase64: FILE.toString('base64'),
      revision: list[41],
    });
    expect(share.visits.at(-1)).toBe('GET /api/downloadFile.php?rid=42');

    // Started again, it logs in by itself: once, however much is asked at the same time.
    ask = await start();
    // Forgets the visits of the first run, so that the logins counted below belong to the restart.
    share.visits = [];
    // The first request to need a login sets the shared promise and the others wait for the same
    // one. The login by hand is answers[0], so the status is answers[2].
    answers.push(
      ...(await Promise.all([ask('listGdtfShareFixtures'), ask('gdtfShareStatus'), ask('listGdtfShareFixtures')])),
    );
    expect(answers.map(({ ok }) => ok)).toEqual([true, true, true, true]);
    expect(answers[2]).toMatchObject({ loggedIn: true, username: 'lamp', credentialsSaved: true });
    expect(share.visits.filter((visit) => visit === 'POST /api/login.php')).toHaveLength(1);

    const file = await readFile(join(userData, 'gdtf-share.json'), 'utf8');
    // The mask drops the bits for the file type. What is left lets the owner read and write, and
    // nobody else.
    expect((await stat(join(userData, 'gdtf-share.json'))).mode & 0o777).toBe(0o600);
    const { encryptedPassword } = JSON.parse(file);
    // Everything that could give the password away: the file, the decoded bytes of the encrypted
    // password, all answers and the console. Decoding matters, since a password that was merely
    // base64 would not be visible in the file's text.
    const texts = [
      file,
      Buffer.from(encryptedPassword, 'base64'),
      ...answers,
      ...written.map(({ mock }) => mock.calls),
    ];
    // The space at the end of the searched piece keeps the field name `encryptedPassword` in the
    // file from matching.
    expect(texts.map((text) => (Buffer.isBuffer(text) ? text : JSON.stringify(text))).join()).not.toContain('ssword ');

    expect(await ask('logoutGdtfShare')).toEqual({ ok: true });
    // A logout leaves the file in place and empties its fields.
    expect(await stored()).toEqual({ username: '', encryptedPassword: '' });
    expect(await ask('gdtfShareStatus')).toEqual(nobody);
  });

  it('answers no page but its own', async () => {
    const ask = await start();
    const window = desktop.windows.get('window-1');
    // The fake window now counts as showing a foreign page. All five requests are then refused
    // before their handlers run, as the missing visits show, and each refusal is an answer rather
    // than a rejected promise.
    if (window) window.ours = false;
    const answers = [
      await ask('gdtfShareStatus'),
      await ask('loginGdtfShare', login),
      await ask('listGdtfShareFixtures'),
      await ask('downloadGdtfShareRevision', 1),
      await ask('logoutGdtfShare'),
    ];
    expect(answers).toEqual(Array(5).fill({ ok: false, error: 'Invalid Kestrane window' }));
    expect(share.visits).toEqual([]);
  });

  it('tells at once when this build has no library', async () => {
    // Replaces the address from beforeEach, and has to come before the host starts. The status
    // handler then gives the error without trying a login, while `ok` stays true.
    vi.stubEnv('KESTRANE_GDTF_SHARE_URL', '');
    const ask = await start();
    const error = 'This build of Kestrane has no address for GDTF Share.';
    expect(await ask('gdtfShareStatus')).toMatchObject({ ok: true, loggedIn: false, error });
  });

  it('says why a login is not kept, or can not be used', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { keyring } = desktop;
    const unavailable = 'Secure credential storage is unavailable on this computer';
    // A keyring that can not be read stops the saving but not the login: the session works until
    // the application ends, and the notice carries both outcomes.
    desktop.keyring = { read: () => Promise.reject(new Error('no service')), write: () => {} };
    let ask = await start();
    expect(await ask('loginGdtfShare', login)).toMatchObject({
      ok: true,
      credentialsSaved: false,
      notice: `Welcome. Login could not be saved: ${unavailable}`,
    });
    expect(await ask('gdtfShareStatus')).toMatchObject({ loggedIn: true, credentialsSaved: false });
    // Encrypting fails before anything is written, so there is no file to read.
    await expect(stored()).rejects.toThrow();

    desktop.keyring = keyring;
    ask = await start();
    await ask('loginGdtfShare', login);
    // Now the keyring answers, but has lost its key, while the file from the login above is still
    // there. The name in the status comes from that file, as no session exists that could supply
    // it.
    desktop.keyring = { read: async () => null, write: () => {} };
    ask = await start();
    const error = 'The saved GDTF Share login can not be read any more. Log in again.';
    expect(await ask('gdtfShareStatus')).toMatchObject({ ok: true, loggedIn: false, username: 'lamp', error });
    expect(await ask('listGdtfShareFixtures')).toEqual({ ok: false, error });

    desktop.keyring = keyring;
    ask = await start();
    // A folder in the place of the file makes the write fail. It is swapped after the start, which
    // has already read the saved login. The logout must report the failure and still forget the
    // login in memory, which the status after it proves.
    await rm(join(userData, 'gdtf-share.json'));
    await mkdir(join(userData, 'gdtf-share.json'));
    expect(await ask('logoutGdtfShare')).toMatchObject({
      ok: false,
      error: expect.stringContaining('gdtf-share.json'),
    });
    expect(await ask('gdtfShareStatus')).toMatchObject({ loggedIn: false, credentialsSaved: false });
    share.close();
    expect(await ask('loginGdtfShare', login)).toEqual({
      ok: false,
      error: 'GDTF Share could not be reached (ECONNREFUSED).',
    });
  });

  it('stays logged out when the logout comes during a slow login', async () => {
    const ask = await start();
    // Set by the server once the login request has arrived. Calling it sends the answer that was
    // held back.
    let finish = () => {};
    share.serve = (_, response) => {
      finish = () => json({ result: true }, 200, { 'Set-Cookie': 'session=1' })(_, response);
    };
    const slow = ask('loginGdtfShare', login);
    // Until the request is at the server, `finish` is still the empty function and calling it
    // would release nothing.
    await vi.waitFor(() => expect(share.visits).toHaveLength(1));
    // Asked for while the login is still open, so it waits in the queue. The login then finishes
    // with its save, and the logout clears the session and the file after it. In the other order
    // the saved login would survive.
    const logout = ask('logoutGdtfShare');
    finish();
    expect([await slow, await logout]).toMatchObject([{ ok: true }, { ok: true }]);
    expect(await ask('gdtfShareStatus')).toMatchObject({ loggedIn: false, credentialsSaved: false });
    expect(await stored()).toEqual({ username: '', encryptedPassword: '' });
  });
});

describe('an answer', () => {
  // Without an argument `fetch` is undefined, and the client falls back to its default, safeFetch.
  const client = (fetch?: HttpClient) => createGdtfShareClient({ baseAddress: share.address, fetch });
  const listFailed = 'Could not load the GDTF Share fixture list.';
  const downloadFailed = 'Could not download the selected GDTF revision.';

  // Each row names the operation, what is wrong with the answer, how the server gives it, and the
  // refusal expected. A status of 200 can still be a refusal, and the service's own words win over
  // the general message where it sent some.
  it.each<['login' | 'getList' | 'downloadFile', string, Serve, { status: number; error: string }]>([
    ['login', 'refuses', json({ result: false, notice: 'Locked', message: 'x' }), { status: 200, error: 'Locked' }],
    ['login', 'is no JSON', json('<p>Busy', 503), { status: 503, error: 'GDTF Share login failed.' }],
    ['getList', 'has no list', json({ result: true, list: {} }), { status: 200, error: listFailed }],
    ['getList', 'stops halfway', json('{"result":true,"list":['), { status: 200, error: listFailed }],
    ['downloadFile', 'is no file', json({ message: 'Gone' }), { status: 200, error: 'Gone' }],
    [
      'downloadFile',
      'is a failure',
      (_, response) => response.writeHead(500).end('x'),
      {
        status: 500,
        error: downloadFailed,
      },
    ],
  ])('to %s that %s is told as an error', async (operation, _, broken, expected) => {
    // A good login comes first: without its cookies getList and downloadFile would refuse before
    // asking, and a failed login would have no session to end.
    const library = client();
    await library.login(USER.user, USER.password);
    share.serve = broken;
    // Only login takes two arguments, so it is called apart. getList ignores the 1.
    const result = operation === 'login' ? library.login('a', 'b') : library[operation](1);
    expect(await result).toEqual({ ok: false, ...expected });
    // Only a refused login ends the one before it.
    expect(library.status()).toMatchObject({
      loggedIn: operation !== 'login',
      username: operation === 'login' ? '' : 'lamp',
    });
  });

  it('that does not come is given up', async () => {
    // timeLimit stands after the spread, so 100 ms replaces the 30 seconds that login asks for.
    const library = client((place, options) => safeFetch(place, { ...options, timeLimit: 100 }));
    share.serve = () => {};
    await expect(library.login('a', 'b')).rejects.toThrow('The server took too long to answer.');
  });

  it('from a session that has ended is told until the next login', async () => {
    const library = client();
    await library.login(USER.user, USER.password);
    // The server forgets its sessions while the client keeps its cookies. The client therefore
    // still asks, and hands on the server's 401 with its reason.
    share.sessions.clear();
    const ended = { ok: false, status: 401, error: 'Your session has ended' };
    expect([await library.getList(), await library.downloadFile(1)]).toEqual([ended, ended]);
    library.logout();
    await library.login(USER.user, USER.password);
    expect((await library.getList()).ok).toBe(true);
  });

  it('that comes after the logout changes nothing', async () => {
    const library = client();
    await library.login(USER.user, USER.password);
    // The late answer carries a list and a cookie. Either one would show in the status if it
    // reached the new session.
    share.serve = json({ result: true, list: LIST }, 200, { 'Set-Cookie': 'session=9' });
    // Not awaited on purpose: getList runs up to its request at once and so holds on to the old
    // session before the logout replaces it.
    const list = library.getList();
    library.logout();
    expect((await list).ok).toBe(true);
    expect(library.status()).toMatchObject({ loggedIn: false, listCount: 0 });
  });

  it('that leads elsewhere never gets the password', async () => {
    // A 307 tells the caller to repeat the same POST, body included, at the new place. The single
    // visit proves that this did not happen.
    share.serve = (_, response) => response.writeHead(307, { location: '/elsewhere' }).end();
    await expect(client().login(USER.user, USER.password)).rejects.toThrow('redirects are not allowed');
    expect(share.visits).toEqual(['POST /api/login.php']);
  });

  it('is not needed to refuse what can not be asked', async () => {
    const library = client();
    const noLogin = { status: 400, error: 'Enter a GDTF Share username and password.' };
    expect([await library.login('  ', 'x'), await library.login('x', '')]).toMatchObject([noLogin, noLogin]);
    // A bad revision is refused with 400 although nobody is logged in, so its check comes before
    // the one for the login. The valid 1 gets as far as the 401.
    for (const rid of [0, 1.5, 'x', null]) {
      expect(await library.downloadFile(rid)).toMatchObject({
        status: 400,
        error: 'Select a valid GDTF Share revision.',
      });
    }
    expect(await library.downloadFile(1)).toMatchObject({ status: 401 });
    expect(share.visits).toEqual([]);
    // A missing address throws, unlike the refusals above, which are answers.
    await expect(createGdtfShareClient({ baseAddress: '' }).login('a', 'b')).rejects.toThrow('has no address');
  });
});

// The rows go from a full revision to an empty one. In the last, '***' and '/' have no usable
// character left, so both parts fall back to their fixed words.
it.each([
  [{ rid: 42, manufacturer: 'Big Lamp Co', fixture: 'Spot 2 (1.1)' }, 'Big_Lamp_Co_Spot_2_1.1_42.gdtf'],
  [{ rid: 7 }, 'GDTF_revision-7_7.gdtf'],
  [{}, 'GDTF_revision-download_download.gdtf'],
  [{ rid: 5, manufacturer: '***', fixture: '/' }, 'GDTF_Fixture_5.gdtf'],
])('names the file of %j', (revision, name) => {
  expect(inferFileName(revision)).toBe(name);
});

it('reads a revision however its fields are written', () => {
  // Three ways a mode can come: an object, a list whose first entry counts, and nothing at all.
  // Names and footprints are spelled differently on purpose, and the number may be text.
  const modes = [{ Name: 'Mode 1', DMXFootprint: '34' }, [{ name: 'Wide', dmxFootprint: 8 }, 'x'], null];
  expect(normalizeRevision({ rid: '12', fixture: 5, rating: 'good', uploader: null, modes })).toEqual({
    rid: 12,
    fixture: '5',
    manufacturer: '',
    revision: '',
    creationDate: 0,
    lastModified: 0,
    uploader: '',
    rating: 0,
    version: '',
    creator: '',
    uuid: '',
    filesize: 0,
    modes: [
      { name: 'Mode 1', dmxfootprint: 34 },
      { name: 'Wide', dmxfootprint: 8 },
      { name: 'Mode', dmxfootprint: 0 },
    ],
  });
});
