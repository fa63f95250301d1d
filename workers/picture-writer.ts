import { messageOf } from '../domain/core/text';
import type { PictureReply, PictureStrip } from '../domain/rig-drawings/messages';

const reply = (answer: PictureReply, transfer: Transferable[] = []) => postMessage(answer, { transfer });

let canvas: OffscreenCanvas | undefined;

addEventListener('message', async ({ data }: MessageEvent<PictureStrip<ImageBitmap>>) => {
  const { width, height, y, strip, isLast } = data;
  try {
    canvas ??= new OffscreenCanvas(width, height);
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('PNG encoding failed');
    context.drawImage(strip, 0, y);
    strip.close();
    if (!isLast) return;
    const png = await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer();
    reply({ png }, [png]);
  } catch (error) {
    reply({ error: messageOf(error) });
  }
});
