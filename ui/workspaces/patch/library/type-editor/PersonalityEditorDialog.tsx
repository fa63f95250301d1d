/*
 * Edits a single DMX mode: its names, colour, images, segments with their dimmer masters, and
 * attributes. One draft holds all of it, and the child editors send changes that are merged into
 * the latest draft. A submit turns the draft into a personality and passes it on only if that
 * succeeds. Callbacks and derived lists keep their identity where they can, so that children that
 * compare their props aren't drawn again for each keystroke.
 */
import { type FormEvent, useCallback, useMemo, useState } from 'react';
import { applyModeDraft, draftMode, type ModeDraft, plannedSegments } from '../../../../../domain/fixtures/edit-mode';
import type { Personality } from '../../../../../domain/records/fixture-types';
import type { GdtfGeometry } from '../../../../../domain/records/gdtf';
import { ColourField, NumberField, TextField } from '../../../../fields';
import { classes, Field, ItemEditorDialog, Key } from '../../../../shared';
import { FixtureModelPreview } from '../preview/FixtureModelPreview';
import { AttributeList } from './AttributeList';
import { PersonalityMediaEditor } from './PersonalityMediaEditor';
import { SegmentMasters } from './SegmentMasters';
import './mode-editor.css';

interface PersonalityEditorDialogProps {
  initialPersonality: Personality;
  /** Answers with what came of it. */
  onSave(personality: Personality): string;
  onClose(): void;
  /**
   * Without it the delete key isn't shown.
   */
  onDelete?(): void;
}

/** Everything that one DMX mode of a fixture can do. Nothing is changed before it is saved. */
export function PersonalityEditorDialog(props: PersonalityEditorDialogProps) {
  const { initialPersonality: type, onSave, onClose, onDelete } = props;
  // Taken from the personality once, on the first render; a later change of that prop doesn't
  // reach the draft.
  const [draft, setDraft] = useState(() => draftMode(type));
  const [isRefused, setRefused] = useState(false);
  const [result, setResult] = useState('');
  const change = useCallback((fields: Partial<ModeDraft>) => setDraft((last) => ({ ...last, ...fields })), []);
  // Keeps three cases apart: a number is a chosen dimmer, null is stored and means no master, and
  // undefined removes the entry, which leaves the choice automatic.
  const chooseMaster = useCallback((segmentId: string, channel: number | null | undefined) => {
    setDraft((last) => {
      // The map is copied because the previous draft must stay as it was; the same map changed in
      // place would look unchanged to whatever compares it.
      const masters = new Map(last.masters);
      if (channel === undefined) masters.delete(segmentId);
      else masters.set(segmentId, channel);
      return { ...last, masters };
    });
  }, []);
  // Depends on the planned count only, so edits to names or attributes leave the list as it is.
  const segments = useMemo(() => plannedSegments(type, draft.segmentCount), [type, draft.segmentCount]);
  // The names are computed on each render, but joined into one string, which compares by content.
  // The array below is thus replaced only when a name really changes.
  const names = geometryNames(type, draft).join('\0');
  // Splitting an empty string gives one empty name, which the filter removes, so a fixture without
  // geometries gets an empty list.
  const geometries = useMemo(() => names.split('\0').filter(Boolean), [names]);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    // Yields nothing when the draft can't be applied. That alone decides on a refusal; the marks
    // on the fields only point to an empty manufacturer or model.
    const edited = applyModeDraft(type, draft);
    setRefused(!edited);
    setResult(edited ? onSave(edited) : '');
  };
  // An empty mode name is never marked, unlike the other two.
  const name = (field: 'manufacturer' | 'model' | 'mode', label: string) => (
    <Field label={label} className={classes(isRefused && field !== 'mode' && !draft[field].trim() && 'invalid')}>
      <TextField value={draft[field]} onCommit={(text) => change({ [field]: text })} />
    </Field>
  );
  return (
    <ItemEditorDialog
      title="Edit Fixture Type"
      subtitle="Define DMX channels and attribute behavior"
      className="personality-builder-dialog mode-editor"
      noValidate
      onClose={onClose}
      onSubmit={submit}
      footerStart={result && <p role="status">{result}</p>}
    >
      <div className="mode-facts goes-on">
        {name('manufacturer', 'Manufacturer')}
        {name('model', 'Model')}
        {name('mode', 'Mode')}
        <Field label="Fixture colour">
          <ColourField value={draft.colour} onCommit={(colour) => change({ colour })} />
        </Field>
        <Field label="LED segments">
          <NumberField
            value={draft.segmentCount}
            integer
            min={1}
            max={Math.max(256, type.segments?.length ?? 0)}
            onCommit={(segmentCount) => change({ segmentCount })}
          />
        </Field>
        <PersonalityMediaEditor images={draft} onChange={change} />
        <FixtureModelPreview personality={type} />
        {onDelete && (
          <Key look="danger" onClick={onDelete}>
            Delete
          </Key>
        )}
        {segments.length > 1 && (
          <SegmentMasters
            segments={segments}
            attributes={draft.attributes}
            masters={draft.masters}
            onChoose={chooseMaster}
          />
        )}
      </div>
      <AttributeList
        attributes={draft.attributes}
        geometries={geometries}
        onChange={useCallback((next) => setDraft((last) => ({ ...last, attributes: next(last.attributes) })), [])}
      />
    </ItemEditorDialog>
  );
}

/** Of all parts of the fixture, and those that only attributes speak of. */
function geometryNames({ metadata }: Personality, { attributes }: ModeDraft): string[] {
  // Walks the tree depth first, each parent before its children; the default ends the walk where
  // there are none.
  const namesIn = (geometries: readonly GdtfGeometry[] = []): string[] =>
    geometries.flatMap(({ name, children }) => [name, ...namesIn(children)]);
  // Attributes without a geometry add nothing, as the empty array is flattened away.
  const spokenOf = attributes.flatMap(({ attribute }) => attribute.gdtf?.geometry ?? []);
  // Names of the tree come first and repeats are dropped: Base with a child Head, and attributes
  // on Head and Beam, give Base, Head, Beam.
  return [...new Set([...namesIn(metadata?.gdtfGeometries), ...spokenOf])];
}
