/*
 * Paints a stored pixel look on a canvas: the masters are applied to its layers, the mapper
 * renders one frame from them, and that frame is copied over as image data.
 */
import { applyMastersToPixelLayers } from '../../../domain/engine/master-colours';
import { renderPixelMapperFrame } from '../../../domain/pixel-mapper/render';
import type { PixelMapperLayout, PixelMapperSnapshot } from '../../../domain/records/pixel-mapper';
import type { RuntimeLevels } from '../../../domain/records/playback';
import type { Show } from '../../../domain/records/show';

/** The first moment of a stored look, one pixel for each of its layout. `time` is what the colour masters go by. */
export function paintLook(
  canvas: HTMLCanvasElement,
  show: Show,
  look: PixelMapperSnapshot,
  layout: PixelMapperLayout,
  levels: RuntimeLevels = {},
  time = 0,
): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  const layers = applyMastersToPixelLayers(show, look.layers, levels, {}, time);
  const { width, height, pixels } = renderPixelMapperFrame(layout, layers, look.bpm, 0);
  // Must come before the pixels are put down, as setting a canvas's width or height empties it.
  Object.assign(canvas, { width, height });
  const image = context.createImageData(width, height);
  // Channels go from 0–1 to whole bytes, so 0.5 becomes 128. Each pixel takes four bytes: the one
  // at place 3 begins at byte 12.
  pixels.forEach(({ red, green, blue, alpha }, place) => {
    image.data.set(
      [red, green, blue, alpha].map((channel) => Math.round(channel * 255)),
      place * 4,
    );
  });
  context.putImageData(image, 0, 0);
}
