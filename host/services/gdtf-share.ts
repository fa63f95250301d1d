/*
 * Speaks to the service over HTTP and keeps one session in memory: its cookies, the user, the time
 * of the login and the last list. A login collects the cookies, the list and the downloads send
 * them back, and a download looks up its revision in the list loaded before. A logout or a refused
 * login puts a new session object in place instead of emptying the old one, so a request still
 * under way can only write to the object it started with. Refusals are returned with a status,
 * while network failures and a missing address are thrown.
 */
import { toNumber } from '../../domain/core/numbers';
import { asList, asObject, hasText } from '../../domain/core/read';
import { toText, trimmedText } from '../../domain/core/text';
import type { GdtfShareRevision } from '../bridge/channels';
import { errorCode } from '../files';
import { type FetchOptions, type HttpClient, safeFetch } from './safe-fetch';

// GDTF Share, the online library of fixture files: it lists them and hands them out to whoever has logged in.

export const LOGIN_FIRST = 'Login to GDTF Share first.';
export const NO_ADDRESS = 'This build of Kestrane has no address for GDTF Share.';

/**
 * In milliseconds, so a login is given up after 30 seconds. The other requests set no limit of
 * their own.
 */
const LOGIN_LIMIT = 30_000;

interface GdtfShareOptions {
  /** Where the library's public interface begins. */
  baseAddress: string;
  fetch?: HttpClient;
}

export type GdtfShareClient = ReturnType<typeof createGdtfShareClient>;

/**
 * A function, because each session needs its own Map: late cookies are written into the Map of the
 * session that asked.
 */
const newSession = () => ({
  cookies: new Map<string, string>(),
  username: '',
  lastLoginAt: null as number | null,
  revisions: [] as GdtfShareRevision[],
});

/**
 * The literal `false` lets TypeScript tell a refusal from a success by `ok` alone.
 */
export const refuse = (status: number, error: string) => ({ ok: false as const, status, error });

/** Asks nothing before the first login. What the service refuses is an answer; without a network it throws. */
export function createGdtfShareClient({ baseAddress, fetch = safeFetch }: GdtfShareOptions) {
  // An answer that comes late belongs to the session that asked, not to the one after a logout.
  let session = newSession();

  async function ask(path: string, options: FetchOptions) {
    if (!baseAddress) throw new Error(NO_ADDRESS);
    // Taken before the wait. After a logout in the meantime, `session` would already be the next
    // one, and the late cookies would log it in.
    const { cookies } = session;
    // Slashes at the end of the address are cut, as each path begins with one: /api/ and
    // /login.php give /api/login.php.
    const response = await fetch(`${baseAddress.replace(/\/+$/, '')}${path}`, options).catch((error) => {
      // Only failures with a code, such as ECONNREFUSED, are reworded. Others keep their own
      // message.
      const code = errorCode(error);
      throw code ? new Error(`GDTF Share could not be reached (${code}).`, { cause: error }) : error;
    });
    for (const [name, value] of cookiesOf(response.headers)) cookies.set(name, value);

    const contentType = response.headers.get('content-type') ?? '';
    // The service can refuse a download with status 200 and a reason in JSON, so the status alone
    // does not make it a file. An answer without a content type counts as one.
    const isFile = response.ok && !contentType.toLowerCase().includes('application/json');
    // A function, since a response body can be read only once and a download may need its bytes
    // instead. Broken JSON ends in the caller's refusal, not in an exception.
    const body = async () => asObject(await response.json().catch(() => null));
    return { response, contentType, isFile, body };
  }

  // Reads the session when called, so it has to be called before the request is awaited.
  const withCookies = (accept: string) => ({
    headers: { Accept: accept, Cookie: [...session.cookies].map((pair) => pair.join('=')).join('; ') },
  });

  return {
    hasAddress: baseAddress !== '',

    async login(user: unknown, password: unknown) {
      const username = trimmedText(user);
      if (!username || !hasText(password)) return refuse(400, 'Enter a GDTF Share username and password.');
      const asking = session;
      const { response, body } = await ask('/login.php', {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
        body: JSON.stringify({ user: username, password }),
        // Else another server could be handed the password.
        redirect: 'error',
        timeLimit: LOGIN_LIMIT,
      });
      const answer = await body();
      // A status of 200 is not enough: the service must also say `result: true`.
      if (!response.ok || answer.result !== true) {
        // Ends the previous login and drops any cookies that came with the refusal, but keeps the
        // loaded list.
        session = { ...newSession(), revisions: session.revisions };
        return refuse(response.status, reasonIn(answer) ?? 'GDTF Share login failed.');
      }
      // Written to the session that asked. If a logout came in between, nobody sees it.
      Object.assign(asking, { username, lastLoginAt: Date.now() });
      const notice = hasText(answer.notice) ? answer.notice : 'Logged in to GDTF Share.';
      return { ok: true as const, status: response.status, username, notice };
    },

    async getList() {
      const asking = session;
      if (asking.cookies.size === 0) return refuse(401, LOGIN_FIRST);
      const { response, body } = await ask('/getList.php', withCookies('application/json'));
      const answer = await body();
      if (!response.ok || answer.result !== true || !Array.isArray(answer.list)) {
        return refuse(response.status, reasonIn(answer) ?? 'Could not load the GDTF Share fixture list.');
      }
      // A missing or unreadable rid was read as 0, and downloadFile could not fetch such an entry.
      const list = answer.list.map(normalizeRevision).filter(({ rid }) => rid > 0);
      asking.revisions = list;
      return { ok: true as const, status: response.status, timestamp: numberIn(answer.timestamp), list };
    },

    async downloadFile(revisionId: unknown) {
      const rid = toNumber(revisionId);
      // The number goes into the URL, so 0, 1.5 or text is stopped here, before the login is even
      // looked at.
      if (!Number.isSafeInteger(rid) || rid <= 0) return refuse(400, 'Select a valid GDTF Share revision.');
      if (session.cookies.size === 0) return refuse(401, LOGIN_FIRST);
      // Looked up before the request, so a list or logout arriving meanwhile does not change it. A
      // rid that is not in the list is still fetched, with a plainer file name.
      const revision = session.revisions.find((candidate) => candidate.rid === rid) ?? { rid };
      const accepted = withCookies('application/octet-stream, application/json');
      const { response, contentType, isFile, body } = await ask(`/downloadFile.php?rid=${rid}`, accepted);
      if (!isFile) {
        const reason = reasonIn(await body());
        return refuse(response.status, reason ?? 'Could not download the selected GDTF revision.');
      }
      const bytes = Buffer.from(await response.arrayBuffer());
      return {
        ok: true as const,
        status: response.status,
        rid,
        fileName: inferFileName(revision),
        contentType,
        size: bytes.length,
        dataBase64: bytes.toString('base64'),
        revision,
      };
    },

    status: () => ({
      ok: true as const,
      loggedIn: session.cookies.size > 0,
      username: session.username,
      lastLoginAt: session.lastLoginAt,
      listCount: session.revisions.length,
    }),

    logout() {
      session = newSession();
      return { ok: true as const };
    },
  };
}

/** Some servers put several cookies into one header, with commas between them; dates have commas too. */
function cookiesOf(headers: Headers): [name: string, value: string][] {
  // Splits only at a comma that a name and an equals sign follow. In 'a=1; Expires=Wed, 21 Oct,
  // b=2' the comma after 'Wed' stays, and the one before 'b=2' divides.
  return headers
    .getSetCookie()
    .flatMap((header) => header.split(/,(?=\s*[^\s;,=]+=)/))
    .map((cookie): [string, string] => {
      const [pair = ''] = cookie.split(';');
      const end = pair.indexOf('=');
      // Without an equals sign `end` is -1; raised to 0 it gives an empty name, which the filter
      // drops. Only the first sign divides, so 'a=b=c' has the value 'b=c'.
      return [pair.slice(0, Math.max(0, end)).trim(), pair.slice(end + 1).trim()];
    })
    .filter(([name]) => name !== '');
}

/**
 * The first field with text wins, in this order. Undefined leaves the wording to the caller.
 */
function reasonIn(answer: Record<string, unknown>): string | undefined {
  return [answer.error, answer.notice, answer.message].find(hasText);
}

/**
 * Zero counts as not given, so (0, 8) gives 8, and 0 comes out when nothing fits.
 */
function numberIn(...values: unknown[]): number {
  return values.map(toNumber).find((number) => Number.isFinite(number) && number !== 0) ?? 0;
}

export function normalizeRevision(value: unknown): GdtfShareRevision {
  const entry = asObject(value);
  return {
    rid: numberIn(entry.rid),
    fixture: toText(entry.fixture),
    manufacturer: toText(entry.manufacturer),
    revision: toText(entry.revision),
    creationDate: numberIn(entry.creationDate),
    lastModified: numberIn(entry.lastModified),
    uploader: toText(entry.uploader),
    rating: numberIn(entry.rating),
    version: toText(entry.version),
    creator: toText(entry.creator),
    uuid: toText(entry.uuid),
    filesize: numberIn(entry.filesize),
    modes: asList(entry.modes).map(normalizeMode),
  };
}

/**
 * A mode can come wrapped in a list, of which only the first entry is read.
 */
function normalizeMode(value: unknown): GdtfShareRevision['modes'][number] {
  const mode = asObject(Array.isArray(value) ? value[0] : value);
  return {
    name: toText(mode.name) || toText(mode.Name) || 'Mode',
    dmxfootprint: numberIn(mode.dmxfootprint, mode.dmxFootprint, mode.DMXFootprint),
  };
}

export function inferFileName({ rid, manufacturer, fixture }: Partial<GdtfShareRevision>): string {
  // Each run of other characters becomes one underscore, and those at the ends go: 'Spot 2 (1.1)'
  // gives 'Spot_2_1.1'.
  const part = (text: string) => text.replace(/[^a-z0-9._-]+/gi, '_').replace(/^_+|_+$/g, '');
  // The fallback stands twice: for a missing name, and for one like '***' of which nothing is
  // left.
  const maker = part(manufacturer || 'GDTF') || 'GDTF';
  const model = part(fixture || `revision-${rid || 'download'}`) || 'Fixture';
  return `${maker}_${model}_${rid || 'download'}.gdtf`;
}
