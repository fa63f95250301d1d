/*
 * Edits the details that the modes of one fixture share, together with a cell layout for each
 * mode, and can export the result as GDTF without saving it. Two pieces of state hold the work: a
 * draft of the shared fields, filled from the representative, and a list of modes with their
 * layouts. Saving and exporting both read them through the same function, so a file is written
 * from the values that a save would hand over. Whatever either of them answers appears as the
 * status in the footer.
 */
import { Download } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { isFiniteNumber } from '../../../../../domain/core/numbers';
import { counted } from '../../../../../domain/core/text';
import { type FixtureDetails, withFixtureDetails } from '../../../../../domain/fixtures/fixture-details';
import type { LibraryFixture } from '../../../../../domain/fixtures/library';
import { splitFixtureTypeImages } from '../../../../../domain/fixtures/media';
import { personalityPowerData } from '../../../../../domain/fixtures/personality-power';
import { buildCellLayout } from '../../../../../domain/gdtf/cell-layout';
import { powerConnectorNames } from '../../../../../domain/power/sources';
import { byId } from '../../../../../domain/show/show-index';
import { useApp } from '../../../../app/context';
import { exportGdtf } from '../../../../commands/fixture-types/export-gdtf';
import { ColourField, DraftNumberField, TextField } from '../../../../fields';
import { classes, Field, ItemEditorDialog, Key, Select } from '../../../../shared';
import { FixtureModelPreview } from '../preview/FixtureModelPreview';
import { CellLayoutEditor } from './CellLayoutEditor';
import { PersonalityMediaEditor } from './PersonalityMediaEditor';
import './fixture-type.css';

interface FixtureTypeDialogProps {
  group: LibraryFixture;
  /** Answers with what came of it. */
  onSave(details: FixtureDetails): string;
  onClose(): void;
}

/** What all modes of a fixture share, and where the cells of each mode lie. Nothing is changed before it is saved. */
export function FixtureTypeDialog({ group, onSave, onClose }: FixtureTypeDialogProps) {
  const app = useApp();
  const { personalities, representative } = group;
  // The initialiser runs on the first render only, so a group that changes while the dialog is
  // open doesn't overwrite the edits. The whole list is kept, not just the mode on show, so that
  // layouts survive a switch to another mode.
  const [modes, setModes] = useState(() => personalities.map((mode) => buildCellLayout(mode)));
  const [modeId, chooseMode] = useState(representative.id);
  // Text that is absent becomes an empty string here because the fields edit strings; `details`
  // turns empty ones back into undefined. The shared fields come from the representative alone, so
  // where modes differ, a save gives them all its values.
  const [draft, setDraft] = useState(() => ({
    manufacturer: representative.manufacturer,
    model: representative.model,
    shortName: representative.shortName ?? '',
    longName: representative.longName ?? '',
    colour: representative.colour,
    ...splitFixtureTypeImages(representative),
    ...personalityPowerData(representative),
  }));
  // Set by a refused submit and cleared by the next sound one. In between, each field judges its
  // own draft value, so a mark disappears as soon as that field is mended.
  const [isRefused, setRefused] = useState(false);
  const [isExporting, setExporting] = useState(false);
  const [status, setStatus] = useState('');
  // Merges into the latest draft, not the one of this render, so that two changes in quick
  // succession don't undo each other.
  const change = (fields: Partial<typeof draft>) => setDraft((last) => ({ ...last, ...fields }));
  // Undefined when no mode has the chosen id; the layout editor is then left out.
  const shown = byId(modes).get(modeId);
  const { weightKg, powerDrawWatts, powerConnector } = draft;
  const hasNames = draft.manufacturer.trim() !== '' && draft.model.trim() !== '';
  // An amount that was left empty is fine: weight and power draw are optional, unlike the two
  // names.
  const hasAmounts = [weightKg, powerDrawWatts].every(isAmount);

  // Builds what is saved from the draft as it stands. Names are trimmed, and optional text that is
  // empty becomes undefined, so a short name of two spaces counts as none. The layouts of all
  // modes go along under their ids, including those that weren't touched.
  const details = (): FixtureDetails => ({
    manufacturer: draft.manufacturer.trim(),
    model: draft.model.trim(),
    shortName: draft.shortName.trim() || undefined,
    longName: draft.longName.trim() || undefined,
    colour: draft.colour,
    thumbnailUrl: draft.photoUrl || undefined,
    thumbnailFileName: draft.photoFileName || undefined,
    symbolUrl: draft.symbolUrl || undefined,
    symbolFileName: draft.symbolFileName || undefined,
    weightKg,
    powerConnector,
    powerDrawWatts,
    cellLayoutsByMode: new Map(modes.map(({ id, segments, cellLayout }) => [id, { segments, cellLayout }])),
  });
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew, losing the
    // draft.
    event.preventDefault();
    const isSound = hasNames && hasAmounts;
    setRefused(!isSound);
    // `onSave` is called only for a sound draft. A refusal empties the status, so that the message
    // of an earlier save doesn't stand beside the marked fields.
    setStatus(isSound ? onSave(details()) : '');
  };
  const exportModes = async () => {
    if (hasNames && !hasAmounts) {
      setStatus('Weight and power draw must be valid non-negative numbers.');
      return;
    }
    // Disables the key, so that a second export can't be started while one is running.
    setExporting(true);
    setStatus('');
    // The unsaved draft is laid over the personalities as they were handed in, one result for each
    // mode. Neither the draft nor the library is changed by it.
    const written = personalities.map((mode) => withFixtureDetails(mode, details()));
    // The `finally` gives the key back even if the export fails; the status is set only once it
    // has answered.
    setStatus(await exportGdtf(app, written).finally(() => setExporting(false)));
  };

  // Marks a needed name only after a refused submit, and treats one of nothing but spaces as
  // missing, just as `hasNames` does.
  const name = (field: 'manufacturer' | 'model' | 'shortName' | 'longName', label: string, isNeeded = false) => (
    <Field label={label} className={classes(isNeeded && isRefused && !draft[field].trim() && 'invalid')}>
      <TextField value={draft[field]} onCommit={(text) => change({ [field]: text })} />
    </Field>
  );
  // An amount comes back from the field as a number or undefined, and both go into the draft
  // unchecked. The test waits for the submit or the export.
  const amount = (field: 'weightKg' | 'powerDrawWatts', label: string, step: number) => (
    <Field label={label} className={classes(isRefused && !isAmount(draft[field]) && 'invalid')}>
      <DraftNumberField min={0} step={step} value={draft[field]} onChange={(value) => change({ [field]: value })} />
    </Field>
  );
  // A connector that isn't among the known names must stay in the list, or the select couldn't
  // show it. It goes first and the set drops a repeat: with A and B known, C gives C, A, B, while
  // B gives B, A. The list follows the draft, so C is gone once another is chosen.
  const connectors = [...new Set([...(powerConnector ? [powerConnector] : []), ...powerConnectorNames])];
  const count = personalities.length;
  return (
    <ItemEditorDialog
      title="Edit Fixture"
      subtitle={`${counted(count, 'DMX personality', 'DMX personalities')} share these fixture details`}
      className="personality-builder-dialog fixture-type-editor-dialog"
      noValidate
      onClose={onClose}
      onSubmit={submit}
      footerStart={
        <>
          <Key icon={Download} disabled={isExporting} onClick={exportModes}>
            {isExporting ? 'Exporting GDTF…' : 'Export GDTF'}
          </Key>
          {status && <p role="status">{status}</p>}
        </>
      }
    >
      <div className="fixture-type-facts goes-on">
        {name('manufacturer', 'Manufacturer', true)}
        {name('model', 'Fixture name', true)}
        {name('shortName', 'Short name')}
        {name('longName', 'Long name')}
        <Field label="Fixture colour">
          <ColourField value={draft.colour} onCommit={(colour) => change({ colour })} />
        </Field>
        <section>
          <h3>Physical and power details</h3>
          <p className="caption">Shared by every DMX mode and used by Locations and Power.</p>
          {amount('weightKg', 'Weight kg', 0.1)}
          {amount('powerDrawWatts', 'Power draw W', 1)}
          <Field label="Power connector" className="all">
            <Select
              value={powerConnector ?? ''}
              options={[{ value: '', label: '—' }, ...connectors.map((text) => ({ value: text, label: text }))]}
              onChange={(text) => change({ powerConnector: text || undefined })}
            />
          </Field>
        </section>
        <PersonalityMediaEditor images={draft} onChange={change} />
      </div>
      <div className="fixture-type-cells">
        <FixtureModelPreview personality={representative} />
        <Field label="Cell layout DMX mode">
          <Select
            value={modeId}
            options={modes.map(({ id, mode }) => ({ value: id, label: mode }))}
            onChange={chooseMode}
          />
        </Field>
        {shown && (
          <CellLayoutEditor
            key={modeId}
            personality={shown}
            onChange={(next) => setModes((all) => all.map((mode) => (mode.id === next.id ? next : mode)))}
          />
        )}
      </div>
    </ItemEditorDialog>
  );
}

/**
 * Undefined and 0 pass; -1 and infinity don't. It may stand below the component because it is
 * first called on a render, when the whole module has been evaluated.
 */
const isAmount = (value: number | undefined) => value === undefined || (isFiniteNumber(value) && value >= 0);
