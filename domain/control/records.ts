/**
 * Plain data that ties one MIDI or OSC control to a target id, with the ranges and values that
 * convert between them.
 */
export type TargetKind = 'button' | 'toggle' | 'range' | 'select';

/** A controller's message and the target it drives. */
export interface MidiMapping {
  id: string;
  name: string;
  targetId: string;
  targetLabel: string;
  targetKind: TargetKind | string;
  /**
   * '*' takes messages from every input.
   */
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
  /**
   * May be above inputMax, which turns the control round.
   */
  inputMin: number;
  inputMax: number;
  controlMin: number;
  controlMax: number;
  source: 'midi' | 'osc';
  oscAddress: string;
}
