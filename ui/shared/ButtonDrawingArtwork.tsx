import { memo, useLayoutEffect, useRef } from 'react';
import type { ButtonDrawing } from '../../domain/records/button-drawings';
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
  const place = useRef<HTMLSpanElement>(null);
  // Not as an element of React, which listens to each picture.
  useLayoutEffect(() => (place.current && url ? showPicture(place.current, url, label) : undefined), [url, label]);
  return url ? <span ref={place} className="button-drawing-artwork" aria-hidden={!label || undefined} /> : null;
});
