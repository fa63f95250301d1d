import type { AutosaveCandidate } from '../../../host/bridge/channels';
import type { ItemKind } from './modes';

export interface ItemEditorTarget {
  kind: ItemKind;
  id: string;
}

/** The one open question whether a recording merges with what is there or replaces it. */
export interface RecordConflict {
  kind: 'group' | 'palette' | 'playback' | 'cue-list-step' | 'layout';
  targetId: string;
  targetName: string;
  /** Carried out with the answer. False when the target is gone. */
  resolve(choice: 'merge' | 'replace'): boolean;
  /** What is to be said about the result. */
  note?(): string;
}

/** Something to be confirmed before it is done. */
export interface Question {
  /** The question itself. */
  title: string;
  /** What follows from it. */
  text?: string;
  /** The word on the key that does it. */
  action: string;
  /** Something will be lost. */
  isDangerous?: boolean;
  /** There is nothing to decide: it is to be read. */
  isNotice?: boolean;
  answer(yes: boolean): void;
}

/** What becomes of the present show, when another one is to take its place? */
export interface LeaveShow {
  title: string;
  /** What is said when the present show stays. */
  refusal: string;
  /** It is being saved. */
  isBusy: boolean;
  answer(mayLeave: boolean): void;
}

/** What is open over the window. `ui/frame/dialogs/Dialogs.tsx` says what is drawn for it. */
export interface DialogsState {
  itemEditor: ItemEditorTarget | null;
  cueStepEditor: { cueListId: string; stepId: string } | null;
  recordConflict: RecordConflict | null;
  /** Record a group of whole fixtures, or of the selected cells? */
  groupRecordChoice: { number?: number; strategy?: 'merge' | 'replace' } | null;
  /** Asked with `askToLeaveShow`. */
  leaveShow: LeaveShow | null;
  recovery: { mode: 'startup' | 'manual'; candidates: AutosaveCandidate[] } | null;
  /** While versions are listed or one is loaded. */
  recoveryBusy: boolean;
  /** Asked with `ask`. */
  question: Question | null;
}

export const noDialogs: DialogsState = {
  itemEditor: null,
  cueStepEditor: null,
  recordConflict: null,
  groupRecordChoice: null,
  leaveShow: null,
  recovery: null,
  recoveryBusy: false,
  question: null,
};
