import type { Question } from '../../app/stores/dialogs';
import { Dialog, Key } from '../../shared';

/** What was asked with `ask`. */
export function QuestionDialog({ subject }: { subject: Question }) {
  const { title, text, action, isDangerous, isNotice, answer } = subject;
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
