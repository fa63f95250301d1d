/*
 * Lays out what was found in a PDF manual beside what the library already holds, so that both can
 * be compared before importing. The preview gives the facts, modes and warnings; the comparison
 * needs the library of the show as well. Ticked modes are reported upwards and come back as
 * selectedModeIds, and submitting only calls onImport. Nothing in here changes the library.
 */
import { useMemo } from 'react';
import type { ManualImportResult } from '../../../../domain/fixtures/manuals/manual';
import { compareManualWithLibrary } from '../../../../domain/fixtures/manuals/personalities';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { ItemEditorDialog, Notice } from '../../../shared';
import { Facts } from './Facts';
import type { ReviewProps } from './FileImport';
import { ModeChecks } from './ModeChecks';
import { describeComparison, describeManualMode } from './manual-texts';
import './library.css';

/** Shows what was read in a manual, for the operator to check before it goes into the library. */
export function ManualImportDialog(props: ReviewProps<ManualImportResult>) {
  const { preview, selectedModeIds, problem, onSelectedModeIds, onImport, onClose } = props;
  // The footprints that the manual's menu lists are kept apart from the modes that were detected,
  // so the two can differ. Footprints of 16 and 24 read "2 (16ch, 24ch)"; with none, the line is
  // left out of the facts.
  const { manufacturer, model, fileName, extractedPages, expectedModeFootprints: listed, warnings } = preview;
  const app = useApp();
  const library = useSlice(app.show, ({ fixtureLibrary }) => fixtureLibrary);
  // Takes the whole preview and not just the ticked modes, so the check stays the same while modes
  // are ticked. It is made again when the library changes under the open dialog.
  const comparisons = useMemo(() => compareManualWithLibrary(preview, library), [preview, library]);
  // The texts depend on the preview alone, so ticking a mode doesn't write them again.
  const modes = useMemo(() => preview.modes.map(describeManualMode), [preview]);
  return (
    <ItemEditorDialog
      title="Import PDF Fixture Manual"
      subtitle="Review the detected DMX table before adding custom personalities to the Fixture Library."
      className="type-import"
      onClose={onClose}
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load the page anew and
        // lose the review.
        event.preventDefault();
        onImport();
      }}
    >
      <section>
        <h3>Manual</h3>
        <Facts
          of={[
            ['Manufacturer', manufacturer],
            ['Fixture', model],
            ['Source', fileName],
            ['Pages read', String(extractedPages)],
            ...(listed.length > 0
              ? [
                  [
                    'DMX modes listed in menu',
                    `${listed.length} (${listed.map((count) => `${count}ch`).join(', ')})`,
                  ] as const,
                ]
              : []),
          ]}
        />
        <p className="caption">
          Only explicitly labelled DMX rows are imported. Use the normal fixture editor to add any macro, reset, or
          unlabelled fine channels after import.
        </p>
      </section>
      <div className="import-choice">
        <section>
          <h3>Detected DMX Modes</h3>
          <ModeChecks modes={modes} selectedIds={selectedModeIds} onSelect={onSelectedModeIds} />
          {problem && <Notice tone="error">{problem}</Notice>}
        </section>
        <section>
          <h3>Warnings</h3>
          {warnings.length === 0 && <p className="caption">No parser warnings.</p>}
          {warnings.map((warning) => (
            <Notice key={warning} tone="warning">
              {warning}
            </Notice>
          ))}
        </section>
        <section>
          <h3>Library Accuracy Check</h3>
          {comparisons.length === 0 && (
            <p className="caption">No matching manufacturer and fixture name is currently in the Library.</p>
          )}
          <ul className="import-notes">
            {comparisons.map((comparison) => (
              <li key={`${comparison.personality.id} ${comparison.modeName}`}>
                <b>{`${comparison.personality.mode} compared with imported ${comparison.modeName}`}</b>
                {describeComparison(comparison, preview).map((line) => (
                  <p key={line}>{line}</p>
                ))}
              </li>
            ))}
          </ul>
        </section>
      </div>
    </ItemEditorDialog>
  );
}
