import type { Fixture } from '../../../domain/patch/records';
import {
  attributeTargets,
  levelAttributeValues,
  shiftAttributeValues,
} from '../../../domain/programmer/attribute-values';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { Show } from '../../../domain/show/records';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import type { ProgrammerChangeOptions } from '../../app/programmer-changes';
import { clearProgrammerAttribute, setProgrammerValues } from './values';

// What the controls of the Attribute Editor do. They act on the selection; while Highlight is on, on the highlighted
// fixture alone.

let last: { selected: readonly Fixture[]; highlighted: string | null; fixtures: readonly Fixture[] } | undefined;

export function editedFixtures(show: Show, highlighted: string | null): readonly Fixture[] {
  const selected = selectedFixturesInOrder(show);
  if (highlighted === null) return selected;
  if (last?.selected !== selected || last.highlighted !== highlighted) {
    const fixture = byId(show.fixtures).get(highlighted);
    last = { selected, highlighted, fixtures: fixture ? [fixture] : [] };
  }
  return last.fixtures;
}

export function editedTargets(app: App, key: string) {
  const { show } = app.show.getState();
  return attributeTargets(show, editedFixtures(show, app.programmer.getState().highlightedFixtureId), key);
}

/** Moves an attribute of all edited fixtures by the same amount, until the first one has the value. */
export function moveAttribute(app: App, key: string, value: number, options?: ProgrammerChangeOptions): void {
  moveAttributes(app, { [key]: value }, options);
}

/** Several at once, such as the channels of a colour. */
export function moveAttributes(app: App, levels: Readonly<Record<string, number>>, options?: ProgrammerChangeOptions) {
  changeAttributes(
    app,
    Object.entries(levels).map(([key, value]) => ({ key, value })),
    options,
  );
}

export interface AttributeChange {
  key: string;
  value: number;
  /** All fixtures get this very value, such as that of a function which they are to have. */
  isExact?: boolean;
}

/** Moves attributes, or gives them one value, in a single step. */
export function changeAttributes(
  app: App,
  changes: readonly AttributeChange[],
  options?: ProgrammerChangeOptions,
): void {
  const { values } = app.programmer.getState().live;
  const levels = changes.flatMap(({ key, value, isExact }) =>
    isExact
      ? levelAttributeValues(editedTargets(app, key), value)
      : shiftAttributeValues(values, editedTargets(app, key), value),
  );
  setProgrammerValues(app, levels, options);
}

/** Gives an attribute the same value on all edited fixtures. */
export function setAttribute(app: App, key: string, value: number): void {
  setProgrammerValues(app, levelAttributeValues(editedTargets(app, key), value));
}

export function clearAttribute(app: App, key: string): void {
  const { show } = app.show.getState();
  clearProgrammerAttribute(app, key, editedFixtures(show, app.programmer.getState().highlightedFixtureId));
}
