/*
 * Offers what can be done with the selected node: add children singly or as table rows, arrange
 * geometry, copy, paste, duplicate and delete. Each operation takes the store's document at the
 * moment of the click, makes a new one and commits it inside run. The add, table and arrange forms
 * share one floating panel, which closes after its commit, so an operation that throws leaves the
 * form open with its input. The panel also closes on Escape or when pointer or focus goes
 * elsewhere, and gives focus back to the key that opened it if nothing else has it.
 */
import { Check, ClipboardPaste, Copy, CopyPlus, Grid3x3, type LucideIcon, Plus, Table, Trash2, X } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { addArrangedObjects, addFixtureMacro, addSelectedKind } from '../../../domain/gdtf-document/batches';
import { allowedChildren, isGeometryKind } from '../../../domain/gdtf-document/child-rules';
import { deleteNode } from '../../../domain/gdtf-document/editing';
import { gdtfKindLabel } from '../../../domain/gdtf-document/labels';
import { pasteNode } from '../../../domain/gdtf-document/pasting';
import type { GdtfNode } from '../../../domain/gdtf-document/records';
import { addObjectRows } from '../../../domain/gdtf-document/tables';
import { firstChild } from '../../../domain/gdtf-document/tree';
import { useSlice } from '../../app/store';
import { NumberField } from '../../fields';
import { classes, Field, IconKey, Key, Select } from '../../shared';
import { useEditor, useEditorValue, useRun } from './context';
import { clipboard, commit, commitNew } from './session';

interface InspectorActionsProps {
  node: GdtfNode;
  parent: GdtfNode | undefined;
}

/**
 * One value instead of three flags means that opening one form closes another.
 */
type OpenPanel = 'add' | 'table' | 'arrange';

/** Their parts exist once each. */
const withSections = new Set(['FixtureType', 'AttributeDefinitions', 'PhysicalDescriptions', 'DMXMode']);

/** What can be done with the selected node. */
export function InspectorActions({ node, parent }: InspectorActionsProps) {
  const session = useEditor();
  const { store } = session;
  const run = useRun();
  // The clipboard is looked up by app and not by editor session, so it is not tied to this
  // editor's own store.
  const copied = useSlice(clipboard(session.app), (state) => state.copied);
  const kinds = allowedChildren(node.tag);
  const [chosen, choose] = useState<string>();
  const [panel, openPanel] = useState<OpenPanel>();
  // For a node whose parts exist once each, this is the first allowed kind it still lacks: with A,
  // B and C allowed and A present, it is B. It is undefined when all are there, and for other
  // nodes.
  const missing = withSections.has(node.tag) ? kinds.find((own) => !firstChild(node, own)) : undefined;
  const canAdd = withSections.has(node.tag) ? missing !== undefined : kinds.length > 0;
  // An explicit choice wins, then the first missing part, then the first allowed kind. The empty
  // fallback is reached only when nothing is allowed, and then canAdd is false and no add key
  // shows.
  const kind = chosen ?? missing ?? kinds[0] ?? '';
  const label = gdtfKindLabel(kind);
  // A macro is added through its mode, whether the mode itself or its FTMacros collection is
  // selected. Anywhere else this is undefined and the macro key is hidden.
  const mode =
    node.tag === 'DMXMode' ? node : node.tag === 'FTMacros' && parent?.tag === 'DMXMode' ? parent : undefined;
  const isRoot = node.tag === 'FixtureType' || node.tag === 'GDTF';
  // A function, so that each click sees the latest document instead of the one from the last
  // render. Within this component the name hides the browser's document.
  const document = () => store.getState().document;
  const close = () => openPanel(undefined);
  // The same key opens and closes its form, and switches over when another form is open.
  const opener = (own: OpenPanel, icon: LucideIcon, text: string) => (
    <Key
      icon={icon}
      title={text}
      aria-expanded={panel === own}
      className={classes(panel === own && 'active')}
      onClick={() => openPanel(panel === own ? undefined : own)}
    >
      {text}
    </Key>
  );
  // The add form and the table form use the same chooser, so both act on the same kind and a
  // choice made in one holds in the other.
  const chooser = (
    <Field label="Object type">
      <Select
        value={kind}
        options={kinds.map((own) => ({ value: own, label: gdtfKindLabel(own) }))}
        onChange={choose}
      />
    </Field>
  );
  // The general add key gives way when it would offer a macro that the key for fixture macros
  // already adds. The rows key stays, since it adds by table.
  return (
    <div className="object-actions">
      {mode && (
        <Key icon={Plus} onClick={() => run(() => commitNew(session, addFixtureMacro(document(), mode.id)))}>
          Add fixture macro
        </Key>
      )}
      {canAdd && !(mode && kind === 'FTMacro') && opener('add', Plus, `Add ${label}`)}
      {canAdd && opener('table', Table, `Add ${label} rows`)}
      {isGeometryKind(node.tag) && opener('arrange', Grid3x3, 'Arrange geometry')}
      <i className="break" />
      <IconKey
        icon={Copy}
        label="Copy"
        className="begins-group"
        onClick={() => {
          // The source document is stored with the id, because pasting needs the document the node
          // came from as well as the one it goes into.
          clipboard(session.app).setState({ copied: { document: document(), selectedId: node.id } });
          store.setState({ message: 'Copied with its fixture dependencies and assets.' });
        }}
      />
      <IconKey
        icon={ClipboardPaste}
        label="Paste into selection"
        disabled={!copied}
        onClick={() => copied && run(() => commitNew(session, pasteNode(document(), node.id, copied)))}
      />
      <IconKey
        icon={CopyPlus}
        label="Duplicate"
        disabled={isRoot || !parent}
        onClick={() =>
          run(() => {
            // Duplicating is pasting a node beside itself: the same document is source and target,
            // and the parent receives the copy. The clipboard keeps what it held.
            const own = { document: document(), selectedId: node.id };
            commitNew(session, pasteNode(own.document, parent?.id ?? '', own));
          })
        }
      />
      <IconKey
        icon={Trash2}
        label="Delete selected object"
        disabled={isRoot}
        onClick={() =>
          run(() => {
            // The parent becomes the selection, as the deleted node can no longer be one. The
            // request for 'row' then moves keyboard focus to the tree.
            commit(session, deleteNode(document(), node.id), { select: parent?.id });
            store.setState({ focusOn: 'row' });
          })
        }
      />
      {panel === 'add' && (
        <ActionPanel title={`Add ${label}`} onClose={close}>
          {chooser}
          <Key
            look="primary"
            icon={Check}
            onClick={() =>
              run(() => {
                // Committing comes before closing, so a failure keeps the form on screen.
                commitNew(session, addSelectedKind(document(), node, kind));
                close();
              })
            }
          >
            {`Add ${label}`}
          </Key>
        </ActionPanel>
      )}
      {panel === 'table' && (
        <ActionPanel title={`Add ${label} rows`} onClose={close}>
          {chooser}
          <RowsForm
            onCreate={(text) =>
              run(() => {
                // The typed rows are cleared only after the commit, so text that could not be
                // turned into objects is still there to correct.
                commit(session, addObjectRows(document(), node, kind, text));
                store.setState({ tableText: '' });
                close();
              })
            }
          />
        </ActionPanel>
      )}
      {panel === 'arrange' && (
        <ActionPanel title="Arrange repeated geometry" onClose={close}>
          <ArrangeForm
            onArrange={(count, spacing) =>
              run(() => {
                commit(session, addArrangedObjects(document(), node, count, spacing));
                close();
              })
            }
          />
        </ActionPanel>
      )}
    </div>
  );
}

interface ActionPanelProps {
  title: string;
  onClose(): void;
  children: ReactNode;
}

/** Floats below the keys until somebody turns to something else. */
function ActionPanel({ title, onClose, children }: ActionPanelProps) {
  const panel = useRef<HTMLElement>(null);
  // The listeners below are added once, while onClose is a new function on each render of the
  // parent. Going through the ref makes them call the latest one.
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => {
    const own = panel.current;
    // This must be read before the next line moves focus into the panel; afterwards the key that
    // opened it could not be found this way.
    const opener = document.activeElement;
    own?.querySelector<HTMLElement>('select, input, textarea')?.focus();
    const leave = ({ target }: Event) => {
      const element = target as Element;
      // The keys that open forms count as inside. Otherwise pressing one would close the panel on
      // pointer down and the click that follows would open it again. The on-screen keyboard counts
      // as inside too, so typing with it keeps the form.
      const isOwn = own?.contains(element) || element.closest('.object-actions > .key, .onscreen-keyboard');
      if (!isOwn) close.current();
    };
    // Listening in the capture phase catches the press even if an element further down stops it
    // from bubbling.
    document.addEventListener('pointerdown', leave, true);
    document.addEventListener('focusin', leave);
    return () => {
      document.removeEventListener('pointerdown', leave, true);
      document.removeEventListener('focusin', leave);
      // Removing the focused field leaves focus on the body, and only then does it return to the
      // opener. If somebody has already moved to another control, focus stays there.
      if (opener instanceof HTMLElement && (!document.activeElement || document.activeElement === document.body)) {
        opener.focus();
      }
    };
  }, []);
  const press = (event: KeyboardEvent) => {
    // While a select's list is open, Escape belongs to that list and must not close the whole
    // panel.
    if (event.key !== 'Escape' || document.querySelector('select:open')) return;
    // Stopping the event keeps one press of Escape from also reaching handlers further out.
    event.stopPropagation();
    onClose();
  };
  return (
    <section ref={panel} className="create-panel" aria-label={title} onKeyDown={press}>
      <header>
        <h3>{title}</h3>
        <IconKey look="quiet" icon={X} label="Close object action" onClick={onClose} />
      </header>
      {children}
    </section>
  );
}

function RowsForm({ onCreate }: { onCreate(text: string): void }) {
  // The text lives in the editor's state and not in this form, so closing the panel by accident
  // does not lose it.
  const [text, setText] = useEditorValue('tableText');
  return (
    <>
      <textarea
        className="input"
        aria-label="Object table rows"
        placeholder={'Name\tDMXFrom\nOpen\t0/1'}
        value={text}
        onChange={(event) => setText(event.currentTarget.value)}
        onKeyDown={(event) => {
          // Shift+Tab keeps its usual meaning, which leaves a way out of the text area by
          // keyboard.
          if (event.key !== 'Tab' || event.shiftKey) return;
          event.preventDefault();
          event.stopPropagation();
          const { selectionStart, selectionEnd } = event.currentTarget;
          // The tab replaces whatever is selected and the caret lands behind it: 'ab' with the b
          // selected becomes 'a' and a tab. A change made this way fires no input event, so the
          // state is updated by hand on the next line.
          event.currentTarget.setRangeText('\t', selectionStart, selectionEnd, 'end');
          setText(event.currentTarget.value);
        }}
      />
      <p className="caption">
        {
          'Tab-separated GDTF field names, then one row per object. Press Tab to insert a tab between fields. Use \\N to omit a field.'
        }
      </p>
      <Key look="primary" icon={Check} onClick={() => onCreate(text)}>
        Create rows
      </Key>
    </>
  );
}

function ArrangeForm({ onArrange }: { onArrange(count: number, spacing: number): void }) {
  // The count is limited to whole numbers from 1 to 256. The spacing has no limits set here, so
  // fractions and negative distances can be entered.
  const [count, setCount] = useEditorValue('count');
  const [spacing, setSpacing] = useEditorValue('spacing');
  return (
    <>
      <p className="caption">Instances share a geometry definition. Spacing is in mm.</p>
      <div className="pair">
        <Field label="Count">
          <NumberField aria-label="Batch count" integer min={1} max={256} value={count} onCommit={setCount} />
        </Field>
        <Field label="X spacing (mm)">
          <NumberField aria-label="X spacing mm" step="any" value={spacing} onCommit={setSpacing} />
        </Field>
      </div>
      <Key look="primary" icon={CopyPlus} onClick={() => onArrange(count, spacing)}>
        Add arranged objects
      </Key>
    </>
  );
}
