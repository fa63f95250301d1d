/*
 * Puts values into the programmer and takes single attributes out of it, each time as one change
 * through updateProgrammer. setProgrammerValues is the full command, which also filters, labels
 * and records for macros; takeValues does the merging alone, for callers that bring their own
 * label. The next values are worked out before the update, and the recipe merely swaps them in.
 */
import { isFiniteNumber } from '../../../domain/core/numbers';
import { attributeLabel } from '../../../domain/programmer/attribute-banks';
import { openReadyColours } from '../../../domain/programmer/attribute-values';
import { setValues, type ValueChange, ValueEdit } from '../../../domain/programmer/values';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { cancelProgrammerFade, type ProgrammerChangeOptions, updateProgrammer } from '../../app/programmer-changes';
import { recordMacroAction } from '../actions/recording';
import { noteLeftValues } from '../playback/left-values';
import { presentOf } from './present';

/** What goes on while a finger moves: no step of it can be undone by itself. */
export const whileDragging: ProgrammerChangeOptions = { history: false, undo: false };

/** Puts values into the programmer, and so onto the stage. Many of them are one change. */
export function setProgrammerValues(
  app: App,
  changes: readonly ValueChange[],
  options: ProgrammerChangeOptions = {},
): void {
  const valid = changes.filter(({ value }) => isFiniteNumber(value));
  // With nothing usable left there is no undo step, no label and no recorded action.
  if (valid.length === 0) return;
  // What openReadyColours adds stands before the caller's own changes. It counts neither in the
  // label nor in the recorded action, which hold what was asked for.
  takeValues(app, [...openReadyColours(presentOf(app), valid), ...valid], labelOf(app, valid), options);
  const updates = valid.map(({ fixtureId, attribute, value }) => ({
    fixtureId,
    attribute,
    value: { mode: 'absolute', value },
  }));
  recordMacroAction(app, 'programmer.values.set', { updates });
}

/** For what brings values along with something else that the operator does. */
export function takeValues(
  app: App,
  changes: readonly ValueChange[],
  label: string,
  options?: ProgrammerChangeOptions,
): void {
  const { values } = app.programmer.getState().live;
  const next = setValues(app.show.getState().show, values, changes, app.clock.now());
  const recipe = (programmer: { values: typeof next }) => {
    programmer.values = next;
  };
  updateProgrammer(app, recipe, label, options);
}

function labelOf(app: App, changes: readonly ValueChange[]): string {
  // Counts attributes, not changes: dimmer on five lamps is labelled by its name, pan and tilt on
  // one lamp give "Set 2 attributes".
  const [attribute, ...others] = new Set(changes.map((change) => change.attribute));
  return others.length > 0 ? `Set ${others.length + 1} attributes` : `Set ${nameOf(app, attribute)}`;
}

const nameOf = (app: App, attribute = '') => attributeLabel(app.show.getState().show.personalities, attribute);

/** Gives one attribute of these fixtures and their cells back to whatever plays below. */
export function clearProgrammerAttribute(app: App, attribute: string, fixtures: readonly { id: string }[]): void {
  const ids = new Set(fixtures.map(({ id }) => id));
  // Cells count with their fixture, because baseFixtureId leads from the target of a cell back to
  // it. Object.hasOwn keeps inherited names such as "toString" from passing as held attributes.
  const holding = (values: Record<string, object>) =>
    Object.keys(values).filter(
      (targetId) => ids.has(baseFixtureId(targetId)) && Object.hasOwn(values[targetId] ?? {}, attribute),
    );
  if (holding(app.programmer.getState().live.values).length === 0) return;
  const { values } = app.programmer.getState().live;
  // Has to get the values before the removal below, since afterwards the programmer no longer
  // holds them.
  noteLeftValues(app, values);
  const edit = new ValueEdit(values);
  for (const targetId of holding(values)) edit.remove(targetId, attribute);
  const recipe = (programmer: { values: typeof values }) => {
    programmer.values = edit.values;
  };
  const name = nameOf(app, attribute);
  updateProgrammer(app, recipe, `Clear ${name}`);
  // A fade still under way on this attribute would otherwise go on for a value that has just been
  // given back.
  cancelProgrammerFade(app, ({ targetId, key }) => key === attribute && ids.has(baseFixtureId(targetId)));
  app.status.say(`Cleared ${name} from ${fixtures.length} selected fixture(s)`);
}
