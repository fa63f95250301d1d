/*
 * Begins an editing session for one fixture and shows it as a modal dialog. The session starts in
 * an effect and reaches the parts below through context, so nothing is drawn until it exists; it
 * ends on unmount or when the app changes. The dialog shows either the assets or the navigator and
 * inspector, joined by a 3D stage in the Geometry section. Its keyboard commands are caught at the
 * document, so they work wherever the focus is.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { Personality } from '../../../domain/records/fixture-types';
import type { LampOutput } from '../../../domain/visualiser/lamp-output';
import { useApp } from '../../app/context';
import { classes, DialogBackdrop } from '../../shared';
import { finishTyping, isTextEntryTarget } from '../../shared/page/text-entry';
import { AssetsView } from './AssetsView';
import { EditorContext, useEditor, useEditorSlice } from './context';
import { GdtfEditorErrorBoundary } from './EditorErrorBoundary';
import { EditorFooter } from './EditorFooter';
import { EditorHeader } from './EditorHeader';
import { EditorSections } from './EditorSections';
import { saveDraftFile } from './editor-files';
import { closeEditor } from './editor-library';
import { GeometryStage } from './GeometryStage';
import { FieldHelp } from './Help';
import { Inspector } from './Inspector';
import { Navigator } from './Navigator';
import { beginSession, type EditorInputs, type EditorSession, redo, run, selectedNode, undo } from './session';
import './styles/layers.css';
import './styles/editor.css';
import './styles/navigator.css';
import './styles/inspector.css';
import './styles/objects.css';
import './styles/channel-range.css';
import './styles/fields.css';
import './styles/media.css';
import './styles/wheels.css';
import './styles/paths.css';
import './styles/prism.css';
import './styles/light.css';
import './styles/macros.css';
import './styles/findings.css';
import './styles/assets.css';

/**
 * Apart from renderPreview, which goes down to the stage, these are the inputs of the session.
 * Without renderPreview the stage builds no preview.
 */
export interface GdtfFixtureEditorProps extends EditorInputs {
  /** Draws one mode of the fixture in space. */
  renderPreview?(
    personality: Personality,
    output: LampOutput,
    selectedGeometry: string,
    onOutputChange: (output: LampOutput) => void,
    modeControl: ReactNode,
  ): ReactNode;
}

/** Describes one fixture with everything that it can do. Nothing reaches the library before it is applied. */
export default function GdtfFixtureEditor({ renderPreview, ...inputs }: GdtfFixtureEditorProps) {
  const app = useApp();
  const [session, setSession] = useState<EditorSession>();
  // Holds the inputs of the latest render, so that the effect need not depend on them. Otherwise a
  // parent that passes new callbacks on each render would end the session and begin another.
  const current = useRef(inputs);
  current.current = inputs;
  useEffect(() => {
    // The other inputs are taken once, as they are when the session begins. The two callbacks are
    // looked up at the time of the call, so they are the parent's latest.
    const begun = beginSession(app, {
      ...current.current,
      onClose: () => current.current.onClose(),
      onApply: (types, replacedIds) => current.current.onApply(types, replacedIds),
    });
    setSession(begun);
    return () => begun.end();
  }, [app]);
  if (!session) return null;
  return (
    <EditorContext value={session}>
      <EditorDialog renderPreview={renderPreview} />
    </EditorContext>
  );
}

function EditorDialog({ renderPreview }: Pick<GdtfFixtureEditorProps, 'renderPreview'>) {
  const session = useEditor();
  const dialog = useRef<HTMLDivElement>(null);
  const section = useEditorSlice((state) => state.section);
  const selectedId = useEditorSlice((state) => selectedNode(state).id);
  const isAssetsOpen = useEditorSlice((state) => state.isAssetsOpen);
  const isDirty = useEditorSlice((state) => state.isDirty);
  useKeys(session, dialog);
  // Without a bridge there is no host to ask, so the page has to guard unsaved changes itself.
  const isInBrowserTab = !session.app.bridge;
  useEffect(() => {
    // The host is asked before one of its windows closes, and would take this for the same question.
    if (!isDirty || !isInBrowserTab) return;
    // Cancelling this event makes the browser ask before it leaves the page. The listener exists
    // only while there are unsaved changes.
    const askFirst = (event: BeforeUnloadEvent) => event.preventDefault();
    addEventListener('beforeunload', askFirst);
    return () => removeEventListener('beforeunload', askFirst);
  }, [isDirty, isInBrowserTab]);

  const hasStage = section === 'Geometry';
  // Changes with the section or the selected node. Given as resetKey, it closes an open help text
  // that belonged to the fields shown before.
  const place = `${section} ${selectedId}`;
  return (
    <DialogBackdrop className="gdtf-editor-layer">
      <div
        ref={dialog}
        role="dialog"
        tabIndex={-1}
        aria-modal="true"
        aria-label="GDTF personality editor"
        className="gdtf-editor"
        data-own-history="files"
        data-midi-ignore="true"
      >
        <EditorHeader />
        <EditorSections />
        {isAssetsOpen ? (
          <div className="editor-body alone">
            <AssetsView />
          </div>
        ) : (
          <div className={classes('editor-body', hasStage && 'with-stage')}>
            <Navigator />
            {hasStage && <GeometryStage renderPreview={renderPreview} />}
            <FieldHelp resetKey={place}>
              <GdtfEditorErrorBoundary resetKey={place}>
                <Inspector />
              </GdtfEditorErrorBoundary>
            </FieldHelp>
          </div>
        )}
        <EditorFooter />
      </div>
    </DialogBackdrop>
  );
}

/** The keys of the whole dialog. What lies above it has them first. */
function useKeys(session: EditorSession, dialog: { current: HTMLElement | null }): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      // The last layer in document order counts as the topmost. If it doesn't contain this dialog,
      // another one lies above, and the key is left to that.
      const layer = [...document.querySelectorAll('[data-dialog-layer]')].at(-1);
      if (event.defaultPrevented || !dialog.current || !layer?.contains(dialog.current)) return;
      const key = event.key.toLowerCase();
      // Alt is excluded because AltGr is reported as Ctrl+Alt on some keyboards and is needed for
      // typing characters.
      const isCommand = (event.ctrlKey || event.metaKey) && !event.altKey;
      if (key === 'escape') {
        // The open list of a choice closes first.
        if (document.querySelector('select:open')) return;
        run(session, () => closeEditor(session));
      } else if (isCommand && key === 's') {
        // Has to come before saving, since a field's text reaches the document only through its
        // commit.
        finishTyping();
        run(session, () => saveDraftFile(session));
      } else if (isCommand && key === 'z' && !isTextEntryTarget(event.target)) {
        // Within a text field the key falls through to the return below, which leaves undo to the
        // browser's own handling of the typed text. With Shift it means redo.
        (event.shiftKey ? redo : undo)(session);
      } else return;
      // Reached only by keys that were handled here, so that the browser doesn't open its own save
      // dialog, for example. All others keep their usual effect.
      event.preventDefault();
    };
    document.addEventListener('keydown', press);
    return () => document.removeEventListener('keydown', press);
  }, [session, dialog]);
}
