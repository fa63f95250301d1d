import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { escapeXml } from '../../../domain/core/text';
import { MAVRIN_PATH } from '../../../domain/remote/messages';
import { answer, answerJson } from '../api/messages';

/** Beside the page in its folder. */
const files = new Map([
  [`${MAVRIN_PATH}/icon.png`, { name: 'mavrin-icon.png', type: 'image/png', missing: 'Mavrin icon not found' }],
  [
    `${MAVRIN_PATH}/mavrin.css`,
    { name: 'mavrin.css', type: 'text/css; charset=utf-8', missing: 'Mavrin stylesheet not found' },
  ],
]);

/** Where the page has the name of the application. */
const NAME_MARK = '%APPLICATION_NAME%';

/** What a phone opens: one document, its style sheet and its icon. False for any other path. */
export async function servePage(
  response: ServerResponse,
  folder: string,
  path: string,
  applicationName: string,
): Promise<boolean> {
  if (path === MAVRIN_PATH || path === `${MAVRIN_PATH}/`) {
    const page = await readFile(join(folder, 'index.html'), 'utf8').catch(() => {
      throw new Error('The page of the remote is missing');
    });
    const html = page.replaceAll(NAME_MARK, () => escapeXml(applicationName));
    answerJson(response, 200, [Buffer.from(html)], { 'content-type': 'text/html; charset=utf-8' });
    return true;
  }
  const file = files.get(path);
  if (!file) return false;
  const bytes = await readFile(join(folder, file.name)).catch(() => undefined);
  if (bytes) answerJson(response, 200, [bytes], { 'content-type': file.type });
  else answer(response, 404, { ok: false, error: file.missing });
  return true;
}
