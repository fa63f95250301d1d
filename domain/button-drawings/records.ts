/** Artwork stored once in the show and used by any button. */
export interface ButtonDrawing {
  id: string;
  name: string;
  /** Sanitised. */
  svg: string;
  updatedAt: number;
}
