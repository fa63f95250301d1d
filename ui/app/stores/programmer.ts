import type { FadeEntry } from '../../../domain/programmer/recall';
import type { ValueEdit } from '../../../domain/programmer/values';
import type { AttributeFamily } from '../../../domain/records/fixture-types';
import type { Fixture } from '../../../domain/records/patch';
import type { Programmer } from '../../../domain/records/programmer';
import type { Choice } from '../../../domain/remote/choice';
import type { PhoneLight } from '../../../domain/remote/phone-light';
import type { Moment } from '../run-on';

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
  /** What fades in here or in another window, and where to. */
  arriving: readonly FadeEntry[];
  highlightedFixtureId: string | null;
  /** Whose the selected fixtures are. */
  choice: Choice;
  phoneLight: PhoneLight;
  /** Those that a hand at the Attribute Editor holds: they stay its own, whoever selects others meanwhile. */
  heldFixtures: readonly Fixture[] | null;
  activeBank: AttributeFamily;
  recalledPaletteId: string | null;
  spreadActive: boolean;
  spreadStartPaletteId: string | null;
  selectedSceneObjectIds: string[];
  /** Somebody picked these objects by themselves: fixtures that are selected as well stay when they are moved. */
  sceneObjectsAlone: boolean;
}

/** A fade of a palette, as long as it is under way. */
interface PaletteFade {
  /** Goes to the end at once. */
  finish(): void;
  /** When it began: it goes back with the steps up to there, and goes on when a later one is taken back. */
  begunAt: Moment;
}

export interface PixelMapFade extends PaletteFade {
  /** Leaves everything where it is. */
  stop(): void;
  /** What fades goes out. */
  isLeaving: boolean;
}

export interface ProgrammerFade extends PaletteFade {
  /** What has not arrived yet. */
  moving(): readonly FadeEntry[];
  /** Leaves these values where they are. False when there are no others on their way. */
  leave(isTaken: (entry: FadeEntry) => boolean): boolean;
  /** A programmer from a moment of the fade, as it would be by now. */
  catchUp(programmer: Programmer, since: Moment): Programmer;
  /** Puts its values into the programmer as they will be once it is over. */
  arrive(edit: ValueEdit): void;
}

export interface Fades {
  /** A colour may still be on its way when a position follows. */
  programmer: readonly ProgrammerFade[];
  pixelMap: PixelMapFade | null;
}
