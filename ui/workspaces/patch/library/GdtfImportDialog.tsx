/*
 * Lays out a GDTF file that has been read, with its facts, modes, warnings and wheels, before
 * anything of it is imported. Ticking a mode reports the new selection upwards and comes back as
 * selectedModeIds. That selection also decides how many patched fixtures the warning speaks of.
 * Submitting only calls onImport; a refusal comes back as the problem shown below the modes.
 */
import { counted } from '../../../../domain/core/text';
import type { ParsedGdtfFixture, ParsedGdtfMode } from '../../../../domain/records/gdtf';
import type { Fixture } from '../../../../domain/records/patch';
import { useApp } from '../../../app/context';
import { useSlice } from '../../../app/store';
import { ItemEditorDialog, Notice } from '../../../shared';
import { Facts } from './Facts';
import type { ReviewProps } from './FileImport';
import { fixtureFacts } from './fixture-facts';
import { ModeChecks } from './ModeChecks';
import './library.css';

/** Shows what a fixture file holds, for the operator to choose the modes that go into the library. */
export function GdtfImportDialog(props: ReviewProps<ParsedGdtfFixture>) {
  const { preview, selectedModeIds, problem, onSelectedModeIds, onImport, onClose } = props;
  // The same warning may come more than once. Its text is the key in the list below, so repeats
  // are dropped there first.
  const { manufacturer, name, thumbnailUrl, thumbnailFileName, modes, wheels, warnings } = preview;
  const app = useApp();
  // Follows both the show and the ticked modes, so the number changes with each tick that concerns
  // a patched mode.
  const patched = useSlice(app.show, ({ show }) => countPatched(show.fixtures, preview, selectedModeIds));
  return (
    <ItemEditorDialog
      title="Import GDTF Fixture"
      subtitle="Preview fixture metadata and select DMX modes to import."
      className="type-import"
      onClose={onClose}
      onSubmit={(event) => {
        // The browser would otherwise submit the form itself and load the page anew.
        event.preventDefault();
        onImport();
      }}
    >
      <section>
        <h3>Fixture</h3>
        {thumbnailUrl && (
          <figure className="type-photo">
            <img src={thumbnailUrl} alt={`${manufacturer} ${name}`} />
            <figcaption>{thumbnailFileName}</figcaption>
          </figure>
        )}
        <Facts of={fixtureFacts(preview)} />
      </section>
      <div className="import-choice">
        <section>
          <h3>DMX Modes</h3>
          <ModeChecks modes={modes.map(describeMode)} selectedIds={selectedModeIds} onSelect={onSelectedModeIds} />
          {patched > 0 && (
            <Notice tone="warning">{`${counted(patched, 'patched fixture')} will follow this file.`}</Notice>
          )}
          {problem && <Notice tone="error">{problem}</Notice>}
        </section>
        <section>
          <h3>Warnings</h3>
          {warnings.length === 0 && <p className="caption">No import warnings.</p>}
          {[...new Set(warnings)].map((warning) => (
            <Notice key={warning} tone="warning">
              {warning}
            </Notice>
          ))}
        </section>
        <section>
          <h3>Wheels</h3>
          {wheels.length === 0 && <p className="caption">No wheels found.</p>}
          <ul className="import-notes">
            {wheels.map((wheel, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and names may repeat
              <li key={place}>
                <b>{wheel.name}:</b> {wheel.slots.map((slot) => slot.name).join(', ') || 'No slots'}
              </li>
            ))}
          </ul>
        </section>
      </div>
    </ItemEditorDialog>
  );
}

/** Those that are of a mode that the file takes the place of. */
const countPatched = (
  fixtures: readonly Fixture[],
  { manufacturer, name, modes }: ParsedGdtfFixture,
  ids: readonly string[],
) => {
  // Patched fixtures know their mode by name and not by the id it has in the file, so the ticked
  // ids are turned into names first.
  const names = new Set(modes.filter(({ id }) => ids.includes(id)).map((mode) => mode.name));
  // Manufacturer, model and mode must all be equal to the letter. If the file has Basic and
  // Extended and only Basic is ticked, a patched fixture of this model in Basic counts and one in
  // Extended doesn't.
  return fixtures.filter((own) => own.manufacturer === manufacturer && own.model === name && names.has(own.mode))
    .length;
};

/**
 * How many attributes are written out before the rest is given as a number.
 */
const namedAttributes = 8;

function describeMode({ id, name, footprint, attributes }: ParsedGdtfMode) {
  // With 11 attributes this is 3, so eight names are followed by "+3 more". With 8 it is 0, and
  // with none it is -8; neither adds anything, and an empty list reads "No attributes".
  const more = attributes.length - namedAttributes;
  const names = attributes.slice(0, namedAttributes).join(', ') || 'No attributes';
  return {
    id,
    name,
    summary: `${footprint}ch - ${counted(attributes.length, 'attribute')}`,
    attributes: more > 0 ? `${names}, +${more} more` : names,
  };
}
