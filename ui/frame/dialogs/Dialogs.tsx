import { type ComponentType, lazy, Suspense } from 'react';
import type { App } from '../../app/app';
import { useApp } from '../../app/context';
import { type Store, useSlice } from '../../app/store';
import { missingTypes } from '../../commands/fixture-types/missing-types';
import { LeaveShowDialog } from './LeaveShowDialog';
import { MissingTypesDialog } from './MissingTypesDialog';
import {
  DeleteConfirmationDialog,
  GroupRecordTargetDialog,
  PlaybackMoveDialog,
  RecordConflictDialog,
} from './ModeDialogs';
import { QuestionDialog } from './QuestionDialog';
import { RecoveryDialog } from './RecoveryDialog';
import { ShowItemEditor } from './ShowItemEditor';

const CueEditor = lazy(() => import('../../workspaces/cue-lists/CueEditor'));

const dialogs = ({ dialogs }: App) => dialogs;
const modes = ({ modes }: App) => modes;

/**
 * Every question and editor that can lie over the whole window, from whichever place it was opened: where its state is,
 * and what is drawn for as long as that is set.
 */
const rows = {
  itemEditor: row(dialogs, (state) => state.itemEditor, ShowItemEditor),
  cueStepEditor: row(dialogs, (state) => state.cueStepEditor, CueEditor),
  recordConflict: row(dialogs, (state) => state.recordConflict, RecordConflictDialog),
  groupRecordChoice: row(dialogs, (state) => state.groupRecordChoice, GroupRecordTargetDialog),
  deleteConfirmation: row(modes, (state) => state.deleteConfirmationOpen, DeleteConfirmationDialog),
  playbackMove: row(modes, (state) => state.playbackMove, PlaybackMoveDialog),
  leaveShow: row(dialogs, (state) => state.leaveShow, LeaveShowDialog),
  recovery: row(dialogs, (state) => state.recovery, RecoveryDialog),
  missingTypes: row(
    missingTypes,
    ({ types, isDismissed }) => types.length > 0 && !isDismissed && types,
    MissingTypesDialog,
  ),
  question: row(dialogs, (state) => state.question, QuestionDialog),
};

export function Dialogs() {
  return Object.entries(rows).map(([name, Entry]) => <Entry key={name} />);
}

/** The dialog gets what was found as its `subject`, and begins anew each time it opens. */
function row<State, Subject>(
  storeOf: (app: App) => Store<State>,
  find: (state: State) => Subject | null | false,
  Content: ComponentType<{ subject: Subject }>,
) {
  return function Entry() {
    const subject = useSlice(storeOf(useApp()), find);
    return (
      subject && (
        <Suspense>
          <Content subject={subject} />
        </Suspense>
      )
    );
  };
}
