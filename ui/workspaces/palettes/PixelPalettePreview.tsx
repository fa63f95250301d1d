import { useEffect, useRef } from 'react';
import { applyMastersToPixelLayers } from '../../../domain/engine/master-colours';
import type { PixelMapperSnapshot } from '../../../domain/pixel-mapper/records';
import { renderPixelMapperFrame } from '../../../domain/pixel-mapper/render';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { Preview } from '../../shared';

/** The stored look, standing still. */
export function PixelPalettePreview({ look }: { look: PixelMapperSnapshot | undefined }) {
  const app = useApp();
  const canvas = useRef<HTMLCanvasElement>(null);
  const layouts = useSlice(app.show, ({ show }) => show.pixelMapperLayouts);
  const masters = useSlice(app.show, ({ show }) => show.masters);
  const levels = useSlice(app.playback, (state) => state.levels);
  const layout = layouts.find(({ id }) => id === look?.layoutId) ?? layouts[0];

  // biome-ignore lint/correctness/useExhaustiveDependencies: masters colour the layers
  useEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context || !look || !layout) return;
    const { show } = app.show.getState();
    const layers = applyMastersToPixelLayers(show, look.layers, levels, {}, app.clock.now() / 1000);
    const { width, height, pixels } = renderPixelMapperFrame(layout, layers, look.bpm, 0);
    context.canvas.width = width;
    context.canvas.height = height;
    const image = context.createImageData(width, height);
    pixels.forEach(({ red, green, blue }, place) => {
      image.data.set(
        [red, green, blue, 1].map((channel) => Math.round(channel * 255)),
        place * 4,
      );
    });
    context.putImageData(image, 0, 0);
  }, [app, look, layout, masters, levels]);

  const count = look?.layers.filter((layer) => layer.enabled).length ?? 0;
  return (
    <Preview>
      <canvas ref={canvas} className="pixel-preview" />
      {`${count} ${count === 1 ? 'layer' : 'layers'}`}
    </Preview>
  );
}
