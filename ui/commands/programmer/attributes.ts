import type { RgbPercent } from '../../../domain/core/colour';
import { resetValue } from '../../../domain/gdtf/shutters';
import { placeAttributeValues } from '../../../domain/palettes/same-place';
import { attributeLabel } from '../../../domain/programmer/attribute-banks';
import {
  attributeLevels,
  attributeTargets,
  carryAttributeValues,
  colourAttributeValues,
  enterAttributeValues,
  levelAttributeValues,
  pureColourValues,
  summariseAttribute,
} from '../../../domain/programmer/attribute-values';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { ValueChange } from '../../../domain/programmer/values';
import type { Fixture } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import type { ProgrammerChangeOptions } from '../../app/programmer-changes';
import { noteHeldLevels } from './held-levels';
import { moveTogether, presentOf } from './present';
import { clearProgrammerAttribute, setProgrammerValues } from './values';

// What the controls of the Attribute Editor do. They act on the selection; while Highlight is on, on the highlighted
// fixture alone. A drag goes on with those with which it began.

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

/** A hand sets to work at the editor. */
export function holdFixtures(app: App): void {
  const { highlightedFixtureId } = app.programmer.getState();
  app.programmer.setState({ heldFixtures: editedFixtures(app.show.getState().show, highlightedFixtureId) });
}

export function letGoOfFixtures(app: App): void {
  app.programmer.setState({ heldFixtures: null });
}

function fixturesAtHand(app: App): readonly Fixture[] {
  const { show } = app.show.getState();
  const { heldFixtures, highlightedFixtureId } = app.programmer.getState();
  if (!heldFixtures) return editedFixtures(show, highlightedFixtureId);
  // Somebody may have deleted one of them.
  const patched = byId(show.fixtures);
  return heldFixtures.filter(({ id }) => patched.has(id));
}

export const editedTargets = (app: App, key: string) =>
  attributeTargets(app.show.getState().show, fixturesAtHand(app), key);

export interface MoveOptions extends ProgrammerChangeOptions {
  /** The value is a figure that somebody has entered, and not the place of a slider. */
  isTyped?: boolean;
}

export const whenTyped: MoveOptions = { isTyped: true };

export const spreadHint = (name: string) =>
  `${name}: all move by the same amount. The same value typed again is for all of them.`;

/** Moves an attribute of all edited fixtures by the same amount, until the first one has the value. */
export function moveAttribute(app: App, key: string, value: number, options?: MoveOptions): void {
  changeAttributes(app, [{ key, value }], options);
}

interface AttributeChange {
  key: string;
  value: number;
  /** All fixtures get this very value, such as that of a function which they are to have. */
  isExact?: boolean;
}

/** Moves attributes, or gives them one value, in a single step. */
export function changeAttributes(app: App, changes: readonly AttributeChange[], options?: MoveOptions): void {
  const present = presentOf(app);
  const levels = changes.flatMap(({ key, value, isExact }) => {
    const targets = editedTargets(app, key);
    // Whoever types what the first one has already means the others.
    const isMeantForAll = options?.isTyped && summariseAttribute(present, targets).value === value;
    if (isExact || isMeantForAll) return levelAttributeValues(targets, value);
    if (options?.isTyped) return enterAttributeValues(present, [{ targets, value }]);
    return moveTogether(app, key, targets, value);
  });
  setEdited(app, levels, options);
  const apart = options?.isTyped && changes.find(({ key }) => areApart(app, key));
  if (apart) app.status.say(spreadHint(attributeLabel(present.show.personalities, apart.key)));
}

const areApart = (app: App, key: string) => summariseAttribute(presentOf(app), editedTargets(app, key)).isMixed;

export function pickColour(app: App, colour: RgbPercent, options?: ProgrammerChangeOptions): void {
  const changes = colourAttributeValues(presentOf(app), fixturesAtHand(app), colour);
  setProgrammerValues(app, changes, { label: 'Colour picker', ...options });
}

const mixes = [
  ['red', 'red', 1],
  ['green', 'green', 1],
  ['blue', 'blue', 1],
  ['cyan', 'red', -1],
  ['magenta', 'green', -1],
  ['yellow', 'blue', -1],
] as const;

/** For a hand that takes hold of the colour as it is: each lamp goes on from its own, by the same difference. */
export function holdColour(app: App): (difference: RgbPercent, options?: ProgrammerChangeOptions) => void {
  const present = presentOf(app);
  const { show } = present;
  const levelsOf = (fixtures: readonly Fixture[], key: string) => {
    const targets = attributeTargets(show, fixtures, key);
    return { targets, starts: attributeLevels(present, targets) };
  };
  // What shines by its white or UV alone has no colour to go on from, and would get dark.
  const fixtures = fixturesAtHand(app).filter((fixture) =>
    mixes.some(([key, , way]) => levelsOf([fixture], key).starts.some((level) => level !== (way > 0 ? 0 : 100))),
  );
  const held = mixes.map(([key, light, way]) => ({ ...levelsOf(fixtures, key), light, way }));
  const pure = pureColourValues(show, fixtures);
  return (difference, options) => {
    const mixed = held.flatMap(({ targets, starts, light, way }) =>
      carryAttributeValues(targets, starts, (starts[0] ?? 0) + way * difference[light]),
    );
    setProgrammerValues(app, [...mixed, ...pure], { label: 'Colour picker', ...options });
  };
}

/** Gives an attribute the same value on all edited fixtures. */
export function setAttribute(app: App, key: string, value: number): void {
  setEdited(app, levelAttributeValues(editedTargets(app, key), value));
}

/** Presses a key that the first lamp has for that value, such as "Open" or "Wide". */
export function chooseAttribute(app: App, key: string, value: number): void {
  setEdited(app, placeAttributeValues(editedTargets(app, key), value));
}

/** Each lamp rests where its own type says. */
export function resetAttribute(app: App, key: string): void {
  const targets = editedTargets(app, key);
  setEdited(
    app,
    targets.flatMap((target) => levelAttributeValues([target], resetValue(target.attribute))),
  );
}

function setEdited(app: App, changes: readonly ValueChange[], options?: ProgrammerChangeOptions): void {
  setProgrammerValues(app, changes, options);
  if (!changes.some(({ attribute }) => attribute === 'dimmer')) return;
  noteHeldLevels(app, fixturesAtHand(app));
}

export function clearAttribute(app: App, key: string): void {
  clearProgrammerAttribute(app, key, fixturesAtHand(app));
}
