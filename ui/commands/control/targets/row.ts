import type { TargetForm, TargetParameters } from '../../../../domain/control/target-forms';
import type { MidiMapping } from '../../../../domain/records/control';
import type { App } from '../../../app/app';

/** One message of a controller, as its mapping understands it. */
export interface ControlInput {
  mapping: MidiMapping;
  /** Between the ends of the control. */
  value: number;
  pressed: boolean;
  /** It was not pressed before. */
  pressEdge: boolean;
}

/** Where the look of a target is asked for. */
export interface ControlView {
  mapping: MidiMapping;
  /** Finds what is on the screen now. */
  findControl: App['page']['findControl'];
}

/** On, off, or a level in the target's own unit. Nothing for what has no state to show. */
export type ControlState = boolean | number | undefined;

/** What a controller does with the targets of one form, and what it shows of them. */
export type TargetRow<Form extends TargetForm> = {
  state(app: App, parameters: TargetParameters<Form>, view: ControlView): ControlState;
} & (
  | {
      /** It acts when it is pressed, however the controller goes on. */
      press(app: App, parameters: TargetParameters<Form>, input: ControlInput): void;
    }
  | {
      /** It follows each message. */
      follow(app: App, parameters: TargetParameters<Form>, input: ControlInput): void;
    }
);

export type TargetRows<Form extends TargetForm> = { [Each in Form]: TargetRow<Each> };

export const isOff = (): ControlState => false;
export const hasNoState = (): ControlState => undefined;
