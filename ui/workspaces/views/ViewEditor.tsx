/*
 * Edits a saved view by way of a draft that holds its name, grid size, button image and windows.
 * The fields write into this one draft, through change for the view itself and changePanel for a
 * single window. The draft goes to saveView when ItemForm calls save. PanelRow keeps no state of
 * its own: it shows its window and hands back only what was edited.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { panelTitles } from '../../../domain/layout/panel-kinds';
import type { ControlWindow, PanelKind } from '../../../domain/records/layout';
import { useApp } from '../../app/context';
import { draftView, saveView, type ViewDraft } from '../../commands/layout/edit-view';
import { panelTitle } from '../../commands/layout/panels';
import { NumberField } from '../../fields';
import { Cell, CheckBox, Field, IconKey, Row, Select, Table } from '../../shared';
import { ButtonImageSection } from '../drawings/ButtonImageSection';
import { ItemForm } from '../ItemForm';
import type { ItemEditorProps } from '../item-editor-props';
import './views.css';

/**
 * The cast is for the compiler alone and checks nothing when the program runs.
 */
const kinds = [...panelTitles].map(([value, label]) => ({ value: value as PanelKind, label }));

/**
 * Field names of a window, which also give the headings and the order of the number cells.
 */
const places = ['x', 'y', 'w', 'h'] as const;

/**
 * One for each cell of PanelRow, in the same order. The last stands above the remove key and has
 * no words.
 */
const columns = [
  { heading: 'Title' },
  { heading: 'Panel' },
  ...places.map((place) => ({ heading: place.toUpperCase(), figure: true, width: 'clamp(44px, 5vw, 68px)' })),
  { heading: 'All Views', width: 72 },
  { heading: '', width: 48 },
];

/** The name of a saved view, its grid, and the panels on it. */
export function ViewEditor({ item: view, close }: ItemEditorProps<'layout'>) {
  const app = useApp();
  // As a function, draftView runs only for the first drawing. What changes in the view while the
  // form is open does not come into the draft.
  const [draft, setDraft] = useState<ViewDraft>(() => draftView(app, view));
  // Builds on the last state and not on the drawn draft, so two changes before the next drawing
  // are both kept.
  const change = (fields: Partial<ViewDraft>) => setDraft((last) => ({ ...last, ...fields }));
  // Only the window with this id becomes a new object; the others and their order stay.
  const changePanel = (id: string, fields: Partial<ControlWindow>) =>
    setDraft((last) => ({
      ...last,
      windows: last.windows.map((panel) => (panel.id === id ? { ...panel, ...fields } : panel)),
    }));
  // Removing a panel filters these windows by identity, which works because each row gets the very
  // object from this array.
  const { name, gridRows, gridColumns, windows } = draft;
  return (
    <ItemForm
      title="Edit View"
      subtitle="View name, grid size, panel types, positions and sizes"
      className="two-columns view-editor"
      onClose={close}
      save={() => saveView(app, view.id, draft)}
    >
      <div className="item-facts">
        <Field label="Name">
          <input required value={name} onChange={(event) => change({ name: event.currentTarget.value })} />
        </Field>
        <Field label="Grid rows">
          <NumberField value={gridRows} integer min={4} max={32} onCommit={(rows) => change({ gridRows: rows })} />
        </Field>
        <Field label="Grid columns">
          <NumberField
            value={gridColumns}
            integer
            min={4}
            max={32}
            onCommit={(count) => change({ gridColumns: count })}
          />
        </Field>
        <ButtonImageSection image={draft} onChange={change} />
      </div>
      <section className="item-contents">
        <h3>Panels</h3>
        {windows.length === 0 && <p className="caption">No panels in this view.</p>}
        {windows.length > 0 && (
          <Table label="Panels" columns={columns} className="form-table">
            {windows.map((panel) => (
              <PanelRow
                key={panel.id}
                panel={panel}
                change={(fields) => changePanel(panel.id, fields)}
                remove={() => change({ windows: windows.filter((other) => other !== panel) })}
              />
            ))}
          </Table>
        )}
      </section>
    </ItemForm>
  );
}

interface PanelRowProps {
  panel: ControlWindow;
  /**
   * Takes only the edited fields; changePanel lays them over the rest of the window.
   */
  change(fields: Partial<ControlWindow>): void;
  remove(): void;
}

function PanelRow({ panel, change, remove }: PanelRowProps) {
  // A window that says nothing about it counts as not locked.
  const { title, view, locked = false } = panel;
  // Ends the spoken names of the fields, so that rows can be told apart by ear. An empty title
  // must give way to that of the kind as well, hence || and not ??.
  const of = `of ${title || panelTitles.get(view)}`;
  // Kind and title change in one step. panelTitle gets the window as it will be and as it was, and
  // its answer replaces the title.
  const changeKind = (next: PanelKind) => change({ view: next, title: panelTitle({ ...panel, view: next }, panel) });
  // Positions and sizes count from 1. The name of the place becomes the key of the change, so a 6
  // in the W cell sends { w: 6 }.
  return (
    <Row>
      <Cell>
        <input
          className="input"
          aria-label={`Title ${of}`}
          value={title}
          onChange={(event) => change({ title: event.currentTarget.value })}
        />
      </Cell>
      <Cell>
        <Select aria-label={`Panel type ${of}`} value={view} options={kinds} onChange={changeKind} />
      </Cell>
      {places.map((place) => (
        <Cell key={place} figure>
          <NumberField
            aria-label={`${place.toUpperCase()} ${of}`}
            value={panel[place]}
            integer
            min={1}
            onCommit={(cells) => change({ [place]: cells })}
          />
        </Cell>
      ))}
      <Cell>
        <CheckBox aria-label={`All Views ${of}`} checked={locked} onChange={(next) => change({ locked: next })} />
      </Cell>
      <Cell>
        <IconKey icon={X} look="quiet" label="Remove panel" onClick={remove} />
      </Cell>
    </Row>
  );
}
