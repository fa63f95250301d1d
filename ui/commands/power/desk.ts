import { perApp } from '../../app/per-app';
import { createStore } from '../../app/store';

interface PowerDesk {
  /** While the show has no such source, its first one counts as selected. */
  selectedId: string;
  collapsedIds: ReadonlySet<string>;
  presetId: string;
  /** For the automatic patch, by fixture type; 1 for all others. */
  fixturesPerCircuit: Readonly<Record<string, number>>;
}

/** What the window remembers of the power distribution beside the show. */
export const powerDesk = perApp(() =>
  createStore<PowerDesk>(() => ({
    selectedId: '',
    collapsedIds: new Set(),
    presetId: 'socapex-16a',
    fixturesPerCircuit: {},
  })),
);
