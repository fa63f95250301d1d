import { sanitiseButtonSvg } from '../../../domain/button-drawings/parse';
import { bytesToDataUrl, dataUrlToBytes } from '../../../domain/core/bytes';
import { escapeXml, messageOf } from '../../../domain/core/text';
import type { App } from '../../app/app';

/** A picture of a fixture type, as it is stored. */
export interface FixtureImage {
  url: string;
  fileName: string;
}

/** By the ending of the file. */
const photoTypes: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['webp', 'image/webp'],
]);

/** Nothing for a file of another kind. */
export async function readFixturePhoto(file: File): Promise<FixtureImage | undefined> {
  const ending = file.name.toLowerCase().split('.').at(-1) ?? '';
  const type = [...photoTypes.values()].find((known) => known === file.type) ?? photoTypes.get(ending);
  if (!type) return undefined;
  return { url: bytesToDataUrl(new Uint8Array(await file.arrayBuffer()), type), fileName: file.name };
}

/** Nothing for a file of another kind. Only shapes are taken over; without any it is refused with the reason. */
export async function readFixtureSymbol(file: File): Promise<FixtureImage | undefined> {
  if (file.type !== 'image/svg+xml' && !/\.svg$/i.test(file.name)) return undefined;
  return { url: symbolOfShapes(await file.text()), fileName: file.name };
}

/** On the paper of drawings it is black unless it says otherwise. */
const symbolOfShapes = (svg: string) =>
  bytesToDataUrl(new TextEncoder().encode(sanitiseButtonSvg(svg, '#000000')), 'image/svg+xml');

/** A symbol that came with a fixture file could run scripts in the program that shows it: only its shapes go there. */
const harmless = (url: string) =>
  /^data:image\/svg\+xml[;,]/i.test(url) ? symbolOfShapes(new TextDecoder().decode(dataUrlToBytes(url))) : url;

/** Shows a picture in full size. Answers with what stands in the way. */
export async function openFixtureImage(app: App, { url, fileName }: FixtureImage): Promise<string> {
  if (app.bridge) {
    try {
      const answer = await app.bridge.openEmbeddedMedia({ dataUrl: harmless(url), fileName });
      return answer.ok ? '' : answer.error || 'The image could not be opened';
    } catch (error) {
      return messageOf(error);
    }
  }
  const html = `<!doctype html><title>${escapeXml(fileName)}</title><img src="${escapeXml(url)}" alt="">`;
  return app.page.openDocument(html) ? '' : 'The browser prevented the image from opening';
}
