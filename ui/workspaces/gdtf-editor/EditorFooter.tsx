/*
 * Shows the GDTF version, whether the editor is ready, the number of findings and whether there
 * are unsaved changes. Everything is read from the editor's store; the one action is the middle
 * button, which opens the Summary section.
 */
import { counted } from '../../../domain/core/text';
import { attributeOf } from '../../../domain/gdtf-document/tree';
import { classes } from '../../shared';
import { useEditor, useEditorSlice } from './context';
import { openSection } from './navigation';
import { SeverityMark } from './SeverityMark';

/** One line of state. The count of what is missing leads to the list. */
export function EditorFooter() {
  const session = useEditor();
  const version = useEditorSlice(({ document }) => attributeOf(document.root, 'DataVersion'));
  const isReady = useEditorSlice((state) => state.isReady);
  const isDirty = useEditorSlice((state) => state.isDirty);
  // The counts come from the last checked result, not from a check made here.
  const { findings } = useEditorSlice(({ checked }) => checked);
  // Whatever isn't an error counts as a notice: five findings with two errors give 2 and 3. A
  // single error is enough to give the mark the error severity; without findings there is no mark.
  const errors = findings.filter(({ severity }) => severity === 'error').length;
  return (
    <footer className="editor-footer">
      <span>{`GDTF ${version} · Offline editing · ${isReady ? 'Ready' : 'Opening fixture…'}`}</span>
      <button
        type="button"
        className={classes('findings-key', errors > 0 && 'has-errors')}
        onClick={() => openSection(session, 'Summary')}
      >
        {findings.length > 0 && <SeverityMark severity={errors > 0 ? 'error' : 'warning'} />}
        {`${counted(errors, 'error')} · ${counted(findings.length - errors, 'notice')}`}
      </button>
      <span>{isDirty ? 'Draft changes do not affect live output' : 'Library and draft are separate'}</span>
    </footer>
  );
}
