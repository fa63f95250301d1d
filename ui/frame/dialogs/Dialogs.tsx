import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { Dialog, Key } from '../../shared';
import { ModeDialogs } from './ModeDialogs';
import { NewShowDialog } from './NewShowDialog';
import { RecoveryDialog } from './RecoveryDialog';
import { ShowItemEditor } from './ShowItemEditor';

/** Every question and editor that can lie over the whole window. Each is drawn only while its store says so. */
const dialogs = [ShowItemEditor, ModeDialogs, NewShowDialog, RecoveryDialog, QuestionDialog];

export function Dialogs() {
  return dialogs.map((Entry) => <Entry key={Entry.name} />);
}

/** What was asked with `ask`. */
function QuestionDialog() {
  const app = useApp();
  const question = useSlice(app.dialogs, (state) => state.question);
  if (!question) return null;
  const { title, text, action, isDangerous, isNotice, answer } = question;
  return (
    <Dialog
      key={title}
      title={title}
      subtitle={text}
      closeLabel="Cancel"
      onClose={() => answer(false)}
      actions={
        <>
          {!isNotice && <Key onClick={() => answer(false)}>Cancel</Key>}
          <Key look={isDangerous ? 'danger' : 'primary'} onClick={() => answer(true)}>
            {action}
          </Key>
        </>
      }
    />
  );
}
