import { CircleAlert } from 'lucide-react';
import { type ComponentProps, type FormEvent, useState } from 'react';
import { classes, Icon, ItemEditorDialog } from '../shared';
import './item-form.css';

interface ItemFormProps extends Omit<ComponentProps<typeof ItemEditorDialog>, 'onSubmit' | 'noValidate'> {
  /** Stores what was edited, or says why it can't. An empty text refuses without a word. */
  save(): string | undefined;
}

/** The dialog of an item that checks itself what was typed: it closes once everything is stored. */
export function ItemForm({ save, className, children, ...dialog }: ItemFormProps) {
  const [problem, setProblem] = useState<string>();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    const found = save();
    setProblem(found);
    if (found === undefined) dialog.onClose();
  };
  return (
    <ItemEditorDialog {...dialog} className={classes('item-form', className)} noValidate onSubmit={submit}>
      {problem && (
        <p className="editor-error" role="alert">
          <Icon of={CircleAlert} />
          {problem}
        </p>
      )}
      {children}
    </ItemEditorDialog>
  );
}
