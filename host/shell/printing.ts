import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { startBrowser } from './browser';
import type { Session } from './cdp';
import type { PageOptions } from './types';

const SIZES_MM: Record<Extract<PageOptions['pageSize'], string>, [width: number, height: number]> = {
  A0: [841, 1189],
  A1: [594, 841],
  A2: [420, 594],
  A3: [297, 420],
  A4: [210, 297],
  Letter: [215.9, 279.4],
  Legal: [215.9, 355.6],
  Tabloid: [279.4, 431.8],
};

function sizeInMm({ pageSize }: PageOptions): [width: number, height: number] {
  return typeof pageSize === 'string' ? SIZES_MM[pageSize] : [pageSize.widthMm, pageSize.heightMm];
}

/** A document says that its layout is complete by this mark. Without it, it is taken as it is after this time. */
const READY = `document.body?.getAttribute('data-print-ready') === 'true'`;
const READY_LIMIT = 3000;

/**
 * The document with what it needs to print itself inside a page. Its own rules for the paper stand after ours and win;
 * colours are printed even though the dialog would leave out backgrounds.
 */
export function printableDocument(html: string, options: PageOptions): string {
  const [width, height] = sizeInMm(options);
  const size = options.landscape ? `${height}mm ${width}mm` : `${width}mm ${height}mm`;
  const script = `{
    const style = document.createElement('style');
    style.textContent = '@page { size: ${size} } * { print-color-adjust: exact }';
    document.head.prepend(style);
    addEventListener('load', () => {
      const latest = performance.now() + ${READY_LIMIT};
      const timer = setInterval(() => {
        if (!(${READY}) && performance.now() < latest) return;
        clearInterval(timer);
        print();
        parent.postMessage('kestrane-printed', '*');
      }, 50);
    });
  }`;
  // First of all, because a document may allow no scripts from there on.
  return html.replace(/^\s*(<!doctype[^>]*>)?/i, (doctype) => `${doctype}<script>${script}</script>`);
}

/** A short-lived browser without a window does it, so that nothing appears on the screen and no page is held up. */
export async function renderPdf(htmlFile: string, options: PageOptions, proxyPort: number): Promise<Uint8Array> {
  const profile = await mkdtemp(path.join(tmpdir(), 'kestrane-pdf-'));
  try {
    const browser = await startBrowser({
      profile,
      proxyPort,
      headless: true,
      inBackground: true,
      arguments: ['--window-size=1123,794', pathToFileURL(htmlFile).href],
    });
    try {
      const { targetInfos } = await browser.session.send<{ targetInfos: { targetId: string; type: string }[] }>(
        'Target.getTargets',
      );
      const targetId = targetInfos.find(({ type }) => type === 'page')?.targetId;
      const { sessionId } = await browser.session.send<{ sessionId: string }>('Target.attachToTarget', {
        targetId,
        flatten: true,
      });
      const page = browser.cdp.session(sessionId);
      await until(page, `document.readyState === 'complete' && location.protocol === 'file:'`, 30_000);
      await until(page, READY, READY_LIMIT);
      const [width, height] = sizeInMm(options);
      const { stream } = await page.send<{ stream: string }>('Page.printToPDF', {
        paperWidth: width / 25.4,
        paperHeight: height / 25.4,
        landscape: options.landscape,
        printBackground: true,
        preferCSSPageSize: true,
        transferMode: 'ReturnAsStream',
      });
      return await readStream(page, stream);
    } finally {
      await browser.close();
    }
  } finally {
    await rm(profile, { recursive: true, force: true, maxRetries: 5 }).catch(() => {});
  }
}

async function until(page: Session, expression: string, limit: number) {
  const latest = performance.now() + limit;
  while (performance.now() < latest) {
    const { result } = await page.send<{ result: { value?: unknown } }>('Runtime.evaluate', { expression });
    if (result.value === true) return;
    await pause(50);
  }
}

async function readStream(page: Session, handle: string): Promise<Uint8Array> {
  const pieces: Buffer[] = [];
  for (;;) {
    const { data, base64Encoded, eof } = await page.send<{ data: string; base64Encoded?: boolean; eof: boolean }>(
      'IO.read',
      { handle, size: 256 * 1024 },
    );
    pieces.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'));
    if (eof) return Buffer.concat(pieces);
  }
}
