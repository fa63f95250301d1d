import { Plus } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { freeGridAreas, type GridRectangle } from '../../domain/layout/grid-placement';
import { useApp } from '../app/context';
import { useSlice } from '../app/store';
import { cssVariables, EmptyState, Icon } from '../shared';
import { AddPanelDialog } from '../workspaces/views/AddPanelDialog';
import { GridPanel } from './GridPanel';
import './panels.css';
import { useDrawnArea } from './use-drawn-area';

/** The panels of the operator's view. In Edit mode one of them can be arranged, and free places take new ones. */
export function PanelGrid() {
  const app = useApp();
  const panels = useSlice(app.layout, (state) => state.windows);
  const grid = useSlice(app.layout, (state) => state.controlGrid);
  const closing = useSlice(app.layout, (state) => state.closingWindowIds);
  const added = useSlice(app.layout, (state) => state.addedWindowId);
  const isEditing = useSlice(app.modes, ({ globalMode }) => globalMode === 'edit');
  const [arranged, setArranged] = useState<string | null>(null);
  const [area, setArea] = useState<GridRectangle | null>(null);
  const element = useRef<HTMLElement>(null);
  const drawing = useDrawnArea(element, isEditing, setArea);
  const free = useMemo(() => (isEditing ? freeGridAreas(panels, grid) : []), [isEditing, panels, grid]);

  // Edit mode begins with the panel that was added last, and whatever was begun in it ends with it.
  useEffect(() => {
    setArranged(isEditing ? added : null);
    if (!isEditing) setArea(null);
  }, [isEditing, added]);
  // It does so only once: later its settings would cover the keys that somebody wants to edit.
  useEffect(() => (isEditing ? () => app.layout.setState({ addedWindowId: null }) : undefined), [app, isEditing]);

  return (
    <main
      ref={element}
      className="workspace-panel views-panel"
      data-editing={isEditing || undefined}
      aria-label="Panels"
      style={cssVariables({ 'grid-columns': grid.columns, 'grid-rows': grid.rows })}
      {...drawing.handlers}
    >
      {panels.map((panel, place) => (
        <GridPanel
          key={panel.id}
          panel={panel}
          level={panels.length - place}
          isEditing={isEditing}
          isArranged={isEditing && panel.id === arranged}
          isNew={panel.id === added}
          isClosing={closing.includes(panel.id)}
          onArrange={setArranged}
        />
      ))}
      {free.map((place) => (
        // The hand draws on the grid beneath it. It is a key for those who have no pointer.
        <button
          key={`${place.x}:${place.y}`}
          type="button"
          className="free-area"
          aria-label={`Add a panel of ${place.w} × ${place.h}`}
          style={cssVariables({ ...place })}
          onClick={() => setArea(place)}
        >
          <Icon of={Plus} />
          <span>Add Panel</span>
        </button>
      ))}
      {drawing.preview && (
        <div className="area-preview" style={cssVariables({ ...drawing.preview })}>
          {`${drawing.preview.w} × ${drawing.preview.h}`}
        </div>
      )}
      {panels.length === 0 && !isEditing && (
        <EmptyState
          title="No panels"
          body="Press Edit and draw an area for the first one, or recall a view from the sidebar."
        />
      )}
      {area && <AddPanelDialog area={area} onClose={() => setArea(null)} />}
    </main>
  );
}
