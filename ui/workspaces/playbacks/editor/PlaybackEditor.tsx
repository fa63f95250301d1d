/*
 * Edits one playback in a dialog, working on a draft copied from the show when the dialog mounts.
 * The field sections receive that draft and send partial changes back, which are merged into it.
 * Submitting checks the draft against the show as it stands at that moment, then either shows the
 * problem and stays open, or stores the draft and closes. Which sections appear follows from the
 * draft's `contents`.
 */
import { type FormEvent, lazy, Suspense, useState } from 'react';
import { draftPlayback, findPlaybackDraftProblem, type PlaybackDraft } from '../../../../domain/playback/editing';
import { useApp } from '../../../app/context';
import { savePlaybackDraft } from '../../../commands/playback/edit-playback';
import { CheckBox, classes, ItemEditorDialog, Key } from '../../../shared';
import { ButtonImageSection } from '../../drawings/ButtonImageSection';
import type { ItemEditorProps } from '../../item-editor-props';
import { AssignmentFields } from './AssignmentFields';
import './editor.css';
import { HandleFields } from './HandleFields';
import { TimingFields } from './TimingFields';

/**
 * Fetched when a playback that holds a cue is first rendered; until then the Suspense boundary
 * below shows nothing in its place.
 */
const CueContents = lazy(() => import('./CueContents'));

export interface DraftProps {
  draft: PlaybackDraft;
  /**
   * Fields that are left out keep their value.
   */
  change(fields: Partial<PlaybackDraft>): void;
}

/** How a handle behaves, and what it holds. Nothing reaches the show before Save. */
export function PlaybackEditor({ item: playback, close, include }: ItemEditorProps<'playback'>) {
  const app = useApp();
  // The initialiser runs on mount only, so later changes to the show do not overwrite what is
  // being edited.
  const [draft, setDraft] = useState(() => draftPlayback(app.show.getState().show, playback));
  const [problem, setProblem] = useState<string>();
  // Merges into the latest state, not the rendered one, so two changes within one event both
  // survive.
  const change = (fields: Partial<PlaybackDraft>) => setDraft((last) => ({ ...last, ...fields }));

  const save = (event: FormEvent) => {
    event.preventDefault();
    const found = findPlaybackDraftProblem(app.show.getState().show, playback, draft);
    // Set even when nothing was found, which removes the message of an earlier attempt.
    setProblem(found);
    if (found) return;
    savePlaybackDraft(app, playback.id, draft);
    close();
  };
  const { contents } = draft;
  // A macro passes here too, so the Include key and the timing table exclude it themselves.
  const isPlain = contents !== 'empty' && contents !== 'master';
  return (
    <ItemEditorDialog
      title={`Edit Playback ${playback.handleNumber}`}
      subtitle="Handle behavior, independent timing and cue contents"
      noValidate
      className={classes('playback-editor', contents === 'cue' && 'with-contents')}
      onClose={close}
      onSubmit={save}
      footerStart={isPlain && contents !== 'macro' && <Key onClick={include}>Include</Key>}
    >
      <div className="playback-facts">
        {problem && (
          <p className="editor-error" role="alert">
            {problem}
          </p>
        )}
        <HandleFields draft={draft} change={change} />
        {contents !== 'empty' && (
          <div className="editor-checks">
            <CheckBox label="Lock to all pages" checked={draft.locked} onChange={(locked) => change({ locked })} />
            {contents === 'cue-list' && (
              <CheckBox
                label="Release cue list at zero"
                checked={draft.releaseCueListOnFaderZero}
                onChange={(releaseCueListOnFaderZero) => change({ releaseCueListOnFaderZero })}
              />
            )}
          </div>
        )}
        <ButtonImageSection
          image={draft}
          onChange={(image) =>
            // The first picture takes the place of the words.
            change(image.buttonDrawingId && !draft.buttonDrawingId ? { ...image, hideButtonText: true } : image)
          }
        />
        <AssignmentFields draft={draft} change={change} />
        {isPlain && contents !== 'macro' && <TimingFields draft={draft} change={change} />}
      </div>
      {contents === 'cue' && (
        <Suspense>
          <CueContents contents={draft.stored} onChange={(stored) => change({ stored })} />
        </Suspense>
      )}
    </ItemEditorDialog>
  );
}
