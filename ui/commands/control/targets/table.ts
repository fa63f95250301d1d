import { assignMappingTarget } from '../../../../domain/control/mappings';
import {
  readTarget,
  type Target,
  type TargetForm,
  type TargetParameters,
} from '../../../../domain/control/target-forms';
import { SELECTED_CONTROL } from '../../../../domain/control/targets';
import { memoised } from '../../../../domain/core/identity';
import { mapRange } from '../../../../domain/core/numbers';
import type { MidiMapping } from '../../../../domain/records/control';
import type { App } from '../../../app/app';
import { controllers } from '../controllers';
import { controlState, driveControl } from '../element';
import { attributeRows } from './attributes';
import { deskRows } from './desk';
import { itemRows } from './items';
import { playbackRows } from './playback';
import type { ControlInput, ControlState, ControlView, TargetRow, TargetRows } from './row';

/** The mapping as if it were made for the control on the screen that was touched last. */
function onSelectedControl(app: App, mapping: MidiMapping): MidiMapping | undefined {
  const { selectedControl } = controllers(app).getState();
  return selectedControl && selectedControl.id !== SELECTED_CONTROL
    ? assignMappingTarget(mapping, selectedControl)
    : undefined;
}

/** What each target does and shows. The compiler refuses a form without a row. */
const rows: TargetRows<TargetForm> = {
  ...deskRows,
  ...itemRows,
  ...playbackRows,
  ...attributeRows,
  'ui:selected-control:value': {
    follow(app, _, input) {
      const { mapping, value, pressEdge } = input;
      const selected = onSelectedControl(app, mapping);
      if (selected) {
        const { controlMin, controlMax } = selected;
        const carried = mapRange(value, mapping.controlMin, mapping.controlMax, controlMin, controlMax);
        driveTarget(app, { ...input, mapping: selected, value: carried });
      } else if (pressEdge) app.status.say('MIDI selected control: select a slider or field first');
    },
    state(app, _, { mapping, findControl }) {
      const selected = onSelectedControl(app, mapping);
      const value = selected && mappingFeedbackValue(app, selected, findControl);
      if (!selected || value === undefined) return undefined;
      return mapRange(value, selected.controlMin, selected.controlMax, mapping.controlMin, mapping.controlMax);
    },
  },
  'ui:<scope>:<tag>:<label>:<index>': { follow: driveControl, state: controlState },
};

/** Ids that no form knows are still found on the screen. */
const elsewhere: Target = {
  form: 'ui:<scope>:<tag>:<label>:<index>',
  parameters: { scope: '', tag: '', label: '', index: 0 },
};
const targetOf = memoised((mapping: MidiMapping) => readTarget(mapping.targetId) ?? elsewhere);

// A target's parameters always belong to its form, which the compiler can't follow through the look-up.
const rowOf = ({ form }: Target) => rows[form] as TargetRow<TargetForm>;
const parametersOf = ({ parameters }: Target) => parameters as TargetParameters<TargetForm>;

export function driveTarget(app: App, input: ControlInput): void {
  const target = targetOf(input.mapping);
  const row = rowOf(target);
  if ('follow' in row) row.follow(app, parametersOf(target), input);
  else if (input.pressEdge) row.press(app, parametersOf(target), input);
}

/** What the controller should show, in the terms of the mapping's control. Nothing when there is nothing to show. */
export function mappingFeedbackValue(
  app: App,
  mapping: MidiMapping,
  findControl: ControlView['findControl'] = app.page.findControl,
): number | undefined {
  const target = targetOf(mapping);
  const state: ControlState = rowOf(target).state(app, parametersOf(target), { mapping, findControl });
  if (typeof state === 'boolean') return state ? mapping.controlMax : mapping.controlMin;
  return Number.isFinite(state) ? state : undefined;
}
