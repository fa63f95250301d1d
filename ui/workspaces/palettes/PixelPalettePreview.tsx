import { useEffect, useRef } from 'react';
import { counted } from '../../../domain/core/text';
import type { PixelMapperSnapshot } from '../../../domain/records/pixel-mapper';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { Preview } from '../../shared';
import { paintLook } from '../stored-contents/paint-look';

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
    if (!canvas.current || !look || !layout) return;
    paintLook(canvas.current, app.show.getState().show, look, layout, levels, app.clock.now() / 1000);
  }, [app, look, layout, masters, levels]);

  const count = look?.layers.filter((layer) => layer.enabled).length ?? 0;
  return (
    <Preview>
      <canvas ref={canvas} className="pixel-preview" />
      {counted(count, 'layer')}
    </Preview>
  );
}
