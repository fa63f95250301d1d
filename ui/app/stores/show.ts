import type { Personality } from '../../../domain/fixtures/records';
import type { SavedLayout } from '../../../domain/layout/records';
import type { Show } from '../../../domain/show/records';

/** How the present show record came about: what is shared, saved and computed depends on it. */
export type ShowChange = 'edit' | 'runtime' | 'rig-drawings' | 'received' | 'opened';

export interface ShowState {
  /** Never changed in place: each change makes new only the records on its way. */
  show: Show;
  lastChange: ShowChange;
  /** The show's file; empty when it has none. */
  path: string;
  fixtureLibrary: Personality[];
  savedLayouts: SavedLayout[];
  activeSavedLayoutId: string | null;
}
