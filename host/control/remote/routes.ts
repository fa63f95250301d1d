import type { IncomingMessage, ServerResponse } from 'node:http';
import { KEPT_MEDIA } from '../../../domain/fixtures/kept-media';
import { MAVRIN_COOKIE, MAVRIN_PATH } from '../../../domain/remote/messages';
import { answer, answerJson } from '../api/messages';
import { pathOf } from '../http';
import type { PhoneDesk } from './desk';
import { findByToken } from './devices';
import { servePage } from './page-files';
import { remoteStatus } from './status';

const NOT_FOUND = { ok: false, error: 'Mavrin route not found' };

/** What a phone's browser gets: the page, and for paired phones the pictures in it. */
export async function serve(desk: PhoneDesk, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const path = pathOf(request.url);
  if (path === '/p') {
    const [, query] = /(\?.*)$/.exec(request.url ?? '') ?? [];
    response.writeHead(302, { location: MAVRIN_PATH + (query ?? '') }).end();
  } else if (path === `${MAVRIN_PATH}/status`) answer(response, 200, { ok: true, status: remoteStatus(desk) });
  else if (path.startsWith(KEPT_MEDIA)) await sendPicture(desk, request, response, path);
  else if (!(await servePage(response, desk.pageFolder, path, desk.appName))) answer(response, 404, NOT_FOUND);
}

async function sendPicture(
  { devices, readMedia }: PhoneDesk,
  { headers }: IncomingMessage,
  response: ServerResponse,
  path: string,
): Promise<void> {
  const [, token] = new RegExp(`(?:^|; *)${MAVRIN_COOKIE}=([^;]*)`).exec(headers.cookie ?? '') ?? [];
  const found = findByToken(devices, token) && (await readMedia?.(path));
  if (!found?.type.startsWith('image/')) return answer(response, 404, NOT_FOUND);
  // A drawing may bring scripts: they never run.
  const own = { 'content-type': found.type, 'content-security-policy': 'sandbox', 'cache-control': 'max-age=3600' };
  answerJson(response, 200, [found.bytes], own);
}
