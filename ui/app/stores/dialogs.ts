import type { AutosaveCandidate } from '../../../host/bridge/channels';

export type ItemEditorTargetKind =
  'fixture' | 'group' | 'palette' | 'playback' | 'executor' | 'output-device' | 'layout';

export interface ItemEditorTarget {
  kind: ItemEditorTargetKind;
  id: string;
}

/** The one open question whether a recording merges with what is there or replaces it. */
export interface RecordConflict {
  kind: 'group' | 'palette' | 'playback' | 'cue-list-step' | 'layout';
  targetId: string;
  targetName: string;
  /** Carried out with the answer. */
  resolve(choice: 'merge' | 'replace'): void;
}

export interface DialogsState {
  itemEditor: ItemEditorTarget | null;
  cueStepEditor: { cueListId: string; stepId: string } | null;
  recordConflict: RecordConflict | null;
  /** Record a group of whole fixtures, or of the selected cells? */
  groupRecordChoice: { forcedNumber?: number; strategy?: string } | null;
  newShow: 'closed' | 'open' | 'busy';
  recovery: { mode: 'startup' | 'manual'; candidates: AutosaveCandidate[] } | null;
  /** While versions are listed or one is loaded. */
  recoveryBusy: boolean;
}
