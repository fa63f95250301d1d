/*
 * Draws the key that refreshes the library's fixtures from GDTF Share, and the notice that tells
 * what went wrong with it. Both read the store that shareUpdate gives for the app: the key takes
 * its progress from there, the notice its problem. A click only hands the app to the command, so
 * neither component waits for a result.
 */
import { RefreshCw, X } from 'lucide-react';
import { useMemo } from 'react';
import { groupGdtfLibraryFixtures } from '../../../../domain/fixtures/revisions';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { shareUpdate, updateGdtfShareFixtures } from '../../../commands/fixture-types/update-types';
import { IconKey, Key, Notice } from '../../../shared';

export function UpdateShareKey() {
  const app = useApp();
  const library = useSlice(app.show, ({ fixtureLibrary }) => fixtureLibrary);
  const { busy, completed, total } = useSlice(shareUpdate(app), (state) => state);
  // Grouping goes through the whole library, so it is repeated only when the library changes, not
  // at each step of the progress.
  const hasFixtures = useMemo(() => groupGdtfLibraryFixtures(library).length > 0, [library]);
  return (
    <Key
      // Less room takes its words, but not how far it is.
      className={busy ? undefined : 'spare'}
      icon={RefreshCw}
      title={
        hasFixtures
          ? 'Download the newest GDTF Share revision and refresh every matching personality'
          : 'No fixture personalities came from GDTF Share'
      }
      disabled={busy || !hasFixtures}
      onClick={() => updateGdtfShareFixtures(app)}
    >
      {busy ? `Updating ${completed}/${total}` : 'Update GDTF Fixtures'}
    </Key>
  );
}

/** Stays until it is read, or the next update begins. */
export function UpdateProblem() {
  const app = useApp();
  const problem = useSlice(shareUpdate(app), (state) => state.problem);
  if (!problem) return null;
  return (
    <div className="update-problem">
      <Notice tone="error">{problem}</Notice>
      <IconKey icon={X} look="quiet" label="Close" onClick={() => shareUpdate(app).setState({ problem: '' })} />
    </div>
  );
}
