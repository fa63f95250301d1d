import { createHash, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import { asList, asText } from '../../../domain/core/read';
import { messageOf } from '../../../domain/core/text';
import type { ControlApiStatus } from '../../bridge/channels';
import { type Clock, systemClock, wait } from '../../clock';
import { closeServer, createPublicServer, type Listen, listenOn, pathOf } from '../http';
import { explainPort, portOr } from '../port';
import { Strangers } from '../strangers';
import type { SendAction } from './action-relay';
import { EventStreams } from './event-streams';
import { answer, answerJson, readBody } from './messages';
import { findActionRoute } from './routes';

const BASE = '/api/v1/';
const NOT_FOUND = { ok: false, error: 'Kestrane API route not found' };
const NO_TOKEN = { ok: false, error: 'A valid Kestrane API bearer token is required' };
const NO_SCOPE = { ok: false, error: 'This route requires state:read' };
const TOO_MANY_STREAMS = { ok: false, error: 'Too many event streams are open' };

/** Milliseconds in which a client that was refused can finish what it sends: else it would never see the answer. */
const FINISH_WITHIN = 2000;
/** So many times as long as writing the state took, nobody writes it again: a large show takes the document thread long. */
const STATE_REST = 4;

interface ControlApiSettingsFile {
  enabled: boolean;
  port: number;
  lanEnabled: boolean;
  tokenHash: string;
  scopes: string[];
}

export interface ControlApiServerOptions {
  /** What all windows share, as JSON on one line, in pieces. */
  getState(): Promise<Uint8Array[]>;
  /** The macros of the show, in the same way. */
  getMacros(): Promise<Uint8Array[]>;
  sendAction: SendAction;
  clock?: Clock;
  listen?: Listen;
}

export const tokenHash = (token: string) => createHash('sha256').update(token).digest('hex');

export const portOf = (value: unknown) => portOr(value, 31889);

/** Lets other programs read the state and ask for actions. What an action does is the primary window's matter. */
export function createControlApiServer(options: ControlApiServerOptions) {
  const { getState, getMacros, sendAction, clock = systemClock, listen = listenOn } = options;
  const streams = new EventStreams();
  const strangers = new Strangers();
  let settings: ControlApiSettingsFile = { enabled: false, port: 31889, lanEnabled: false, tokenHash: '', scopes: [] };
  let server: Server | null = null;
  let error = '';
  let actions: unknown[] = [];

  const hostOf = (lanEnabled: boolean) => (lanEnabled ? '0.0.0.0' : '127.0.0.1');

  function status(): ControlApiStatus {
    const { enabled, port, lanEnabled, scopes } = settings;
    return {
      enabled,
      running: server !== null,
      port,
      lanEnabled,
      host: hostOf(lanEnabled),
      url: `http://${lanEnabled ? 'localhost' : '127.0.0.1'}:${port}/api/v1`,
      hasToken: settings.tokenHash !== '',
      scopes: [...scopes],
      error,
    };
  }

  function isAuthorised({ headers }: IncomingMessage): boolean {
    const [, token] = /^Bearer\s+(\S.*)$/i.exec(headers.authorization ?? '') ?? [];
    if (!token) return false;
    const [given, stored] = [tokenHash(token), settings.tokenHash].map((hash) => Buffer.from(hash, 'hex'));
    return given?.length === stored?.length && timingSafeEqual(given as Buffer, stored as Buffer);
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method } = request;
    const pathname = pathOf(request.url);
    if (pathname === `${BASE}health`) return answer(response, 200, { ok: true, status: status() });
    if (!pathname.startsWith(BASE)) return answer(response, 404, NOT_FOUND);
    // Before anything tells which routes there are.
    if (!isAuthorised(request)) return answer(response, 401, NO_TOKEN, { 'www-authenticate': 'Bearer' });
    strangers.accept(request.socket);

    const path = pathname.slice(BASE.length);
    if (method === 'GET' && path === 'actions') return answer(response, 200, { ok: true, actions });
    if (method === 'GET' && ['events', 'state', 'macros'].includes(path)) {
      if (!settings.scopes.includes('state:read')) return answer(response, 403, NO_SCOPE);
      if (path !== 'events') {
        const json = await (path === 'state' ? getState() : getMacros());
        return answerJson(response, 200, [Buffer.from(`{"ok":true,"${path}":`), ...json, Buffer.from('}')]);
      }
      return streams.areFull ? answer(response, 503, TOO_MANY_STREAMS) : streams.add(response);
    }

    const route = findActionRoute(method, path);
    if (!route) return answer(response, 404, NOT_FOUND);
    const [actionId, input] = await route.action(route.id, () => readBody(request));
    const result = await sendAction({
      requestId: String(request.headers['x-request-id'] ?? ''),
      actionId,
      input,
      scopes: [...settings.scopes],
      remoteAddress: request.socket.remoteAddress ?? '',
    });
    answer(response, route.status, result);
  }

  function receive(request: IncomingMessage, response: ServerResponse): void {
    // Clients come and go as they like.
    response.on('error', () => {});
    response.on('finish', () => {
      if (!request.complete) clock.after(FINISH_WITHIN, () => void (request.complete || request.socket.destroy()));
    });
    serve(request, response).catch((reason) => {
      if (!response.headersSent) answer(response, 400, { ok: false, error: messageOf(reason) });
    });
  }

  async function start(): Promise<void> {
    const { port, lanEnabled } = settings;
    const starting = createPublicServer(strangers, receive);
    try {
      settings = { ...settings, port: await listen(starting, port, hostOf(lanEnabled)) };
    } catch (reason) {
      error = explainPort(reason);
      throw new Error(error, { cause: reason });
    }
    starting.on('error', (reason) => console.warn('Control API error:', reason));
    server = starting;
    error = '';
  }

  async function stop(): Promise<void> {
    streams.end();
    const stopping = server;
    server = null;
    if (stopping) await closeServer(stopping);
  }

  let isStateNew = false;
  let isSendingState = false;

  /** Changes that come while the state is written go out together, with the next one. */
  async function sendState(): Promise<void> {
    if (isSendingState) return;
    isSendingState = true;
    while (isStateNew && streams.areOpen) {
      isStateNew = false;
      const began = clock.now();
      await getState().then(
        (state) => streams.event('state.changed', state),
        (reason) => console.warn('Other programs did not get the state:', reason),
      );
      await wait(clock, STATE_REST * (clock.now() - began));
    }
    isSendingState = false;
  }

  return {
    status,
    stop,

    /** Rejects when it can't listen. Calls must not overlap. */
    async configure(wanted: Partial<ControlApiSettingsFile>) {
      const old = settings;
      const port = wanted.port === 0 ? 0 : portOf(wanted.port);
      const lanEnabled = Boolean(wanted.lanEnabled);
      if (port !== old.port || lanEnabled !== old.lanEnabled) await stop();
      settings = {
        enabled: Boolean(wanted.enabled),
        port,
        lanEnabled,
        tokenHash: typeof wanted.tokenHash === 'string' ? wanted.tokenHash : old.tokenHash,
        scopes: Array.isArray(wanted.scopes) ? wanted.scopes.map(asText) : old.scopes,
      };
      // Who follows the show with a token that no longer counts, sees no more of it.
      const isSameAccess = settings.tokenHash === old.tokenHash && `${settings.scopes}` === `${old.scopes}`;
      if (!isSameAccess) streams.end();
      if (!settings.enabled) await stop();
      else if (!server) await start();
      return { ok: true as const, status: status() };
    },

    setActionCatalog(catalog: unknown): void {
      actions = asList(catalog);
    },

    /** The shared state is another one. Costs nothing while nobody follows it. */
    updateState(): void {
      if (!streams.areOpen) return;
      isStateNew = true;
      void sendState();
    },
  };
}
