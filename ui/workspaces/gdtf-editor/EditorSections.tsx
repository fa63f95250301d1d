/*
 * Draws the tabs that switch between the sections of a description and its assets, and below them
 * the current message and the offer to recover a draft. Tabs and messages both act on the editor's
 * store. The row of messages is drawn only when one of the two is there.
 */
import { X } from 'lucide-react';
import { type EditorSection, editorSections } from '../../../domain/gdtf-document/child-rules';
import { IconKey, Key, type Tab, Tabs } from '../../shared';
import { useEditor, useEditorSlice, useRun } from './context';
import { recoverDraft } from './editor-files';
import { gdtfSectionIcons } from './icons';
import { openSection } from './navigation';

/**
 * The assets have a tab but are no section of the document; the store keeps them as a separate
 * flag.
 */
type Place = EditorSection | 'Assets';

/**
 * The order of the keys in `editorSections` is the order of the tabs. The cast is needed because
 * `Object.keys` is typed as plain strings.
 */
const sections = Object.keys(editorSections) as EditorSection[];

/** The parts of a description, and beside them whatever there is to say. */
export function EditorSections() {
  const session = useEditor();
  const { store } = session;
  const run = useRun();
  const section = useEditorSlice((state) => state.section);
  const isAssetsOpen = useEditorSlice((state) => state.isAssetsOpen);
  const assets = useEditorSlice(({ document }) => Object.keys(document.assets).length);
  const message = useEditorSlice((state) => state.message);
  // The draft is offered only while nothing would be lost by it: not once there are unsaved
  // changes, and not while a fixture is still opening.
  const offersDraft = useEditorSlice(({ hasDraft, isDirty, isOpening }) => hasDraft && !isDirty && !isOpening);
  // While the assets are open their tab is the active one, whatever `section` says. Choosing it
  // sets just the flag; the other tabs go through `openSection`.
  const tabs: Tab<Place>[] = [
    ...sections.map((id) => ({ id, label: id === 'DMX' ? 'DMX Modes' : id, icon: gdtfSectionIcons[id] })),
    { id: 'Assets', label: `Assets (${assets})` },
  ];
  return (
    <div className="editor-sections">
      <Tabs<Place>
        label="Fixture sections"
        tabs={tabs}
        active={isAssetsOpen ? 'Assets' : section}
        onSelect={(id) => (id === 'Assets' ? store.setState({ isAssetsOpen: true }) : openSection(session, id))}
      />
      {(message || offersDraft) && (
        <div className="editor-messages">
          {message && (
            <div className="editor-message" role="status">
              <span>{message}</span>
              <IconKey look="quiet" icon={X} label="Dismiss message" onClick={() => store.setState({ message: '' })} />
            </div>
          )}
          {offersDraft && (
            <div className="editor-message">
              <span>A local recovery draft is available.</span>
              <Key onClick={() => run(() => recoverDraft(session))}>Recover draft</Key>
            </div>
          )}
        </div>
      )}
    </div>
  );
}
