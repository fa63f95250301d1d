import type { App } from '../../app/app';
import { cancelPixelMapFade, cancelProgrammerFade } from '../../app/programmer-changes';
import { watch } from '../../app/store';
import { putAwayWork } from '../modes/put-away';

/**
 * What was begun or chosen in one show must not go on in another, whose handles and lists have the same ids. That show may
 * also have been opened in another window.
 */
export function leaveLastShow(app: App): () => void {
  return watch(
    app.show,
    ({ show }) => show.id,
    () => {
      // A window that joins the others has nothing to leave.
      if (!app.window.getState().sharedStateReady) return;
      putAwayWork(app);
      if (app.show.getState().lastChange === 'received') {
        cancelProgrammerFade(app);
        cancelPixelMapFade(app);
        // The way back to the last show is an entry in the window that opened this one. Here any other would lead there.
        app.history.setState({ undo: [], redo: [] });
      }
      app.programmer.setState({
        arriving: [],
        highlightedFixtureId: null,
        heldFixtures: null,
        recalledPaletteId: null,
        spreadActive: false,
        spreadStartPaletteId: null,
        sceneObjectsAlone: false,
      });
    },
  );
}
