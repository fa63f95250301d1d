/*
 * Shows the saved views as tiles, either in a panel or, without one, below a toolbar of its own.
 * ViewsWorkspace puts the views into a map from place to view, and SlotGrid asks this map what to
 * draw in a place and whether the arrow keys may go there. Presses on tiles and free slots go to
 * commands, while the mode decides here which slots are offered and what a marked tile says.
 */
import { Layers, Plus, RotateCcw, X } from 'lucide-react';
import { memo, useMemo } from 'react';
import type { SavedLayout } from '../../../domain/records/layout';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { GlobalMode } from '../../app/stores/modes';
import { addPanel } from '../../commands/layout/panels';
import { useTileGrid } from '../../commands/layout/tile-grid';
import { pressEmptyViewSlot, pressView, resetView } from '../../commands/layout/views';
import { useModeMarks } from '../../commands/modes/use-marks';
import { ButtonDrawingArtwork, Icon, IconKey, Key, type Marks, PopoverKey, Tile } from '../../shared';
import { FreeSlot, takesSlots } from '../tiles/FreeSlot';
import { GridSettingsKey } from '../tiles/GridSettingsKey';
import { SlotGrid } from '../tiles/SlotGrid';
import type { WorkspaceParts, WorkspaceProps } from '../workspace';
import { PanelTypeKeys } from './AddPanelDialog';
import { ViewPanelSettings } from './ViewPanelSettings';
import '../tiles/slots.css';
import './views.css';

export const workspace: WorkspaceParts = { component: ViewsWorkspace, panelSettings: ViewPanelSettings };

const ROW_HEIGHT = 64;

/** What a press on a view does while a mode is on. */
const modeWords: Record<GlobalMode, string> = {
  none: '',
  record: 'Override',
  edit: 'Load to edit',
  delete: 'Mark',
  move: 'Move',
};

/** The saved arrangements of panels, by slot. */
function ViewsWorkspace({ panel }: WorkspaceProps) {
  const app = useApp();
  const [grid] = useTileGrid('views', panel);
  const views = useSlice(app.show, (state) => state.savedLayouts);
  const mode = useSlice(app.modes, (state) => state.globalMode);
  const marks = useModeMarks('layout');
  const isReadOnly = panel?.readOnly === true;

  // Who only chooses sees the views without the gaps between them. Who records has always one more slot.
  const places = useMemo(() => {
    // The array belongs to the store, so it is sorted as a copy.
    const sorted = views.toSorted((a, b) => a.slot - b.slot);
    // Slots count from 1, places from 0. Views in slots 2 and 5 get the places 1 and 4, but 0 and
    // 1 in a read-only panel.
    return new Map(sorted.map((view, place) => [isReadOnly ? place : view.slot - 1, view]));
  }, [views, isReadOnly]);
  // The -1 is for an empty map, where Math.max alone would give -Infinity; the count then starts
  // at 0. A last place of 4 gives a count of 5, or 6 while slots can be taken.
  const last = Math.max(-1, ...places.keys());

  // The condition for the additional slot stands in both count and isKey. They have to agree, or
  // the arrow keys would miss a slot that can be pressed.
  return (
    <>
      {!panel && <ViewActions />}
      <SlotGrid
        rows={grid.rows}
        columns={grid.columns}
        count={last + 1 + (takesSlots(mode) && !isReadOnly ? 1 : 0)}
        rowHeight={ROW_HEIGHT}
        fill={panel !== undefined}
        isKey={(place) => places.has(place) || (takesSlots(mode) && !isReadOnly)}
      >
        {(place) => {
          const view = places.get(place);
          if (view) return <ViewTile key={view.id} view={view} mode={mode} {...marks(view.id)} />;
          // Read-only views have no gaps, so null comes only after the last one. SlotGrid finds a
          // tile by its position among the drawn elements, and a null in between would shift it.
          if (isReadOnly) return null;
          return (
            <FreeSlot
              key={`slot ${place}`}
              place={place}
              mode={mode}
              onSelect={(slot) => pressEmptyViewSlot(app, slot)}
            />
          );
        }}
      </SlotGrid>
    </>
  );
}

interface ViewTileProps extends Pick<Marks, 'target' | 'deleteMarked' | 'moveSource'> {
  view: SavedLayout;
  mode: GlobalMode;
}

/**
 * The marks come as single props, so memo can compare each of them. As one object made anew they
 * would draw every tile again.
 */
const ViewTile = memo(function ViewTile({ view, mode, ...marks }: ViewTileProps) {
  const app = useApp();
  // A yes or no for this tile alone: when another view becomes active, the answer changes only for
  // the old and the new one.
  const isActive = useSlice(app.show, (state) => state.activeSavedLayoutId === view.id);
  const drawings = useSlice(app.show, ({ show }) => show.buttonDrawings);
  const { slot, name, buttonDrawingId } = view;
  // The number is the slot and not the place, so views from slots 2 and 5 keep these numbers in a
  // read-only panel.
  return (
    <Tile
      kind="view"
      number={slot}
      name={name}
      selected={isActive}
      {...marks}
      aria-pressed={isActive}
      onClick={() => pressView(app, view)}
    >
      {buttonDrawingId ? (
        <ButtonDrawingArtwork drawings={drawings} drawingId={buttonDrawingId} />
      ) : (
        <Icon of={Layers} small />
      )}
      {marks.target && <span className="count">{modeWords[mode]}</span>}
    </Tile>
  );
});

function ViewActions() {
  const app = useApp();
  // The same arguments as in ViewsWorkspace when it has no panel, so that both speak of the same
  // grid.
  const [grid, change] = useTileGrid('views', undefined);
  return (
    <div className="tile-toolbar">
      <AddPanelKey />
      <Key icon={RotateCcw} onClick={() => resetView(app)}>
        Reset View
      </Key>
      <GridSettingsKey label="Views grid settings" grid={grid} onChange={change} />
    </div>
  );
}

function AddPanelKey() {
  const app = useApp();
  // PopoverKey hands the trigger its props, which have to be spread on the key for it to open the
  // picker.
  return (
    <PopoverKey
      label="Choose Panel Type"
      minWidth={360}
      className="panel-type-picker"
      trigger={(key) => (
        <Key {...key} icon={Plus}>
          Add Panel
        </Key>
      )}
    >
      {(close) => (
        <>
          <header>
            <h3>Choose Panel Type</h3>
            <IconKey icon={X} look="quiet" label="Close panel type picker" onClick={close} />
          </header>
          <PanelTypeKeys
            onChoose={(kind) => {
              // Unlike in the dialog no area was drawn, so addPanel gets the kind alone.
              close();
              addPanel(app, kind);
            }}
          />
        </>
      )}
    </PopoverKey>
  );
}
