/*
 * Edits a copy of one layout item and hands it back on submit, so closing the dialog drops the
 * edits. The fields send patches to `change`, which merges them into the copy, and the kind of the
 * copy decides which fields are shown. New drawings wait in a state of their own and are added to
 * the app just before the item that may name one of them is saved.
 */
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import { panelTitles } from '../../../domain/layout/panel-kinds';
import type { ButtonImage } from '../../../domain/records/button-drawings';
import type { ControlLayoutItem, ControlLayoutItemKind, PanelKind } from '../../../domain/records/layout';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { addButtonDrawings } from '../../commands/button-drawings/edit-drawing';
import { ColourField, CommitTextArea, NumberField } from '../../fields';
import { CheckBox, Field, ItemEditorDialog, Key, Select } from '../../shared';
import { ButtonImageSection } from '../drawings/ButtonImageSection';
import { OwnSettings } from '../OwnSettings';
import { panelViewTypes } from '../workspaces';
import { ControlTargetPicker } from './ControlTargetPicker';
import { newPanel } from './new-item';
import { controlTargets, shownDrawingId } from './targets';

interface ItemDialogProps {
  item: ControlLayoutItem;
  isNew: boolean;
  onSave(item: ControlLayoutItem): void;
  onDelete(): void;
  onClose(): void;
}

const kinds: readonly { value: ControlLayoutItemKind; label: string }[] = [
  { value: 'panel', label: 'Panel' },
  { value: 'playback', label: 'Playback' },
  { value: 'palette', label: 'Palette preset' },
  { value: 'executor', label: 'Executor' },
  { value: 'view', label: 'View' },
  { value: 'text', label: 'Text' },
];
/**
 * These names are keys of the item and become the key of the patch, so typing 3 under Width sends
 * { w: 3 }. Cells are counted from 1, hence the lower limit of the fields.
 */
const places = [
  ['x', 'Column'],
  ['y', 'Row'],
  ['w', 'Width'],
  ['h', 'Height'],
] as const;

/** What a control of a layout is and where it stands. The layout changes when it is saved. */
export function ItemDialog({ item, isNew, onSave, onDelete, onClose }: ItemDialogProps) {
  const app = useApp();
  const show = useSlice(app.show, (state) => state.show);
  const views = useSlice(app.show, (state) => state.savedLayouts);
  // The prop gives the starting value and nothing more: a later change of `item` does not reach
  // the copy while the dialog stays mounted.
  const [edited, setEdited] = useState(item);
  // These two belong to the dialog and not to the record, so they stay out of the saved item. The
  // defaults cover the time before the image section has reported anything.
  const [{ newDrawings = [], isImageBusy = false }, setImage] = useState<ButtonImage>({});
  // Merges into the latest copy and not into the one of this render, so two patches in the same
  // event both last. The merge is shallow, and a key given as undefined overwrites the old value.
  const change = (patch: Partial<ControlLayoutItem>) => setEdited((before) => ({ ...before, ...patch }));
  // The drawing id goes to the item, the other fields to the image state. `isChosen` tells an id
  // that was cleared from one that was not mentioned: { isImageBusy: true } leaves the picture
  // alone, while { buttonDrawingId: undefined } stores null.
  const changeImage = ({ buttonDrawingId, ...fields }: Partial<ButtonImage>, isChosen: boolean) => {
    setImage((before) => ({ ...before, ...fields }));
    // Without a picture of its own a control shows that of what it drives, so none has to be said.
    if (isChosen) change({ buttonDrawingId: buttonDrawingId ?? null });
  };
  // Follows the kind in the copy, not the saved one, so the picker lists fitting targets as soon
  // as the kind is switched.
  const targets = controlTargets(edited.kind, show, views);

  // An id of the old kind would mean nothing among the new targets, so the first new one is taken,
  // or undefined if there is none. The panel is cleared for other kinds: going from panel to text
  // and back starts with a new panel, while choosing 'panel' again keeps the present one.
  const changeKind = (kind: ControlLayoutItemKind) =>
    change({
      kind,
      targetId: controlTargets(kind, show, views)[0]?.id,
      panel: kind === 'panel' ? (edited.panel ?? newPanel(edited.id)) : undefined,
    });

  return (
    <ItemEditorDialog
      title={isNew ? 'Add control' : 'Edit control'}
      subtitle="Control settings"
      className="control-item-dialog"
      closesEasily
      onClose={onClose}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // While an image is still being worked on, neither the drawings nor the item are saved.
        // The copy is left as it is, so the user can submit again later.
        if (isImageBusy) return;
        // This has to come before `onSave`: the item may carry the id of one of these drawings,
        // which should exist by the time the layout refers to it.
        addButtonDrawings(app, newDrawings);
        onSave(edited);
      }}
      footerStart={
        !isNew && (
          <Key look="danger" icon={Trash2} onClick={onDelete}>
            Delete Control
          </Key>
        )
      }
    >
      <Field label="Item type">
        <Select value={edited.kind} options={kinds} onChange={changeKind} />
      </Field>
      <div className="field-row">
        {places.map(([name, label]) => (
          <Field key={name} label={label}>
            <NumberField value={edited[name]} integer min={1} onCommit={(value) => change({ [name]: value })} />
          </Field>
        ))}
      </div>
      {edited.kind === 'panel' && <PanelFields item={edited} change={change} />}
      {edited.kind === 'text' && <TextFields item={edited} change={change} />}
      {edited.kind !== 'panel' && edited.kind !== 'text' && (
        <ControlTargetPicker
          kind={edited.kind}
          targets={targets}
          value={edited.targetId}
          onChange={(targetId) => change({ targetId })}
        />
      )}
      {edited.kind === 'playback' && (
        <div className="field-row">
          <CheckBox
            label="Hide flash"
            checked={edited.hideFlash === true}
            onChange={(hideFlash) => change({ hideFlash })}
          />
          <CheckBox
            label="Hide timed flash"
            checked={edited.hideTimedFlash === true}
            onChange={(hideTimedFlash) => change({ hideTimedFlash })}
          />
        </div>
      )}
      {edited.kind !== 'panel' && edited.kind !== 'text' && (
        <ButtonImageSection
          image={{ buttonDrawingId: shownDrawingId(edited, show, views), newDrawings, isImageBusy }}
          onChange={(fields) => changeImage(fields, 'buttonDrawingId' in fields)}
        />
      )}
    </ItemEditorDialog>
  );
}

/**
 * Both field groups are without state: they read the edited copy and send patches to the dialog's
 * `change`.
 */
interface FieldsProps {
  item: ControlLayoutItem;
  change(patch: Partial<ControlLayoutItem>): void;
}

/** A layout can't hold another one. */
const panelKinds = panelViewTypes
  .filter(({ id }) => id !== 'control-layout')
  .map(({ id, label }) => ({ value: id, label }));

/**
 * An item without a panel is shown with a new one, which enters the copy with the first change.
 * Each handler spreads the whole panel, because `change` merges the top level of the item alone: a
 * patch of { panel: { view } } would lose the id, title and settings. Choosing another view also
 * replaces the title with that of the view.
 */
function PanelFields({ item, change }: FieldsProps) {
  const panel = item.panel ?? newPanel(item.id);
  return (
    <>
      <Field label="Panel">
        <Select<PanelKind>
          value={panel.view}
          options={panelKinds}
          onChange={(view) => change({ panel: { ...panel, view, title: panelTitles.get(view) ?? 'Panel' } })}
        />
      </Field>
      <div className="panel-settings">
        <CheckBox
          label="Hide header"
          checked={panel.hideHeader === true}
          onChange={(hideHeader) => change({ panel: { ...panel, hideHeader } })}
        />
        <OwnSettings panel={panel} change={(patch) => change({ panel: { ...panel, ...patch } })} />
      </div>
    </>
  );
}

/**
 * The dropdown works with strings and the record with numbers, so 400 is shown as '400' and turned
 * back with Number when it is chosen.
 */
const weights = [100, 200, 300, 400, 500, 600, 700, 800, 900].map((weight) => ({
  value: String(weight),
  label: String(weight),
}));
const alignments: readonly { value: ControlLayoutItem['textAlign']; label: string }[] = [
  { value: 'left', label: 'Left' },
  { value: 'center', label: 'Centre' },
  { value: 'right', label: 'Right' },
  { value: 'justify', label: 'Justified' },
];
const verticalAlignments: readonly { value: ControlLayoutItem['verticalAlign']; label: string }[] = [
  { value: 'top', label: 'Top' },
  { value: 'middle', label: 'Middle' },
  { value: 'bottom', label: 'Bottom' },
];
/**
 * Stands in the colour field while the background is transparent, and is what unticking the box
 * brings. The earlier colour is not remembered: '#224466' becomes 'transparent' when ticked and
 * '#11181d' when unticked.
 */
const DEFAULT_BACKGROUND = '#11181d';

function TextFields({ item, change }: FieldsProps) {
  // A colour that was never set counts as transparent too, so the box is ticked for it.
  const isTransparent = !item.backgroundColour || item.backgroundColour === 'transparent';
  return (
    <>
      <Field label="Text">
        <CommitTextArea value={item.text ?? ''} onCommit={(text) => change({ text })} />
      </Field>
      <div className="field-row">
        <Field label="Font size">
          <NumberField value={item.fontSize} integer min={1} max={300} onCommit={(fontSize) => change({ fontSize })} />
        </Field>
        <Field label="Weight">
          <Select
            value={String(item.fontWeight)}
            options={weights}
            onChange={(weight) => change({ fontWeight: Number(weight) })}
          />
        </Field>
        <Field label="Alignment">
          <Select value={item.textAlign} options={alignments} onChange={(textAlign) => change({ textAlign })} />
        </Field>
        <Field label="Vertical alignment">
          <Select
            value={item.verticalAlign}
            options={verticalAlignments}
            onChange={(verticalAlign) => change({ verticalAlign })}
          />
        </Field>
      </div>
      <div className="field-row">
        <Field label="Colour">
          <ColourField title="Colour" value={item.colour ?? '#ffffff'} onCommit={(colour) => change({ colour })} />
        </Field>
        <Field label="Background">
          <ColourField
            title="Background"
            value={isTransparent ? DEFAULT_BACKGROUND : item.backgroundColour}
            onCommit={(backgroundColour) => change({ backgroundColour })}
          />
        </Field>
        <CheckBox
          label="Transparent background"
          checked={isTransparent}
          onChange={(transparent) => change({ backgroundColour: transparent ? 'transparent' : DEFAULT_BACKGROUND })}
        />
      </div>
    </>
  );
}
