/** Artwork stored once in the show and used by any button. */
export interface ButtonDrawing {
  id: string;
  name: string;
  /** Sanitised. */
  svg: string;
  updatedAt: number;
}

/** The picture of a key while its item is edited. */
export interface ButtonImage {
  buttonDrawingId?: string;
  /** Drawings that were made meanwhile. They come into the show with the item. */
  newDrawings?: readonly ButtonDrawing[];
  /** One is still being read. */
  isImageBusy?: boolean;
}
