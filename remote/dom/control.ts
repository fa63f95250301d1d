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
  /** A key for the desk. Fingers press it as they go down. `ask` is a question to be answered first. */
  | { press: MavrinCommand; ask?: string; after?(): void }
  /** Lit as long as a finger is on it. */
  | { flash: Flash }
  /** A slider, in the percent of its scale. */
  | { slide(value: number, finger?: Finger): readonly MavrinCommand[]; letGo?(value: number): void }
  /** A field whose text is finished. */
  | { commit(text: string, isChecked: boolean): MavrinCommand | undefined }
  /** Changes only what this phone shows. A fold answers a finger that goes down, the rest one that comes up. */
  | { choose(): void; isFold?: boolean };
