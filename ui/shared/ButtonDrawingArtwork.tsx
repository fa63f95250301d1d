import { memo } from 'react';
import { parseButtonSvgCached } from '../../domain/button-drawings/parse';
import type { ButtonDrawing } from '../../domain/button-drawings/records';

interface ButtonDrawingArtworkProps {
  drawings: readonly ButtonDrawing[];
  /** Without one, or with one that is gone, there is nothing to see. */
  drawingId: string | null | undefined;
}

/** The picture on a button. The button carries the name. */
export const ButtonDrawingArtwork = memo(function ButtonDrawingArtwork({
  drawings,
  drawingId,
}: ButtonDrawingArtworkProps) {
  const svg = parseButtonSvgCached(drawings.find(({ id }) => id === drawingId)?.svg);
  if (!svg) return null;
  return (
    <span className="button-drawing-artwork" aria-hidden="true">
      <img src={`data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`} alt="" draggable={false} />
    </span>
  );
});
