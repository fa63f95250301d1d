import { Save } from 'lucide-react';
import { useApp } from '../../app/context';
import { saveThenStartNewShow, startNewShow } from '../../app/files/show-commands';
import { useSlice } from '../../app/store';
import { Dialog, Key } from '../../shared';

/** Asks what becomes of the present show before there is a new one. */
export function NewShowDialog({ subject: state }: { subject: 'open' | 'busy' }) {
  const app = useApp();
  const name = useSlice(app.show, ({ show }) => show.name);
  const busy = state === 'busy';
  const close = () => app.dialogs.setState({ newShow: null });
  return (
    <Dialog
      title="Create a new show?"
      subtitle={`${name} will be closed. Save it first if you want to keep the current show file.`}
      staysOnEscape
      onClose={close}
      busy={busy}
      actions={
        <>
          <Key disabled={busy} onClick={close}>
            Cancel
          </Key>
          <Key look="danger" disabled={busy} onClick={() => startNewShow(app)}>
            Don't Save
          </Key>
          <Key look="primary" icon={Save} disabled={busy} onClick={() => saveThenStartNewShow(app)}>
            {busy ? 'Saving...' : 'Save First'}
          </Key>
        </>
      }
    />
  );
}
