/*
 * Lays out the sheet list, the rig positions, the bar, the preview and the details around one
 * selected sheet. The selected id lives in the drawing desk store and the sheets in the show;
 * selectedSheetOf joins the two, and the result goes down to the panes. Zoom and the open details
 * are local state, shared by the bar and the preview through props. A hook at the end starts a
 * generation when the visible sheet has no picture yet.
 */
import { useEffect, useRef, useState } from 'react';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { drawingDesk, selectedSheetOf } from '../../../commands/rig-drawings/drawing-desk';
import { generateRigDrawings } from '../../../commands/rig-drawings/generate';
import { classes } from '../../../shared';
import { useElementVisible } from '../../../shared/page/element-visible';
import { RigPositions } from './RigPositions';
import { SheetBar } from './SheetBar';
import { SheetDetails } from './SheetDetails';
import { SheetList } from './SheetList';
import { SheetPreview } from './SheetPreview';
import './drawings.css';
import type { Zoom } from './zoom';

/** The sheets, what they are drawn from, and the one that is looked at. */
export function DrawingsTab() {
  const app = useApp();
  const sheets = useSlice(app.show, ({ show }) => show.rigDrawings.sheets);
  const selectedId = useSlice(drawingDesk(app), (state) => state.selectedSheetId);
  const sheet = selectedSheetOf(sheets, selectedId);
  const [zoom, setZoom] = useState<Zoom>('fit');
  const [hasDetails, showDetails] = useState(false);
  // Held in state and not in a ref, so that mounting renders again and the loading hook gets the
  // element.
  const [element, setElement] = useState<HTMLElement | null>(null);
  useSheetLoading(element);
  return (
    <div ref={setElement} className={classes('sheet-panes', hasDetails && 'with-details')}>
      <section className="scene-pane sheet-lists goes-on" aria-label="Sheets and positions">
        <SheetList
          sheets={sheets}
          selected={sheet}
          onSelect={(id) => {
            drawingDesk(app).setState({ selectedSheetId: id });
            // Another sheet starts fitted, whatever zoom the last one was left at.
            setZoom('fit');
          }}
        />
        <RigPositions />
      </section>
      <section className="sheet-view" aria-label="Sheet">
        <SheetBar
          sheet={sheet}
          zoom={zoom}
          onZoom={setZoom}
          hasDetails={hasDetails}
          onDetails={() => showDetails(!hasDetails)}
        />
        <SheetPreview sheet={sheet} zoom={zoom} onZoom={setZoom} />
      </section>
      <SheetDetails sheet={sheet} />
    </div>
  );
}

/** A show that was opened has no pictures. The sheet that is looked at gets its own by itself, and is tried only once. */
function useSheetLoading(element: HTMLElement | null): void {
  const app = useApp();
  const isVisible = useElementVisible(element);
  const generating = useSlice(drawingDesk(app), (state) => state.generating);
  const selectedId = useSlice(drawingDesk(app), (state) => state.selectedSheetId);
  // A text key compares by value, so the effect isn't run again by unrelated changes of the show.
  // Show a, sheet b and fingerprint c give "a:b:c"; without a sheet, or with its picture there,
  // nothing is wanted.
  const wanted = useSlice(app.show, ({ show }) => {
    const sheet = selectedSheetOf(show.rigDrawings.sheets, selectedId);
    return sheet && !sheet.svg ? `${show.id}:${sheet.id}:${sheet.sourceFingerprint}` : '';
  });
  const tried = useRef('');
  useEffect(() => {
    // Waiting for visibility or for a running generation doesn't use up the try, because the key
    // is noted only after this line and the effect runs again when either changes.
    if (!isVisible || generating || !wanted || wanted === tried.current) return;
    // Noted before the call, so a generation that leaves no picture isn't started over for the
    // same key. A changed fingerprint makes a new key and so a new try.
    tried.current = wanted;
    // Read from the store at this moment, so the list of sheets needn't be a dependency that would
    // run the effect whenever it changes.
    const { sheets } = app.show.getState().show.rigDrawings;
    const sheet = selectedSheetOf(sheets, drawingDesk(app).getState().selectedSheetId);
    if (sheet) generateRigDrawings(app, { positionIds: [sheet.positionId], runtime: true });
  }, [app, isVisible, generating, wanted]);
}
