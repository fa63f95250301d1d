/*
 * Takes an update from check through download to installation with real HTTP requests and a real
 * temporary folder, while preparing, quitting and starting anew are merely written into a list. A
 * test replaces `service`, `feed` or `sendPackage` to change what the server answers, builds its
 * objects with `start`, and reads the outcome from the answers and from `asked`, `states` and
 * `steps`. Those variables are shared by the module, so `beforeEach` renews them and the tests
 * must run one after the other. The last test drops the recorded steps and lets separate processes
 * show what happens after an exit.
 */
import { spawn } from 'node:child_process';
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { once } from 'node:events';
import { mkdtemp, readdir, readFile, rm, stat } from 'node:fs/promises';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { UpdaterState } from '../../bridge/channels';
import { buildProgram } from '../../documents/built-program';
import { FakeDesktop } from '../../shell/fake-desktop';
import { safeFetch } from '../safe-fetch';
import { isNewer } from './feed';
import { FeedUpdates, type FeedUpdatesOptions } from './feed-updates';
import { runAfterExit } from './installers';
import { UpdateManager, type UpdateManagerOptions } from './manager';
import { createMenuCheck } from './menu-check';
import { updatePlatform } from './service';

// The maker's service, the feed and the packages, all from one server on this computer.

const keys = generateKeyPairSync('ed25519');
/**
 * Goes to `FeedUpdates` as base64 of the DER bytes, while `makeFeed` signs with the private half
 * of the same pair. The signatures in these tests therefore really verify or fail.
 */
const publicKey = keys.publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
const content = Buffer.alloc(500_000, 'installer');

let folder: string;
let server: http.Server;
let address: string;
/**
 * The server reads this, `feed` and `sendPackage` at the moment of a request, so a test can change
 * them while the server is already running.
 */
let service: { status: number; body: unknown };
let feed: object;
let sendPackage: (response: http.ServerResponse) => void;
let asked: string[];
let states: UpdaterState[];
let steps: string[];

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  folder = await mkdtemp(join(tmpdir(), 'kestrane-updates-'));
  service = {
    status: 200,
    body: { ok: true, updateAvailable: true, currentVersion: '1.0.0', latest: { version: '1.2.0', channel: 'stable' } },
  };
  feed = makeFeed();
  sendPackage = (response) => response.end(content);
  // Fresh arrays for each test, since the assertions look at first entries, last entries and whole
  // lists.
  [asked, states, steps] = [[], [], []];
  server = http.createServer((request, response) => {
    // Noted before the answer is chosen, so requests that end in a 404 are in the list too.
    asked.push(request.url ?? '');
    if (request.url?.startsWith('/updates?')) response.writeHead(service.status).end(JSON.stringify(service.body));
    else if (request.url?.startsWith('/feed/stable-')) response.end(JSON.stringify(feed));
    else if (request.url === '/feed/files/new.deb') sendPackage(response);
    else response.writeHead(404).end();
  });
  // Port 0 lets the system pick a free port, so the address can be put together only after the
  // server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(async () => {
  vi.restoreAllMocks();
  // `close` alone refuses new connections but leaves a half-sent answer open, such as the one in
  // the test that cancels. Cutting the connections ends those as well.
  server.close().closeAllConnections();
  await rm(folder, { recursive: true, force: true });
});

interface FeedChanges {
  version?: string;
  /** The text under the signature. */
  signed?: string;
  url?: string;
  size?: number;
  sha512?: string;
  signature?: string;
}

/**
 * Without arguments this is a valid feed for 1.2.0. The signed text follows the version, so
 * another version alone still gets a matching signature. Another `sha512` alone does not, which is
 * why the test that needs a validly signed wrong digest passes both `sha512` and `signed`.
 */
function makeFeed({ version = '1.2.0', signed = `${version} ${digest()}`, ...changes }: FeedChanges = {}) {
  // Ed25519 does its own hashing, so Node wants `null` in place of a digest name.
  const signature = sign(null, Buffer.from(signed), keys.privateKey).toString('base64');
  // `changes` comes last, so a given `signature` or `sha512` replaces the computed one.
  const file = { url: 'files/new.deb', size: content.length, sha512: digest(), signature, ...changes };
  return { version, releaseName: 'Summer', releaseNotes: ['no text'], package: file };
}

function digest(): string {
  return createHash('sha512').update(content).digest('base64');
}

/**
 * The same options are spread over the defaults of both objects, so one argument can replace a
 * setting of either. It reads `address` and `folder` when called and so works only inside a test.
 */
function start(options: Partial<UpdateManagerOptions & FeedUpdatesOptions> = {}) {
  const facility = new FeedUpdates({
    feedAddress: `${address}/feed/`,
    platform: updatePlatform(),
    version: '1.0.0',
    publicKey,
    folder: join(folder, 'updates'),
    fetch: safeFetch,
    // Commands are flattened into one text, so `[['a', 'b'], ['c']]` is recorded as `run a b c`.
    runAfterExit: async (...commands) => void steps.push(`run ${commands.flat().join(' ')}`),
    ...options,
  });
  const manager = new UpdateManager({
    version: '1.0.0',
    isPackaged: true,
    serviceAddress: `${address}/`,
    facility,
    tell: (state) => states.push(state),
    // `push` returns the new length, which is at least 1, so this notes the step and agrees in one
    // expression.
    prepareInstall: async () => steps.push('prepare') > 0,
    quit: () => steps.push('quit'),
    startAnew: (reason) => steps.push(`start anew: ${reason}`),
    ...options,
  });
  return { facility, manager };
}
const names = () => states.map(({ state }) => state);
/**
 * The folder may not exist before a download, and that counts as holding nothing.
 */
const downloads = () => readdir(join(folder, 'updates')).catch(() => []);

it('finds, downloads and installs a new version', async () => {
  const { manager } = start();
  expect(await manager.check()).toMatchObject({
    ok: true,
    latest: { version: '1.2.0' },
    updateInfo: {
      version: '1.2.0',
      releaseName: 'Summer',
      files: [{ url: `${address}/feed/files/new.deb`, size: content.length }],
    },
    updaterState: { state: 'available', message: 'Version 1.2.0 is available.', canDownload: true, canInstall: false },
  });
  // The first request goes to the service; the feed comes after it.
  expect(asked[0]).toBe(`/updates?platform=${updatePlatform()}&currentVersion=1.0.0&channel=stable`);

  const file = join(folder, 'updates', 'Kestrane-1.2.0.deb');
  expect(await manager.download()).toMatchObject({ ok: true, files: [file], updaterState: { state: 'downloaded' } });
  expect((await readFile(file)).equals(content)).toBe(true);
  // The mask removes the file type from `mode` and leaves the permission bits: reading and writing
  // for the owner alone, and a folder that only the owner can enter.
  expect([(await stat(file)).mode & 0o777, (await stat(join(folder, 'updates'))).mode & 0o777]).toEqual([0o600, 0o700]);
  // Progress can be reported many times, so only the last report has to stand at the full 500,000
  // bytes.
  expect(states.findLast(({ state }) => state === 'downloading')).toMatchObject({
    message: 'Downloading update (100%).',
    progress: { percent: 100, transferred: content.length, total: content.length },
  });

  // The second call comes while the first is still running and must join it. `toBe` asks for the
  // very same answer object, and the steps below show one run instead of two.
  const [answer, joined] = await Promise.all([manager.install(), manager.install()]);
  expect(answer).toMatchObject({ ok: true, updaterState: { message: 'Restarting to install the update.' } });
  expect(joined).toBe(answer);
  // The order matters: the command must be handed over before the application quits, and nothing
  // may be handed over before the preparation has agreed.
  expect(steps).toEqual(['prepare', `run pkexec apt-get install --yes ${file}`, 'quit']);
});

describe('without a new version', () => {
  // `ok` tells whether the service gave its verdict, not whether an update can be had. A broken
  // feed therefore yields `ok: true` together with an error.
  it.each<[string, () => void, object, string]>([
    ['the service knows none', () => (service.body = { ok: true }), { ok: true }, 'not-available'],
    ['the feed has none', () => (feed = makeFeed({ version: '1.0.0' })), { ok: true }, 'not-available'],
    [
      'the service fails',
      () => (service = { status: 500, body: { error: 'Out of order' } }),
      { ok: false, error: 'Out of order' },
      'error',
    ],
    [
      'the service answers nonsense',
      () => (service = { status: 404, body: 'none' }),
      { ok: false, error: 'Request failed with 404' },
      'error',
    ],
    ['the service has no verdict', () => (service.body = {}), { ok: false, error: 'Update check failed.' }, 'error'],
    [
      'the feed is broken',
      () => (feed = { version: '1.2.0' }),
      { ok: true, error: 'The update feed is damaged.' },
      'error',
    ],
  ])('says so when %s', async (_, change, expected, state) => {
    change();
    const { manager } = start();
    expect(await manager.check()).toMatchObject({ ...expected, updaterState: { state, canDownload: false } });
    // A download after such a check must fail by itself and leave no file, even if a caller
    // ignores `canDownload`.
    expect(await manager.download()).toMatchObject({ ok: false });
    expect([await downloads(), names().includes('downloaded')]).toEqual([[], false]);
  });

  it('asks nobody without an address, and names one that does not answer', async () => {
    expect(await start({ serviceAddress: '' }).manager.check()).toMatchObject({
      ok: false,
      error: 'This build of Kestrane has no update service.',
    });
    // The feed address is still set here, so the empty list shows that the check stops before the
    // feed as well.
    expect(asked).toEqual([]);
    // Port 1 normally has no listener, so the connection is refused at once and the test need not
    // wait for a time limit.
    const nobody = 'http://127.0.0.1:1';
    expect((await start({ serviceAddress: nobody }).manager.check()).error).toMatch(`service at ${nobody}: `);
  });
});

describe('a download', () => {
  // Leaves out the first byte, so 499,999 arrive where 500,000 are announced.
  const cut = (response: http.ServerResponse) => response.end(content.subarray(1));
  // The last column may hold just the beginning of a message. In the second row the signature fits
  // the wrong digest, so the refusal has to come from comparing the content. In the third, 1,000
  // bytes are announced and 500,000 sent.
  it.each<[string, () => void, string]>([
    ['shorter', () => (sendPackage = cut), 'The downloaded update is damaged and was deleted.'],
    ['other', () => (feed = makeFeed({ sha512: 'AAAA', signed: '1.2.0 AAAA' })), 'The downloaded update is damaged'],
    ['larger', () => (feed = makeFeed({ size: 1000 })), 'The server sent more than Kestrane accepts.'],
    ['missing', () => (feed = makeFeed({ url: 'gone.deb' })), 'The update server answered with 404.'],
    [
      'signed for another version',
      () => (feed = makeFeed({ signed: `1.1.0 ${digest()}` })),
      'The update is not signed',
    ],
    ['not signed', () => (feed = makeFeed({ signature: '' })), 'The update is not signed'],
    ['not for this system', () => (feed = makeFeed({ url: 'x.iso' })), 'The update has a form that'],
  ])('that is %s than announced is refused', async (_, change, error) => {
    change();
    const { manager } = start();
    await manager.check();
    // Forgets the events of the check, so the last two below can come only from the download.
    states = [];
    const answer = await manager.download();
    expect(answer).toMatchObject({ ok: false, updaterState: { state: 'error', canDownload: true } });
    expect(answer.error).toContain(error);
    // First the facility's own event, then the result of the command.
    expect(states.slice(-2).map(({ canDownload }) => canDownload)).toEqual([false, true]);
    expect(await downloads()).toEqual([]);
    // A refused package must not count as downloaded. The empty steps show that the operator is
    // not even asked.
    expect(await manager.install()).toMatchObject({ error: 'Download the update before installing.' });
    expect(steps).toEqual([]);
  });

  it('can be cancelled half-way and begun again', async () => {
    // Sends 1,000 bytes and never ends the answer, so the download hangs until it is cancelled.
    sendPackage = (response) => void response.write(content.subarray(0, 1000));
    const { manager, facility } = start();
    await manager.check();
    const answer = manager.download();
    await vi.waitFor(() => expect(names()).toContain('downloading'));
    // Waits for the file as well as for the event, so that the cancelling has a partial file to
    // remove.
    await vi.waitFor(async () => expect(await downloads()).toHaveLength(1));
    await facility.cancel();
    expect(await answer).toMatchObject({ ok: false, updaterState: { state: 'cancelled', canDownload: true } });
    expect(await downloads()).toEqual([]);
    // The same manager goes on without another check: cancelling keeps what the check found.
    sendPackage = (response) => response.end(content);
    expect(await manager.download()).toMatchObject({ ok: true });
  });

  it('needs a check and a packaged build', async () => {
    expect(await start().manager.download()).toMatchObject({ error: 'Check for updates before downloading.' });
    // Refusing a download before any check is told to the caller alone and sends no event.
    expect(states).toEqual([]);
    const { manager } = start({ isPackaged: false });
    expect(await manager.check()).toMatchObject({
      canDownload: false,
      updaterState: { state: 'available', version: '1.2.0', canDownload: false },
    });
    expect((await manager.download()).error).toBe('In-app update downloads are only available in packaged builds.');
  });
});

describe('an installation', () => {
  // Brings a manager to the point where `install` has a package. The answers in between are not
  // looked at here.
  async function ready(options: Partial<UpdateManagerOptions & FeedUpdatesOptions>) {
    const { manager } = start(options);
    await manager.check();
    await manager.download();
    return manager;
  }

  it('waits until the operator agrees', async () => {
    // Refuses the first time and agrees the second. This replaces the function that notes
    // `prepare`, so any step seen below would be a run or a quit.
    const answers = [false, true];
    const manager = await ready({ prepareInstall: async () => answers.shift() ?? false });
    expect(await manager.install()).toMatchObject({
      ok: false,
      error: 'Update installation cancelled.',
      updaterState: { state: 'downloaded' },
    });
    expect(steps).toEqual([]);
    // Needs no new download, because a refusal leaves the package in place.
    expect(await manager.install()).toMatchObject({ ok: true });
  });

  it('that fails starts the application anew, because nothing runs any more', async () => {
    const manager = await ready({ runAfterExit: () => Promise.reject(new Error('No room')) });
    expect(await manager.install()).toMatchObject({ ok: false, error: 'No room', updaterState: { state: 'error' } });
    // `quit` is missing because starting anew takes its place.
    expect(steps).toEqual(['prepare', 'start anew: No room']);
  });
});

// Parts compare as numbers, so 1.10.0 comes after 1.9.9 although it sorts before it as text. A
// release follows its own beta, but a beta is not offered over a release, even when its number is
// higher.
it.each([
  ['1.10.0', '1.9.9', true],
  ['1.2.0', '1.2.0', false],
  ['1.2.0', '1.2.0-beta.1', true],
  ['1.3.0-beta.1', '1.2.0', false],
  ['1.2.9', '2.0.0', false],
])('%s after %s: %s', (version, present, expected) => {
  expect(isNewer(version, present)).toBe(expected);
});

describe('the menu item', () => {
  it.each<[string, () => void, object]>([
    [
      'a new version',
      () => {},
      {
        title: 'Update Available',
        message: 'Kestrane 1.2.0 is available.',
        detail: 'Open the update controls in Settings to download and install it.',
      },
    ],
    [
      'none',
      () => (service.body = { ok: true, currentVersion: '1.0.0' }),
      { title: 'No Update Available', message: 'Kestrane is up to date.', detail: 'Installed version: 1.0.0' },
    ],
    [
      'a failure',
      () => (service.body = { ok: false, error: 'Out of order' }),
      { title: 'Update Check Failed', type: 'error', detail: 'Out of order' },
    ],
  ])('checks once and shows %s', async (_, change, box) => {
    change();
    const shell = new FakeDesktop();
    const check = createMenuCheck({ shell, manager: start().manager, version: '1.0.0', owner: () => null });
    // Two clicks at once must share one check and one box. Matching against an array of one also
    // fixes the number of boxes.
    await Promise.all([check(), check()]);
    expect(shell.messageBoxes).toMatchObject([{ options: { ...box, buttons: ['OK'] } }]);
    // The feed's requests are in `asked` too, so they are filtered out before counting.
    expect(asked.filter((url) => url.startsWith('/updates'))).toHaveLength(1);
  });
});

it('installs after the end of the application, and starts it again whatever came of it', async () => {
  // The child process below is bare Node and imports these modules by path, so they are built
  // first.
  const build = (module: string) => buildProgram(`../services/updates/${module}`, join(folder, 'programs'));
  const [installers, worker] = [await build('installers.ts'), await build('after-exit-worker.ts')];
  const journal = join(folder, 'journal');
  // Exits with 3 after writing, so that even the commands that ran count as failed and the next
  // one has to start regardless.
  const note = (text: string) => ['sh', '-c', `echo ${text} >> '${journal}'; exit 3`];
  // The worker's file does not exist, and the caller must hear of it. Had its command run all the
  // same, `never` would spoil the journal compared at the end.
  const lost = runAfterExit(join(folder, 'none.mjs'), [], note('never'));
  await expect(lost).rejects.toThrow('The installation could not be started.');
  // Paths and commands are embedded as JSON, which is valid JavaScript. The first command cannot
  // be started and the second fails. The application then lives on for 300 ms before it writes
  // `end`, so a worker that did not wait would put `install` first. SIGKILL leaves it no chance to
  // run anything on its way out.
  const application = `
    const { runAfterExit } = await import(${JSON.stringify(installers)});
    await runAfterExit(${JSON.stringify(worker)}, [['/no/such/installer'], ${JSON.stringify(note('install'))}], ${JSON.stringify(note('start'))});
    await new Promise((resolve) => setTimeout(resolve, 300));
    (await import('node:fs')).appendFileSync(${JSON.stringify(journal)}, 'end\\n');
    process.kill(process.pid, 'SIGKILL');`;
  await once(spawn(process.execPath, ['--input-type=module', '-e', application], { stdio: 'inherit' }), 'exit');
  // The worker outlives the process awaited above and nobody is told when it finishes, so the
  // journal is read again and again for up to five seconds.
  await vi.waitFor(async () => expect(await readFile(journal, 'utf8')).toBe('end\ninstall\nstart\n'), 5000);
});
