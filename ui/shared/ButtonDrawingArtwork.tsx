import { memo } from 'react';
import type { ButtonDrawing } from '../../domain/button-drawings/records';
import { buttonDrawingUrl } from './page/fit-drawing';
import { showPicture } from './page/show-pictures';

interface ButtonDrawingArtworkProps {
  drawings: readonly ButtonDrawing[];
  /** Without one, or with one that is gone, there is nothing to see. */
  drawingId: string | null | undefined;
  /** Artwork that the item holds itself, for when there is no drawing. */
  ownSvg?: string;
  /** Its accessible name, where nothing else says what it is. */
  label?: string;
}

/** The picture on a button. The button carries the name. */
export const ButtonDrawingArtwork = memo(function ButtonDrawingArtwork({
  drawings,
  drawingId,
  ownSvg,
  label = '',
}: ButtonDrawingArtworkProps) {
  const url = buttonDrawingUrl(drawings, drawingId, ownSvg);
  if (!url) return null;
  return (
    <span className="button-drawing-artwork" aria-hidden={!label || undefined}>
      <img ref={(image) => (image ? showPicture(image, url) : undefined)} alt={label} draggable={false} />
    </span>
  );
});
