import type { AttributeFamily } from '../../../domain/records/fixture-types';
import type { ControlWindow, GridSettings, PanelGrid, SavedLayout } from '../../../domain/records/layout';
import type { Standing } from '../../../domain/records/light';
import type { OverlapDirection, PaletteType } from '../../../domain/records/palettes';
import type { Programmer } from '../../../domain/records/programmer';
import type { Show } from '../../../domain/records/show';
import type { Moment } from '../run-on';
import type { PaletteTile } from './layout';
import type { ProgrammerFade } from './programmer';

/** What one undo brings back. It holds the old records themselves, not copies. */
export interface AppSnapshot {
  show: Show;
  programmer: Programmer;
  controlWindows: ControlWindow[];
  controlGridSettings: PanelGrid;
  paletteLayouts: Record<string, PaletteTile>;
  savedLayouts: SavedLayout[];
  activeSavedLayoutId: string | null;
  fixtureGridSettings: GridSettings;
  groupGridSettings: GridSettings;
  paletteGridSettings: GridSettings;
  executorGridSettings: GridSettings;
  viewsGridSettings: GridSettings;
  playbacksPerPage: number;
  activePageId: string;
  activeBank: AttributeFamily;
  recalledPaletteId: string | null;
  recordPaletteType: PaletteType;
  globalFadeTime: number;
  globalFixtureOffset: number;
  globalOverlapDirection: OverlapDirection;
  currentShowPath: string;
  /** See the state of the show. */
  showOrigin: string | undefined;
}

export interface UndoHistoryEntry {
  id: string;
  label: string;
  at: number;
  state: AppSnapshot;
  /** Where the lamps stood. */
  standing: Standing;
  /** What has run on since then is no part of the step: it stays when the step is taken back. */
  since: Moment;
  /** The palettes that were fading into the programmer at that moment. */
  fades: readonly ProgrammerFade[];
  /** The fixture types that were saved since then. */
  savedTypeIds: readonly string[];
}

export interface HistoryState {
  /** Oldest first. */
  undo: UndoHistoryEntry[];
  /** The next redo last. */
  redo: UndoHistoryEntry[];
  listOpen: boolean;
  /** True while an old state is put back: what follows from it is no new change. */
  restoring: boolean;
  /** A macro is one change, however many steps it has. */
  runningMacros: number;
  /** Until then a change belongs to the burst whose beginning is recorded already (monotonic milliseconds). */
  quietUntil: number;
}
