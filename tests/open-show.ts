import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { temporaryFolder } from './application';
import type { Page } from './page';

/** Opens a show that a test has made, as a file from elsewhere. */
export async function openShow(page: Page, show: object): Promise<void> {
  const file = path.join(temporaryFolder(), 'other.kestrane.json');
  writeFileSync(file, JSON.stringify(show));
  await page.click('[data-midi-control="workspace:show"]');
  await page.until(`document.querySelector('.show-drawer input[type=file]')`);
  const { result } = await page.send<{ result: { objectId: string } }>('Runtime.evaluate', {
    expression: `document.querySelector('.show-drawer input[type=file]')`,
  });
  await page.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId });
  // What the test has done to the show before it is not to be kept.
  await page.until(`(() => {
    document.querySelector('.dialog-actions .danger')?.click();
    return document.querySelector('.topbar-status').textContent.includes('Opened');
  })()`);
}
