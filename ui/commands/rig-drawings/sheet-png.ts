import type { Steps } from '../../../domain/core/steps';
import type { PictureReply, PictureStrip } from '../../../domain/rig-drawings/messages';
import type { App } from '../../app/app';
import { answerOf } from '../../app/workers';
import { sheetImageUrl } from './sheet-picture';

const dotsPerPixel = 3;
/** So many lines of the largest sheet are drawn before others get a turn. */
const linesOfStrip = 32;

/**
 * A sheet as a picture with 288 dots to the inch. Only the page can draw an image of this kind, so it does that a strip at
 * a time; the largest sheet at once would hold it for seconds.
 */
export async function drawSheetPng(app: App, svg: string): Promise<Uint8Array<ArrayBuffer>> {
  const worker = app.startWorker?.('picture-writer');
  if (!worker) throw new Error('PNG encoding failed');
  const url = sheetImageUrl(svg);
  try {
    return await answerOf<PictureReply, Uint8Array<ArrayBuffer>>(
      worker,
      'PNG encoding failed',
      (reply, resolve, reject) => {
        if ('png' in reply) resolve(new Uint8Array(reply.png));
        else reject(new Error(reply.error));
      },
      async () => {
        const image = new Image();
        image.src = url;
        await image.decode().catch(() => {
          throw new Error('SVG rasterisation failed');
        });
        await app.clock.inSlices(drawInStrips(image, (strip) => worker.postMessage(strip, [strip.strip])));
      },
    );
  } finally {
    URL.revokeObjectURL(url);
  }
}

function* drawInStrips(image: HTMLImageElement, send: (strip: PictureStrip<ImageBitmap>) => void): Steps<void> {
  const width = Math.max(1, image.naturalWidth * dotsPerPixel);
  const height = Math.max(1, image.naturalHeight * dotsPerPixel);
  const canvas = new OffscreenCanvas(width, Math.min(height, linesOfStrip));
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('PNG encoding failed');
  for (let y = 0; y < height; y += linesOfStrip) {
    context.drawImage(image, 0, -y, width, height);
    send({ width, height, y, strip: canvas.transferToImageBitmap(), isLast: y + linesOfStrip >= height });
    yield;
  }
}
