import { createRecord, groupBy } from '../../../domain/core/maps';
import { isFiniteNumber } from '../../../domain/core/numbers';
import { asObject, asText, type Fields } from '../../../domain/core/read';
import { counted } from '../../../domain/core/text';
import { colourOfType } from '../../../domain/palettes/presets';
import { placeAttributeValues } from '../../../domain/palettes/same-place';
import {
  type AttributeTargets,
  attributeLevels,
  attributeTargets,
  colourAttributeValues,
  levelAttributeValues,
} from '../../../domain/programmer/attribute-values';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { ValueChange } from '../../../domain/programmer/values';
import type { Fixture } from '../../../domain/records/patch';
import type { Show } from '../../../domain/records/show';
import { baseFixtureId, byId, fixturePersonality } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { moveTogether, presentOf } from '../programmer/present';
import { setProgrammerValues } from '../programmer/values';
import { levelOf } from './handler';
import { distanceTo, type Finger, recordStroke, strokeOf } from './strokes';

const CHANGE = 'Mavrin attribute change';

/** The fixtures that a phone names; else the highlighted one, else those that are selected. */
function remoteTargetFixtures(app: App, fixtureIds: unknown): readonly Fixture[] {
  const { show } = app.show.getState();
  const fixtures = byId(show.fixtures);
  if (!Array.isArray(fixtureIds) || fixtureIds.length === 0) return attributeFixtures(app);
  return [...new Set(fixtureIds.map(asText))].flatMap((id) => fixtures.get(id) ?? []);
}

/** Those whose attributes the desk edits now. */
export function attributeFixtures(app: App): readonly Fixture[] {
  const { show } = app.show.getState();
  const { highlightedFixtureId } = app.programmer.getState();
  if (highlightedFixtureId === null) return selectedFixturesInOrder(show);
  return show.fixtures.filter(({ id }) => id === highlightedFixtureId);
}

/** Gives all of them these levels, each where it has the attribute. */
function setRemoteAttributeValues(app: App, fixtureIds: unknown, values: Readonly<Record<string, number>>): void {
  const { show } = app.show.getState();
  const changes = exactValues(show, remoteTargetFixtures(app, fixtureIds), values);
  setProgrammerValues(app, changes, { label: labelOf(app, CHANGE, changes) });
}

const exactValues = (show: Show, fixtures: readonly Fixture[], values: Readonly<Record<string, number>>) =>
  Object.entries(values).flatMap(([key, level]) => levelAttributeValues(attributeTargets(show, fixtures, key), level));

/** All move by the same amount, unless their offsets are not to be kept. */
export function setRemoteAttributeValue(
  app: App,
  fixtureIds: unknown,
  attribute: string,
  fraction: unknown,
  preserveOffsets = true,
  finger: Finger = {},
): void {
  if (!isFiniteNumber(fraction)) return;
  if (!preserveOffsets) {
    setRemoteAttributeValues(app, fixtureIds, createRecord([[attribute, levelOf(fraction)]]));
    return;
  }
  const targets = attributeTargets(app.show.getState().show, remoteTargetFixtures(app, fixtureIds), attribute);
  move(app, [{ key: attribute, targets, to: levelOf(fraction), from: finger.from }], finger);
}

/** Presses a key that the first of them has for that value. */
export function chooseRemoteAttribute(app: App, fixtureIds: unknown, attribute: string, fraction: unknown): void {
  if (!isFiniteNumber(fraction)) return;
  const targets = attributeTargets(app.show.getState().show, remoteTargetFixtures(app, fixtureIds), attribute);
  const changes = placeAttributeValues(targets, levelOf(fraction));
  setProgrammerValues(app, changes, { label: labelOf(app, CHANGE, changes) });
}

export function moveRemotePosition(app: App, fixtureIds: unknown, position: Fields, finger: Finger = {}): void {
  const { show } = app.show.getState();
  const fixtures = remoteTargetFixtures(app, fixtureIds);
  const from = asObject(finger.from);
  const moves = ['pan', 'tilt'].flatMap((key) => {
    const fraction = position[key];
    if (!isFiniteNumber(fraction)) return [];
    return [{ key, targets: attributeTargets(show, fixtures, key), to: fraction * 100, from: from[key] }];
  });
  move(app, moves, finger);
}

interface Move {
  key: string;
  targets: AttributeTargets[];
  /** A finger on the pad goes on beyond the end of the first lamp, for the others. */
  to: number;
  /** A fraction. */
  from: unknown;
}

function move(app: App, moves: readonly Move[], finger: Finger): void {
  const before = presentOf(app);
  const stroke = strokeOf(app, finger);
  const changes = moves.flatMap(({ key, targets, to, from }) => {
    const [present] = attributeLevels(before, targets.slice(0, 1));
    const apart = stroke && present !== undefined ? distanceTo(present, key, stroke, from) : 0;
    const last = stroke?.led.get(key);
    const moved = moveTogether(app, key, targets, to + apart, last && last.finger + apart);
    if (moved[0]) stroke?.led.set(key, { finger: to, to: moved[0].value, apart });
    return moved;
  });
  if (changes.length === 0) return;
  const label = labelOf(app, CHANGE, changes);
  setProgrammerValues(app, changes, stroke ? recordStroke(app, stroke, label) : { label });
}

/** Whoever undoes it at the desk has not seen which lamps the phone has moved. */
function labelOf(app: App, what: string, changes: readonly ValueChange[]): string {
  const fixtures = byId(app.show.getState().show.fixtures);
  const ids = new Set(changes.map(({ fixtureId }) => baseFixtureId(fixtureId)));
  return `${what} on ${nameFixtures([...ids].flatMap((id) => fixtures.get(id) ?? []))}`;
}

export const nameFixtures = (fixtures: readonly Fixture[]): string =>
  fixtures.length === 1 ? `fixture ${fixtures[0]?.fixtureNumber}` : counted(fixtures.length, 'fixture');

export function applyMavrinColour(app: App, fixtureIds: unknown, red: number, green: number, blue: number): void {
  const fixtures = remoteTargetFixtures(app, fixtureIds);
  const changes = colourAttributeValues(presentOf(app), fixtures, { red, green, blue });
  setProgrammerValues(app, changes, { label: labelOf(app, 'Mavrin colour picker', changes) });
}

const lightsOn = { red: 100, green: 100, blue: 100, white: 100 };
const openLevels = Object.entries({ ...lightsOn, amber: 0, uv: 0, cyan: 0, magenta: 0, yellow: 0 });

/** All lights that make white shine together. Wheels let it through, or make it where the lamp mixes nothing. */
export function openWhite(app: App, { fixtureIds }: Fields): void {
  const { show } = app.show.getState();
  const types = groupBy(remoteTargetFixtures(app, fixtureIds), (fixture) => fixturePersonality(show, fixture));
  const changes = [...types].flatMap(([type, fixtures]) => {
    const made = colourOfType(type, { name: 'White', ...lightsOn });
    const own = made.map(({ attribute, value }) => [attribute, value] as const);
    return exactValues(show, fixtures, createRecord([...own, ...openLevels]));
  });
  setProgrammerValues(app, changes, { label: labelOf(app, CHANGE, changes) });
}
