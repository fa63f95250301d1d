import type { Macro } from '../../../domain/macros/records';
import { useApp } from '../../app/context';
import { updateMacro } from '../../commands/macros/edit';
import { CommitTextArea } from '../../fields';
import { Field } from '../../shared';
import { codeArea } from './code-area';

export function Script({ macro: { id, script } }: { macro: Macro }) {
  const app = useApp();
  return (
    <Field label="JavaScript" className="script">
      <CommitTextArea
        {...codeArea}
        rows={22}
        value={script}
        onCommit={(text) => void updateMacro(app, id, { script: text, trustedScriptHash: undefined })}
      />
    </Field>
  );
}
