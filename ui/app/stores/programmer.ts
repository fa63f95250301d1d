import type { AttributeFamily } from '../../../domain/fixtures/records';
import type { Programmer } from '../../../domain/programmer/records';

export interface ProgrammerState {
  programmer: Programmer;
  /** True while a palette fades in: the engine follows each frame, the interface waits for the end. */
  fadeActive: boolean;
  highlightedFixtureId: string | null;
  activeBank: AttributeFamily;
  recalledPaletteId: string | null;
  spreadActive: boolean;
  spreadStartPaletteId: string | null;
  selectedSceneObjectIds: string[];
}
