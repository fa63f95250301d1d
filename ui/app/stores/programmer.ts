import type { AttributeFamily } from '../../../domain/fixtures/records';
import type { Programmer } from '../../../domain/programmer/records';

export interface ProgrammerState {
  /** What the interface shows and the other windows get. */
  programmer: Programmer;
  /**
   * What goes to the stage, and what every change starts from. While a palette fades in it moves with each frame; the
   * rest of the time it is the programmer itself.
   */
  live: Programmer;
  /** True while a palette fades in: the engine follows each frame, the interface waits for the end. */
  fadeActive: boolean;
  highlightedFixtureId: string | null;
  activeBank: AttributeFamily;
  recalledPaletteId: string | null;
  spreadActive: boolean;
  spreadStartPaletteId: string | null;
  selectedSceneObjectIds: string[];
}

/** Whoever starts a fade puts here the function that stops its frames. */
export interface Fades {
  programmer: (() => void) | null;
  pixelMap: (() => void) | null;
}
