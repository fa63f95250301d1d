/*
 * Offers export, print, regeneration, page settings, projection and zoom for the selected sheet.
 * Zoom and the open details belong to the parent and change through its callbacks, while drawing,
 * export and page settings go through commands on the app. The generating flag of the drawing desk
 * holds back export, print and redrawing until the running generation is over. Page settings are
 * read from and written to the show's drawing settings, not to the sheet.
 */
import { FileText, PanelRight, RefreshCw, Share, ZoomIn, ZoomOut } from 'lucide-react';
import type { RigSheet } from '../../../../domain/records/rig-drawings';
import { isWholeRigId } from '../../../../domain/rig-drawings/visibility';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { drawingDesk } from '../../../commands/rig-drawings/drawing-desk';
import { exportRigPdf, exportRigPng, printRigDrawings } from '../../../commands/rig-drawings/export';
import { generateRigDrawings } from '../../../commands/rig-drawings/generate';
import { changeDrawingSettings } from '../../../commands/rig-drawings/settings';
import { Choice, Field, IconKey, Key, MenuKey, PopoverKey, Select } from '../../../shared';
import { paperOptions } from '../paper-options';
import { stepZoom, type Zoom } from './zoom';

interface SheetBarProps {
  /**
   * Undefined when there is no sheet to look at. The projection choice is then left out, and the
   * keys and fields that need a sheet are disabled.
   */
  sheet: RigSheet | undefined;
  /**
   * Held by the parent because the preview changes it too, and both must agree on one value.
   */
  zoom: Zoom;
  /**
   * Gets 'fit', 1 or a stepped factor. Steps start from the present zoom, and 'fit' counts as 1
   * there, so from 'fit' a press on Zoom in gives 1.25 and one on Zoom out gives 0.8.
   */
  onZoom(zoom: Zoom): void;
  hasDetails: boolean;
  /**
   * Carries no value: the parent flips its own flag, and the new state comes back as hasDetails.
   */
  onDetails(): void;
}

/** What can be done with the sheet, and how it is looked at. */
export function SheetBar({ sheet, zoom, onZoom, hasDetails, onDetails }: SheetBarProps) {
  const app = useApp();
  const generating = useSlice(drawingDesk(app), (state) => state.generating);
  // One condition for the four export items and for Regenerate. Zoom isn't bound by it and needs
  // only a sheet, so the paper can still be looked at closely while a generation runs.
  const cannotDraw = generating || !sheet;
  return (
    <div className="sheet-bar">
      <MenuKey
        icon={Share}
        label="Export"
        className="sheet-word"
        items={[
          { id: 'pdf', label: 'PDF', disabled: cannotDraw, onSelect: () => exportRigPdf(app) },
          { id: 'all', label: 'All PDF', disabled: cannotDraw, onSelect: () => exportRigPdf(app, true) },
          { id: 'png', label: 'PNG', disabled: cannotDraw, onSelect: () => exportRigPng(app) },
          { id: 'print', label: 'Print', disabled: cannotDraw, onSelect: () => printRigDrawings(app) },
        ]}
      >
        Export
      </MenuKey>
      <Key
        icon={RefreshCw}
        className="sheet-word"
        title="Regenerate"
        disabled={cannotDraw}
        onClick={() => sheet && generateRigDrawings(app, { positionIds: [sheet.positionId] })}
      >
        Regenerate
      </Key>
      <PageSettings sheet={sheet} />
      <span className="sheet-spring" />
      {sheet && !isWholeRigId(sheet.positionId) && (
        <fieldset className="sheet-projection" disabled={generating}>
          <Choice
            label="Drawing view"
            tabs={[
              { id: 'top', label: 'Plan' },
              { id: 'vertical', label: 'Elevation' },
            ]}
            active={sheet.projection ?? 'top'}
            onSelect={(projection) => {
              // A choice redraws at once, for this position alone. The active tab is read from the
              // sheet and not from local state, so it moves when the sheet comes back with its new
              // projection; a sheet without one counts as 'top'.
              const { positionId } = sheet;
              // The wanted projection travels with the request as a map from position id to
              // projection, here with a single entry, such as this position to 'vertical'.
              const projections = new Map([[positionId, projection]]);
              generateRigDrawings(app, { positionIds: [positionId], runtime: true, projections });
            }}
          />
        </fieldset>
      )}
      <fieldset className="sheet-zoom" aria-label="Drawing preview zoom" disabled={!sheet}>
        <IconKey look="quiet" icon={ZoomOut} label="Zoom out" onClick={() => onZoom(stepZoom(zoom, 'out'))} />
        <Key look="quiet" latched={zoom === 'fit'} onClick={() => onZoom('fit')}>
          Fit
        </Key>
        <Key look="quiet" className="sheet-true-size" latched={zoom === 1} onClick={() => onZoom(1)}>
          100%
        </Key>
        <IconKey look="quiet" icon={ZoomIn} label="Zoom in" onClick={() => onZoom(stepZoom(zoom, 'in'))} />
      </fieldset>
      <IconKey
        look="quiet"
        className="sheet-details-key"
        icon={PanelRight}
        label="Visibility and schedule"
        latched={hasDetails}
        onClick={onDetails}
      />
    </div>
  );
}

/**
 * The sheet serves only to enable the two fields and to resolve 'auto'. The orientation select has
 * no entry for 'auto', so with that setting it shows what the sheet came out as, or landscape
 * without a sheet: 'auto' and a portrait sheet read Portrait. Picking an entry then writes a fixed
 * orientation in place of 'auto'. Both changes pass a text that names the edit.
 */
function PageSettings({ sheet }: { sheet: RigSheet | undefined }) {
  const app = useApp();
  const { orientation, paperSize } = useSlice(app.show, ({ show }) => show.rigDrawings.settings);
  return (
    <PopoverKey
      label="Page settings"
      minWidth={220}
      className="sheet-page"
      trigger={(props) => (
        <Key {...props} icon={FileText} className="sheet-word" title="Page settings">
          Page
        </Key>
      )}
    >
      <Field label="Orientation">
        <Select
          aria-label="Drawing orientation"
          disabled={!sheet}
          value={orientation === 'auto' ? (sheet?.orientation ?? 'landscape') : orientation}
          options={[
            { value: 'landscape', label: 'Landscape' },
            { value: 'portrait', label: 'Portrait' },
          ]}
          onChange={(value) => changeDrawingSettings(app, { orientation: value }, 'Update drawing orientation')}
        />
      </Field>
      <Field label="Page size">
        <Select
          aria-label="Drawing page size"
          disabled={!sheet}
          value={paperSize}
          options={paperOptions}
          onChange={(value) => changeDrawingSettings(app, { paperSize: value }, 'Update drawing page size')}
        />
      </Field>
    </PopoverKey>
  );
}
