/*
 * Shows menus, two dialogs and a drawer with fixed sample content. The menus share one list of
 * items, and the dialogs and the drawer share one state that names what is open. Closing goes
 * through the same function throughout, and no sample action changes anything beyond this state.
 */
import { History, Settings } from 'lucide-react';
import { useState } from 'react';
import { NumberField } from '../fields';
import { Dialog, Drawer, Field, ItemEditorDialog, Key, type MenuItem, MenuKey, Notice } from '../shared';
import { Line, Sheet, Shown } from './Sheet';

/**
 * Both menu keys take this list, so a change here shows in both. Redo stands for the disabled
 * state and Cut for an item set apart from those before it.
 */
const edit: MenuItem[] = [
  { id: 'undo', label: 'Undo', note: 'Ctrl Z', onSelect() {} },
  { id: 'redo', label: 'Redo', note: 'Ctrl Shift Z', disabled: true, onSelect() {} },
  { id: 'cut', label: 'Cut', note: 'Ctrl X', separated: true, onSelect() {} },
  { id: 'copy', label: 'Copy', note: 'Ctrl C', onSelect() {} },
];

export function Menus() {
  return (
    <Sheet title="Menus" text="An open menu floats.">
      <Line>
        <Shown as="with words">
          <MenuKey label="Edit" items={edit}>
            Edit
          </MenuKey>
        </Shown>
        <Shown as="with an icon">
          <MenuKey label="Undo history" icon={History} items={edit} />
        </Shown>
      </Line>
    </Sheet>
  );
}

/**
 * The field error and the notice in the clone dialog are fixed texts, not worked out from the
 * fields. Their numbers agree: 288 channels for 8 fixtures are 36 each, and from address 509 they
 * would end at 796, past the 512 of a DMX universe. Change them together.
 */
export function Dialogs() {
  // One value instead of three flags, so at most one of them can be open; null means none.
  const [open, setOpen] = useState<'clone' | 'record' | 'drawer' | null>(null);
  // Kept outside the drawer, so the width survives closing and opening again. `onResize` holds it
  // between 360 and 1200: 1500 becomes 1200, and 200 becomes 360. The same limits are also handed
  // to the drawer.
  const [width, setWidth] = useState(640);
  const close = () => setOpen(null);
  return (
    <Sheet
      title="Dialogs and drawer"
      text="Says what is wrong at the field, in a sentence. The safe way out stands first."
    >
      <Line>
        <Key onClick={() => setOpen('clone')}>Clone…</Key>
        <Key onClick={() => setOpen('record')}>Record over…</Key>
        <Key onClick={() => setOpen('drawer')}>Drawer</Key>
      </Line>
      {open === 'clone' && (
        <ItemEditorDialog
          title="Clone Fixture"
          subtitle="Patch copies of Spot 1 on the next free addresses."
          submitLabel="Clone"
          footerStart={<Key look="danger">Delete</Key>}
          onClose={close}
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault();
            close();
          }}
        >
          <Line>
            <Field label="Count">
              <NumberField value={8} integer onCommit={() => {}} />
            </Field>
            <Field label="Address" error="8 fixtures need 288 channels">
              <NumberField value={509} integer onCommit={() => {}} />
            </Field>
          </Line>
          <Notice tone="error">
            Universe 2 has no room for 8 fixtures from address 509. Choose address 1 or another universe.
          </Notice>
        </ItemEditorDialog>
      )}
      {open === 'record' && (
        <Dialog
          title="Record over Spots?"
          subtitle="Replace its contents or merge the current selection/programmer into it."
          onClose={close}
          actions={
            <>
              <Key onClick={close}>Cancel</Key>
              <Key onClick={close}>Merge</Key>
              <Key look="danger" onClick={close}>
                Replace
              </Key>
            </>
          }
        />
      )}
      {open === 'drawer' && (
        <Drawer
          icon={Settings}
          title="Settings"
          subtitle="Display, output, and general preferences."
          width={width}
          minWidth={360}
          maxWidth={1200}
          onResize={(next) => setWidth(Math.min(1200, Math.max(360, next)))}
          onClose={close}
          style={{ position: 'fixed' }}
        >
          <p>The body of a workspace.</p>
        </Drawer>
      )}
    </Sheet>
  );
}
