import { OctagonX } from 'lucide-react';
import { type FormEvent, useMemo, useState } from 'react';
import { type CueDraft, type CueDraftProblem, draftCue, findCueDraftProblem } from '../../../domain/cues/editing';
import { collectCueListFixtureIds } from '../../../domain/cues/steps';
import type { CueList, CueListStep } from '../../../domain/records/cues';
import { byId } from '../../../domain/show/show-index';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { saveCueDraft } from '../../commands/playback/cue-steps';
import { Icon, ItemEditorDialog } from '../../shared';
import { PixelMapperSnapshotEditor } from '../stored-contents/PixelMapperSnapshotEditor';
import { Stack } from '../stored-contents/Stack';
import { StoredEffectsEditor } from '../stored-contents/StoredEffectsEditor';
import { StoredValueRows } from '../stored-contents/StoredValueRows';
import { CueFacts } from './CueFacts';
import './cue-editor.css';

interface CueEditorProps {
  subject: { cueListId: string; stepId: string };
}

/** The editor of the cue that Edit mode has chosen. Another cue begins a new one, and one that goes takes it along. */
export default function CueEditor({ subject: { cueListId, stepId } }: CueEditorProps) {
  const app = useApp();
  const cueList = useSlice(app.show, ({ show }) => byId(show.cueLists).get(cueListId));
  const step = cueList?.steps.find(({ id }) => id === stepId);
  return cueList && step ? <Editor key={`${cueListId}:${stepId}`} cueList={cueList} step={step} /> : null;
}

/** All that a cue will do. Nothing reaches the show before Save, and then everything at once. */
function Editor({ cueList, step }: { cueList: CueList; step: CueListStep }) {
  const app = useApp();
  const [draft, setDraft] = useState(() => draftCue(step));
  const [problem, setProblem] = useState<CueDraftProblem>();
  const change = (fields: Partial<CueDraft>) => setDraft((last) => ({ ...last, ...fields }));
  const fixtureIds = useListFixtures(cueList);

  const close = () => app.dialogs.setState({ cueStepEditor: null });
  const save = (event: FormEvent) => {
    event.preventDefault();
    const found = findCueDraftProblem(draft, cueList, step.id);
    setProblem(found);
    if (found) return;
    saveCueDraft(app, cueList.id, step.id, draft);
    close();
  };
  return (
    <ItemEditorDialog
      title={`Edit Cue ${step.cue.number}`}
      subtitle={`${cueList.number} ${cueList.name}`}
      noValidate
      className="cue-editor"
      onClose={close}
      onSubmit={save}
    >
      {problem && (
        <p className="editor-error" role="alert">
          <Icon of={OctagonX} />
          {problem.text}
        </p>
      )}
      <CueFacts draft={draft} change={change} wrong={problem?.field} frameRate={cueList.timecodeFrameRate} />
      <Stack>
        <StoredValueRows
          rows={draft.rows}
          availableFixtureIds={fixtureIds}
          showTiming
          onChange={(rows) => change({ rows })}
        />
        <StoredEffectsEditor effects={draft.effects} onChange={(effects) => change({ effects })} />
        <PixelMapperSnapshotEditor snapshot={draft.pixelMapper} onChange={(pixelMapper) => change({ pixelMapper })} />
      </Stack>
    </ItemEditorDialog>
  );
}

/** The list is a new record at every step that it plays, its steps are not. */
function useListFixtures({ steps }: CueList): string[] {
  const app = useApp();
  const layouts = useSlice(app.show, ({ show }) => show.pixelMapperLayouts);
  return useMemo(() => collectCueListFixtureIds({ steps }, layouts), [steps, layouts]);
}
