import { Trash2 } from 'lucide-react';
import { describeDeleteConfirmation } from '../../../domain/cues/delete-question';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { RecordConflict } from '../../app/stores/dialogs';
import type { ModesState } from '../../app/stores/modes';
import { deleteMarkedItems } from '../../commands/modes/delete/delete-marked';
import {
  cancelDeleteConfirmation,
  describeLostLight,
  emptiedExecutors,
  markedNames,
} from '../../commands/modes/delete/marks';
import { cancelPlaybackMove, resolvePlaybackMove } from '../../commands/modes/move/move';
import { cancelRecording, isCueOnStage, resolveRecordConflict } from '../../commands/modes/record-conflict';
import { chooseGroupTargets } from '../../commands/programmer/record/group';
import { Dialog, Key } from '../../shared';

// The questions that modes ask. At most one of them is open.

export function RecordConflictDialog({ subject: conflict }: { subject: RecordConflict }) {
  const app = useApp();
  const isView = conflict.kind === 'layout';
  const levels = useSlice(app.playback, (state) => state.levels);
  const isOnStage = useSlice(app.show, ({ show }) => isCueOnStage(show, levels, conflict));
  return (
    <Dialog
      title={`Record over ${conflict.targetName}?`}
      subtitle={
        isView
          ? 'Override the saved panel arrangement or cancel.'
          : `${isOnStage ? 'This cue is on stage and changes at once. ' : ''}Replace its contents or merge the current selection/programmer into it.`
      }
      onClose={() => cancelRecording(app)}
      actions={
        <>
          <Key onClick={() => cancelRecording(app)}>Cancel</Key>
          {!isView && <Key onClick={() => resolveRecordConflict(app, 'merge')}>Merge</Key>}
          <Key look="danger" onClick={() => resolveRecordConflict(app, 'replace')}>
            {isView ? 'Override' : 'Replace'}
          </Key>
        </>
      }
    />
  );
}

export function GroupRecordTargetDialog() {
  const app = useApp();
  return (
    <Dialog
      title="Record fixture group"
      subtitle="Save the selected fixtures as whole fixtures, or retain the selected sub-fixture elements."
      onClose={() => cancelRecording(app)}
      actions={
        <>
          <Key onClick={() => cancelRecording(app)}>Cancel</Key>
          <Key onClick={() => chooseGroupTargets(app, 'fixtures')}>Fixtures</Key>
          <Key onClick={() => chooseGroupTargets(app, 'sub-fixtures')}>Sub-fixtures</Key>
        </>
      }
    />
  );
}

export function DeleteConfirmationDialog() {
  const app = useApp();
  const marks = useSlice(app.modes, (state) => state.deleteMarks);
  const playbacks = useSlice(app.show, ({ show }) => show.playbacks);
  const lostLight = useSlice(app.show, ({ show }) => describeLostLight(show, marks));
  const cueLists = new Set<string | undefined>(marks['cue-list']);
  const emptied = playbacks.filter(
    (playback) => playback.assignedType === 'cue-list' && cueLists.has(playback.assignedId),
  );
  const { title, description } = describeDeleteConfirmation(
    marks,
    emptied.length,
    markedNames(app.show.getState(), marks),
    emptiedExecutors(app.show.getState().show, marks),
  );
  return (
    <Dialog
      title={title}
      subtitle={`${lostLight}${description}`}
      onClose={() => cancelDeleteConfirmation(app)}
      actions={
        <>
          <Key onClick={() => cancelDeleteConfirmation(app)}>Cancel</Key>
          <Key look="danger" icon={Trash2} onClick={() => deleteMarkedItems(app)}>
            Delete
          </Key>
        </>
      }
    />
  );
}

export function PlaybackMoveDialog({ subject: move }: { subject: NonNullable<ModesState['playbackMove']> }) {
  const app = useApp();
  return (
    <Dialog
      title={`Move onto ${move.targetLabel}?`}
      subtitle="Swap the two playback locations, or replace the destination playback. Replace clears its handle; the source location becomes empty."
      closeLabel="Cancel move"
      onClose={() => cancelPlaybackMove(app)}
      actions={
        <>
          <Key onClick={() => cancelPlaybackMove(app)}>Cancel</Key>
          <Key onClick={() => resolvePlaybackMove(app, 'swap')}>Swap</Key>
          <Key look="danger" onClick={() => resolvePlaybackMove(app, 'replace')}>
            Replace
          </Key>
        </>
      }
    />
  );
}
