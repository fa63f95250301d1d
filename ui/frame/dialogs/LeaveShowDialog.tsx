import { Save } from 'lucide-react';
import { useApp } from '../../app/context';
import { saveThenLeaveShow } from '../../app/files/show-commands';
import { useSlice } from '../../app/store';
import type { LeaveShow } from '../../app/stores/dialogs';
import { Dialog, Key } from '../../shared';

/** What was asked with `askToLeaveShow`. */
export function LeaveShowDialog({ subject: { title, isBusy, answer } }: { subject: LeaveShow }) {
  const app = useApp();
  const name = useSlice(app.show, ({ show }) => show.name);
  const close = () => answer(false);
  return (
    <Dialog
      title={title}
      subtitle={`${name} will be closed. Save it first if you want to keep the current show file.`}
      onClose={close}
      busy={isBusy}
      actions={
        <>
          <Key disabled={isBusy} onClick={close}>
            Cancel
          </Key>
          <Key look="danger" disabled={isBusy} onClick={() => answer(true)}>
            Don't Save
          </Key>
          <Key look="primary" icon={Save} disabled={isBusy} onClick={() => saveThenLeaveShow(app)}>
            {isBusy ? 'Saving...' : 'Save First'}
          </Key>
        </>
      }
    />
  );
}
