export type TargetKind = 'button' | 'toggle' | 'range' | 'select';

/** Something that controllers can drive: `control/target-forms.ts` says what its id means. */
export interface ControllableTarget {
  id: string;
  label: string;
  kind: TargetKind;
  controlMin: number;
  controlMax: number;
}

/** A controller's message and the target it drives. */
export interface MidiMapping {
  id: string;
  name: string;
  targetId: string;
  targetLabel: string;
  targetKind: TargetKind | string;
  inputId: string;
  inputName: string;
  outputId: string;
  outputName: string;
  feedbackEnabled: boolean;
  messageType: 'note' | 'control-change';
  channel: number;
  number: number;
  noteOnValue: number;
  noteOffValue: number;
  selectNoteAction: 'forward' | 'backward' | 'value';
  selectOptionNumber: number;
  inputMin: number;
  inputMax: number;
  controlMin: number;
  controlMax: number;
  source: 'midi' | 'osc';
  oscAddress: string;
}
