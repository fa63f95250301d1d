/*
 * Paints a stored look onto a canvas, sized and captioned by its layout. The layout and the
 * masters are followed in the show store, and an effect hands canvas, show, snapshot and layout to
 * paintLook after a render in which one of them has changed.
 */
import { useEffect, useRef } from 'react';
import type { PixelMapperSnapshot } from '../../../domain/records/pixel-mapper';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { paintLook } from './paint-look';
import './stored-look.css';

/** A stored look on its layout, standing still. It is painted when it has changed, and never for a frame. */
export function PixelMapperSnapshotPreview({ snapshot }: { snapshot: PixelMapperSnapshot }) {
  const app = useApp();
  const canvas = useRef<HTMLCanvasElement>(null);
  const layouts = useSlice(app.show, ({ show }) => show.pixelMapperLayouts);
  const masters = useSlice(app.show, ({ show }) => show.masters);
  // Falls back to the first layout when the look's own is gone, so "Missing layout" appears only
  // in a show without layouts.
  const layout = layouts.find(({ id }) => id === snapshot.layoutId) ?? layouts[0];

  // biome-ignore lint/correctness/useExhaustiveDependencies: masters colour the layers
  useEffect(() => {
    // The show is read here and not followed as a whole, so other edits to it cause no repaint.
    // Masters reach paintLook only inside that show, which is why they must be named as a
    // dependency. Without a layout there is no canvas to paint on.
    if (canvas.current && layout) paintLook(canvas.current, app.show.getState().show, snapshot, layout);
  }, [app, snapshot, layout, masters]);

  return (
    <figure className="look-preview">
      <figcaption className="caption">
        <b>Preview</b>
        {layout ? `${layout.width} × ${layout.height} · ${layout.name}` : 'Missing layout'}
      </figcaption>
      {layout ? (
        <canvas ref={canvas} role="img" aria-label={`Pixel Map preview for ${layout.name}`} />
      ) : (
        <p>Choose a layout to preview this Pixel Map.</p>
      )}
    </figure>
  );
}
