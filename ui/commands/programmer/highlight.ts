/*
 * Keeps one selected fixture highlighted, with its id in the programmer state and null for off.
 * Toggling starts at the first selected fixture, stepping moves through the selection in order,
 * and a watcher corrects the id when the selection changes.
 */
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { App } from '../../app/app';
import { watch } from '../../app/store';

/** Shows one selected fixture on the stage among the others, or ends that. */
export function toggleHighlight(app: App): void {
  if (app.programmer.getState().highlightedFixtureId !== null) {
    app.programmer.setState({ highlightedFixtureId: null });
    app.status.say('Highlight off');
    return;
  }
  const [first] = selectedFixturesInOrder(app.show.getState().show);
  if (!first) {
    app.status.say('Select fixtures before enabling highlight');
    return;
  }
  highlight(app, first);
}

/** The next (1) or previous (-1) selected fixture. */
export function stepHighlight(app: App, step: 1 | -1): void {
  const { highlightedFixtureId } = app.programmer.getState();
  const selected = selectedFixturesInOrder(app.show.getState().show);
  if (highlightedFixtureId === null || selected.length === 0) return;
  // A highlighted fixture outside the selection gives -1, which is raised to 0, so the step counts
  // from the first one.
  const place = Math.max(
    0,
    selected.findIndex(({ id }) => id === highlightedFixtureId),
  );
  // Adding the length keeps the remainder from going negative: with three selected, a step back
  // from place 0 gives (0 - 1 + 3) % 3 = 2, the last one.
  const next = selected[(place + step + selected.length) % selected.length];
  if (next) highlight(app, next);
}

function highlight(app: App, { id, fixtureNumber }: { id: string; fixtureNumber: number }): void {
  app.programmer.setState({ highlightedFixtureId: id });
  app.status.say(`Highlighting fixture ${fixtureNumber}`);
}

/** While highlight is on, it stays on a selected fixture. Answers with the way to stop. */
export function keepHighlightSelected(app: App): () => void {
  return watch(
    app.show,
    ({ show }) => selectedFixturesInOrder(show),
    (selected) => {
      const { highlightedFixtureId } = app.programmer.getState();
      if (highlightedFixtureId === null || selected.some(({ id }) => id === highlightedFixtureId)) return;
      // Moves on to the first of the new selection. With nothing selected the id is still set
      // here, so the toggle can only switch off.
      if (selected[0]) highlight(app, selected[0]);
      else toggleHighlight(app);
    },
  );
}
