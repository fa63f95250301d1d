import type { ParsedGdtfFixture, ParsedGdtfMode } from '../../../../domain/gdtf/records';
import { ItemEditorDialog, Notice } from '../../../shared';
import { fixtureFacts } from './fixture-facts';
import './library.css';

interface GdtfImportDialogProps {
  preview: ParsedGdtfFixture;
  selectedModeIds: readonly string[];
  /** Why the import was refused. */
  problem?: string;
  onSelectedModeIds(ids: string[]): void;
  onImport(): void;
  onClose(): void;
}

/** Shows what a fixture file holds, for the operator to choose the modes that go into the library. */
export function GdtfImportDialog(props: GdtfImportDialogProps) {
  const { preview, selectedModeIds, problem, onSelectedModeIds, onImport, onClose } = props;
  const { manufacturer, name, thumbnailUrl, thumbnailFileName, modes, wheels, warnings } = preview;
  const select = (id: string, selected: boolean) => {
    const others = selectedModeIds.filter((other) => other !== id);
    onSelectedModeIds(selected ? [...others, id] : others);
  };
  return (
    <ItemEditorDialog
      title="Import GDTF Fixture"
      subtitle="Preview fixture metadata and select DMX modes to import."
      className="gdtf-import"
      onClose={onClose}
      onSubmit={(event) => {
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
        <dl className="facts">
          {fixtureFacts(preview).map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd title={value}>{value || '-'}</dd>
            </div>
          ))}
        </dl>
      </section>
      <div className="import-choice">
        <section>
          <h3>DMX Modes</h3>
          {modes.map((mode, place) => (
            <ModeCheck
              // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes, and names may repeat
              key={place}
              mode={mode}
              checked={selectedModeIds.includes(mode.id)}
              onChange={(selected) => select(mode.id, selected)}
            />
          ))}
          {problem && <Notice tone="error">{problem}</Notice>}
        </section>
        <section>
          <h3>Warnings</h3>
          {warnings.length === 0 && <p className="caption">No import warnings.</p>}
          {[...new Set(warnings)].map((warning) => (
            <Notice key={warning} tone="error">
              {warning}
            </Notice>
          ))}
        </section>
        <section>
          <h3>Wheels</h3>
          {wheels.length === 0 && <p className="caption">No wheels found.</p>}
          <ul className="wheels">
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

interface ModeCheckProps {
  mode: ParsedGdtfMode;
  checked: boolean;
  onChange(checked: boolean): void;
}

const namedAttributes = 8;

function ModeCheck({ mode: { name, footprint, attributes }, checked, onChange }: ModeCheckProps) {
  const more = attributes.length - namedAttributes;
  const names = attributes.slice(0, namedAttributes).join(', ') || 'No attributes';
  return (
    <label className="mode-check">
      <input type="checkbox" checked={checked} onChange={(event) => onChange(event.currentTarget.checked)} />
      <b>{name}</b>
      <span>{`${footprint}ch - ${attributes.length} ${attributes.length === 1 ? 'attribute' : 'attributes'}`}</span>
      <span className="caption">{more > 0 ? `${names}, +${more} more` : names}</span>
    </label>
  );
}
