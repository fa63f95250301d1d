import type { MavrinCommand } from '../../domain/remote/commands';
import type { Flash } from '../desk';

/** One that moves a slider. */
export interface Finger {
  /** Where the slider was before. */
  from: number;
  /** False when it sets off. */
  goesOn: boolean;
}

/** What a control of the page does. */
export type Control =
  /** A key for the desk. `ask` is a question to be answered first. */
  | { press: MavrinCommand; ask?: string; after?(): void }
  /** Lit as long as a finger is on it. */
  | { flash: Flash }
  /** The same key where it holds a cue list: a GO, and nothing ends with the finger. */
  | { go: Flash }
  /** A slider, in the percent of its scale. */
  | { slide(value: number, finger?: Finger): readonly MavrinCommand[]; letGo?(value: number): void }
  /** A field whose text is finished. */
  | { commit(text: string, isChecked: boolean): MavrinCommand | undefined }
  /** Changes only what this phone shows. */
  | { choose(): void };
