/*
 * Turns moves and presses of mapped controls into programmer values for one attribute, and reports
 * what the control should show in return. A row of the table picks its fixtures (edited, selected,
 * all of the show, or one by id), targetsOf narrows them to targets for the attribute, and move,
 * setEach or act writes the outcome through the programmer commands. Faders shift the fixtures
 * together, while min, max, centre and reset are worked out per fixture type. In the edited and
 * selected rows, pan and tilt are first offered to the Attribute Editor on the screen, which may
 * hold a fan. State is read far more often than values change, so targets and answers are cached.
 */
import { writeTarget } from '../../../../domain/control/target-forms';
import { memoised } from '../../../../domain/core/identity';
import { clampNumber, isFiniteNumber, mapRange } from '../../../../domain/core/numbers';
import { channelFunctionDmxRange, chosenPresetValue } from '../../../../domain/fixtures/channel-functions';
import { resetValue } from '../../../../domain/gdtf/shutters';
import { placeAttributeValues } from '../../../../domain/palettes/same-place';
import { fixtureAttributes, listBankAttributes } from '../../../../domain/programmer/attribute-banks';
import {
  type AttributeTargets,
  attributeLevels,
  attributeTargets,
  heldValue,
  levelAttributeValues,
} from '../../../../domain/programmer/attribute-values';
import { selectedFixturesInOrder } from '../../../../domain/programmer/selection';
import type { Attribute, Personality } from '../../../../domain/records/fixture-types';
import type { Fixture } from '../../../../domain/records/patch';
import type { ProgrammerValues } from '../../../../domain/records/programmer';
import { byId } from '../../../../domain/show/show-index';
import { attributeRange } from '../../../../domain/visualiser/display-colour';
import type { App } from '../../../app/app';
import { beginsMove } from '../../level-moves';
import { editedFixtures } from '../../programmer/attributes';
import { stepHighlight, toggleHighlight } from '../../programmer/highlight';
import { moveTogether, presentOf } from '../../programmer/present';
import { clearProgrammerAttribute, setProgrammerValues } from '../../programmer/values';
import { applyValueToControlElement, controlState, driveControl, showAttributeBank } from '../element';
import { type ControlInput, type ControlState, type ControlView, isOff, type TargetRows } from './row';

type Fixtures = readonly Fixture[];
type Action = 'clear' | 'min' | 'max' | 'centre' | 'reset';

const showOf = (app: App) => app.show.getState().show;
const selected = (app: App): Fixtures => selectedFixturesInOrder(showOf(app));
const edited = (app: App): Fixtures => editedFixtures(showOf(app), app.programmer.getState().highlightedFixtureId);
const everyFixture = (app: App): Fixtures => showOf(app).fixtures;

/**
 * An id that the show does not have gives an empty list instead of undefined, so the callers can
 * pass the result on without a check of their own.
 */
function oneFixture(app: App, id: string): Fixtures {
  const fixture = byId(showOf(app).fixtures).get(id);
  return fixture ? [fixture] : [];
}

/** Lamps ask again and again, for the same fixtures. */
const knownTargets = memoised((_: Fixtures) => ({
  types: undefined as readonly Personality[] | undefined,
  byKey: new Map<string, AttributeTargets[]>(),
}));

/**
 * Finds the targets once per list of fixtures and attribute key, then hands out the same array
 * again. Callers must not change that array: it is the cached one, and isEachAt also uses it as
 * the key under which its answers are kept.
 */
function targetsOf(app: App, fixtures: Fixtures, key: string): AttributeTargets[] {
  const show = showOf(app);
  const known = knownTargets(fixtures);
  // Targets carry the attribute of a fixture's type, so they are stale as soon as the show has
  // another list of types. The lists are compared by reference, and a difference drops the targets
  // of every key for these fixtures.
  if (known.types !== show.personalities) {
    known.types = show.personalities;
    known.byKey.clear();
  }
  const targets = known.byKey.get(key) ?? attributeTargets(show, fixtures, key);
  known.byKey.set(key, targets);
  return targets;
}

/**
 * The label also goes into the text given to beginsMove, so a fader on the editor and one on a
 * controller target count under different texts even for the same attribute.
 */
const FROM_EDITOR = 'MIDI attribute change';
const FROM_TARGET = 'Controller attribute change';

/** Moves all by the same amount, so that the first gets to the value. The way of a fader is one step to undo. */
function move(app: App, fixtures: Fixtures, key: string, value: number, label: string): void {
  const changes = moveTogether(app, key, targetsOf(app, fixtures, key), value);
  // beginsMove is asked once per step, and its answer decides both history and undo. The first
  // step of a fader's way records them; the later steps change the values without adding to them.
  const isNew = beginsMove(app, `${label} ${key}`);
  setProgrammerValues(app, changes, { label, history: isNew, undo: isNew });
}

/** Gives each fixture what its own type says. */
function setEach(
  app: App,
  fixtures: Fixtures,
  key: string,
  wantedOf: (attribute: Attribute) => number | undefined,
  label: string,
): void {
  // Targets are levelled one at a time because each may want another number: with ranges of 0 to
  // 100 and 0 to 50, "max" gives 100 to one and 50 to the other. A type that has no answer returns
  // undefined, and its fixture is left as it is.
  const changes = targetsOf(app, fixtures, key).flatMap((target) => {
    const value = wantedOf(target.attribute);
    return value === undefined ? [] : levelAttributeValues([target], value);
  });
  setProgrammerValues(app, changes, { label });
}

/**
 * Clear is left out of the type because it removes values and has no place to go to. The compiler
 * then demands an entry here for any action that is added.
 */
const placeOf: Record<Exclude<Action, 'clear'>, (attribute: Attribute) => number> = {
  min: (attribute) => attributeRange(attribute).min,
  max: (attribute) => attributeRange(attribute).max,
  centre: middleOf,
  reset: resetValue,
};

/**
 * Halfway between the ends of the range, which need not be zero: -270 to 270 gives 0, but 0 to 100
 * gives 50. As a function declaration it is hoisted, so the table above can already refer to it.
 */
function middleOf(attribute: Attribute): number {
  const { min, max } = attributeRange(attribute);
  return (min + max) / 2;
}

function act(app: App, fixtures: Fixtures, key: string, action: Action, label: string): void {
  if (action !== 'clear') setEach(app, fixtures, key, placeOf[action], label);
  else {
    // Clearing names the fixtures that have the attribute, and not the whole list that came in.
    // When none has it, no command is sent at all.
    const having = targetsOf(app, fixtures, key).map(({ fixture }) => fixture);
    if (having.length > 0) clearProgrammerAttribute(app, key, having);
  }
}

/** The value of the first fixture that has the attribute. */
function firstLevel(app: App, fixtures: Fixtures, key: string): number | undefined {
  // The list is cut to one target before the levels are worked out, so a large selection costs no
  // more than a single fixture. With no target the result is undefined, which the state functions
  // pass on as "nothing to show".
  return attributeLevels(presentOf(app), targetsOf(app, fixtures, key).slice(0, 1))[0];
}

/** By the values of the programmer, the fixtures with their attribute, and the value that was asked for. */
const knownAnswers = memoised((_: ProgrammerValues) =>
  memoised((_: readonly AttributeTargets[]) => new Map<number, boolean>()),
);

/** On while the programmer holds all fixtures at the value that the first one's type says. */
function isEachAt(
  app: App,
  fixtures: Fixtures,
  key: string,
  wantedOf: ((attribute: Attribute) => number) | undefined,
): ControlState {
  const targets = targetsOf(app, fixtures, key);
  const [first] = targets;
  // Three results are told apart here: undefined when no fixture has the attribute, false for an
  // action without a value such as clear, and otherwise the comparison itself.
  if (!first) return undefined;
  if (!wantedOf) return false;
  const wanted = wantedOf(first.attribute);
  const { values } = app.programmer.getState().programmer;
  const answers = knownAnswers(values)(targets);
  // A value that the programmer does not hold becomes NaN, and a comparison with NaN is false, so
  // a fixture without a held value counts as not there. The tolerance absorbs rounding: with 50
  // wanted, 50.0005 matches and 50.01 does not. All target ids of a fixture have to match.
  const isAt = (target: AttributeTargets) =>
    target.targetIds.every((id) => Math.abs((heldValue(values, target, id) ?? Number.NaN) - wanted) <= 0.001);
  // A stored false is kept as an answer, since ?? only falls through on undefined. The answers
  // hang on the programmer's values object and the targets array, so a new object or array starts
  // with an empty map.
  const answer = answers.get(wanted) ?? targets.every(isAt);
  answers.set(wanted, answer);
  return answer;
}

const isAt = (app: App, fixtures: Fixtures, key: string, action: Action) =>
  isEachAt(app, fixtures, key, action === 'clear' ? undefined : placeOf[action]);

const isPosition = (key: string) => key === 'pan' || key === 'tilt';
const valueTarget = (key: string) => writeTarget('attribute:<key>:value', { key });

/** While a fan is on, pan and tilt of the Attribute Editor move its fixtures apart. */
function fanDriver(key: string, findControl: ControlView['findControl']): number | undefined {
  // Gives undefined for other attributes, for a control that is not on the screen and for one
  // without a usable number. A fan at "0" does count and returns 0, so callers have to test for
  // undefined and not for a falsy value.
  const text = isPosition(key) && findControl(valueTarget(key))?.dataset.midiFanDriver;
  return text && isFiniteNumber(Number(text)) ? Number(text) : undefined;
}

/** True when the editor on the screen has taken the value: only it knows its fan. */
function moveFan(app: App, key: string, input: ControlInput): boolean {
  // Without a fan the value is left to the caller, even when the editor is open. True means that
  // the element has been given the input, and the caller must then not write the same value
  // itself.
  if (fanDriver(key, app.page.findControl) === undefined) return false;
  const element = app.page.findControl(valueTarget(key));
  if (element) applyValueToControlElement(element, input);
  return element !== undefined;
}

/** The same for the keys beside it. */
function pressInEditor(app: App, key: string, targetId: string, input: ControlInput): boolean {
  // Unlike moveFan this asks for no active fan: for pan and tilt it is enough that the key is on
  // the screen. Other attributes return false and are handled by the caller.
  const element = isPosition(key) ? app.page.findControl(targetId) : undefined;
  if (element) applyValueToControlElement(element, input);
  return element !== undefined;
}

function moveEdited(app: App, key: string, input: ControlInput): void {
  if (!moveFan(app, key, input)) move(app, edited(app), key, input.value, FROM_EDITOR);
}

/** The control at this place, from 1, of the bank that the Attribute Editor shows. */
function bankAttribute(app: App, number: number): Attribute | undefined {
  const attributes = fixtureAttributes(showOf(app).personalities, edited(app));
  // Controls count from 1 and the list from 0, so control 1 reads index 0. A number of 0 or one
  // past the end of the bank finds nothing, and the row then does nothing and shows nothing.
  return listBankAttributes(attributes, app.programmer.getState().activeBank)[number - 1];
}

export const attributeRows: TargetRows<
  | 'attribute-bank:<bank>'
  | 'attribute-editor:control:<number>'
  | 'attribute:position:fan'
  | 'attribute:highlight:toggle'
  | 'attribute:highlight:<direction>'
  | 'attribute:<key>:value'
  | 'attribute:<key>:<action>'
  | 'attribute:<key>:preset:<value>'
  | 'attribute:<key>:function:<dmxFrom>'
  | 'selected-fixture-attribute:<key>:value'
  | 'selected-fixture-attribute:<key>:<action>'
  | 'all-fixture-attribute:<key>:value'
  | 'all-fixture-attribute:<key>:<action>'
  | 'fixture-attribute:<id>:<key>:value'
  | 'fixture-attribute:<id>:<key>:<action>'
> = {
  'attribute-bank:<bank>': {
    press: (app, { bank }) => showAttributeBank(app, bank),
    state: (app, { bank }) => app.programmer.getState().activeBank === bank,
  },
  'attribute-editor:control:<number>': {
    // The same physical control serves whichever attribute stands at its place, so its value is
    // first carried from the range of the mapping to that of the attribute. With a mapping of 0 to
    // 100 and an attribute of -270 to 270, an input of 25 becomes -135. The mapping itself is
    // passed on unchanged.
    follow(app, { number }, input) {
      const attribute = bankAttribute(app, number);
      if (!attribute) return;
      const { controlMin, controlMax } = input.mapping;
      const { min, max } = attributeRange(attribute);
      moveEdited(app, attribute.key, { ...input, value: mapRange(input.value, controlMin, controlMax, min, max) });
    },
    state(app, { number }, { mapping: { controlMin, controlMax }, findControl }) {
      const attribute = bankAttribute(app, number);
      if (!attribute) return undefined;
      const { key } = attribute;
      // The fan's own number goes first while a fan is on, because the value of the first fixture
      // would not tell where the fan's control stands. The result is then mapped back the other
      // way round from follow.
      const level = fanDriver(key, findControl) ?? firstLevel(app, edited(app), key);
      const { min, max } = attributeRange(attribute);
      return level === undefined ? undefined : mapRange(level, min, max, controlMin, controlMax);
    },
  },

  // The editor on the screen holds the fan.
  'attribute:position:fan': { press: driveControl, state: controlState },
  'attribute:highlight:toggle': {
    press: toggleHighlight,
    state: (app) => app.programmer.getState().highlightedFixtureId !== null,
  },
  'attribute:highlight:<direction>': {
    // Any direction other than "next" steps backwards.
    press: (app, { direction }) => stepHighlight(app, direction === 'next' ? 1 : -1),
    state: isOff,
  },

  'attribute:<key>:value': {
    // The input is passed on as it is, without the scaling of the numbered controls above: here
    // the value is already taken to be in the attribute's own units.
    follow: (app, { key }, input) => moveEdited(app, key, input),
    state: (app, { key }, { findControl }) => fanDriver(key, findControl) ?? firstLevel(app, edited(app), key),
  },
  'attribute:<key>:<action>': {
    press(app, { key, action }, input) {
      // Clear skips the editor and goes straight to act. For the rest, a key that is on the screen
      // takes the press in place of act, so that the action is not carried out twice.
      const isDone = action !== 'clear' && pressInEditor(app, key, input.mapping.targetId, input);
      if (!isDone) act(app, selected(app), key, action, FROM_EDITOR);
    },
    state: (app, { key, action }) => isAt(app, edited(app), key, action),
  },
  'attribute:<key>:preset:<value>': {
    press(app, { key, value }, input) {
      if (pressInEditor(app, key, input.mapping.targetId, input)) return;
      // The preset is looked up in the type of the first fixture that has the attribute and held
      // within that type's range: a preset of 120 in a range of 0 to 100 is placed at 100.
      // placeAttributeValues then gets that one place together with all targets.
      const targets = targetsOf(app, selected(app), key);
      if (!targets[0]) return;
      const { attribute } = targets[0];
      const { min, max } = attributeRange(attribute);
      const place = clampNumber(chosenPresetValue(attribute, value), min, max);
      setProgrammerValues(app, placeAttributeValues(targets, place), { label: FROM_EDITOR });
    },
    state: (app, { key, value }) => isEachAt(app, edited(app), key, (attribute) => chosenPresetValue(attribute, value)),
  },
  'attribute:<key>:function:<dmxFrom>': {
    press(app, { key, dmxFrom }) {
      // Each type is searched for a function that starts at exactly this DMX value, and fixtures
      // whose type has none are skipped by setEach. A value given by the function wins, even when
      // it is 0; otherwise the lower end of its DMX range is used.
      const startOf = (attribute: Attribute) => {
        const found = attribute.gdtf?.channelFunctions?.find((entry) => entry.dmxFrom === dmxFrom);
        return found && (found.value ?? channelFunctionDmxRange(attribute, found).min);
      };
      setEach(app, selected(app), key, startOf, FROM_EDITOR);
    },
    state: isOff,
  },

  'selected-fixture-attribute:<key>:value': {
    follow(app, { key }, input) {
      if (!moveFan(app, key, input)) move(app, selected(app), key, input.value, FROM_TARGET);
    },
    state: (app, { key }, { findControl }) => fanDriver(key, findControl) ?? firstLevel(app, selected(app), key),
  },
  'selected-fixture-attribute:<key>:<action>': {
    press(app, { key, action }, input) {
      // The mapping's own target id names the selected-fixture form, while the key on the screen
      // is known under the editor's form, so that id has to be built before pressInEditor can find
      // it.
      const onScreen = writeTarget('attribute:<key>:<action>', { key, action });
      const isDone = action !== 'clear' && pressInEditor(app, key, onScreen, input);
      if (!isDone) act(app, selected(app), key, action, FROM_TARGET);
    },
    state: (app, { key, action }) => isAt(app, selected(app), key, action),
  },
  'all-fixture-attribute:<key>:value': {
    // These rows go past the editor and its fan, also for pan and tilt, because they reach
    // fixtures outside the selection.
    follow: (app, { key }, { value }) => move(app, everyFixture(app), key, value, FROM_TARGET),
    state: (app, { key }) => firstLevel(app, everyFixture(app), key),
  },
  'all-fixture-attribute:<key>:<action>': {
    press: (app, { key, action }) => act(app, everyFixture(app), key, action, FROM_TARGET),
    state: (app, { key, action }) => isAt(app, everyFixture(app), key, action),
  },
  'fixture-attribute:<id>:<key>:value': {
    // The fixture is looked up anew on each input, so a mapping to an id that has left the show
    // works on an empty list.
    follow: (app, { id, key }, { value }) => move(app, oneFixture(app, id), key, value, FROM_TARGET),
    state: (app, { id, key }) => firstLevel(app, oneFixture(app, id), key),
  },
  'fixture-attribute:<id>:<key>:<action>': {
    press: (app, { id, key, action }) => act(app, oneFixture(app, id), key, action, FROM_TARGET),
    state: (app, { id, key, action }) => isAt(app, oneFixture(app, id), key, action),
  },
};
