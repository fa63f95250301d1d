import { createRecord } from '../../../domain/core/maps';
import { isFiniteNumber } from '../../../domain/core/numbers';
import { asObject, asText, type Fields } from '../../../domain/core/read';
import { counted } from '../../../domain/core/text';
import {
  type AttributeTargets,
  attributeLevels,
  attributeTargets,
  colourAttributeValues,
  levelAttributeValues,
  shiftAttributeValues,
} from '../../../domain/programmer/attribute-values';
import { readLiveAttributeValue } from '../../../domain/programmer/live-values';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { ValueChange } from '../../../domain/programmer/values';
import type { PositionValues } from '../../../domain/records/light';
import type { Fixture } from '../../../domain/records/patch';
import { baseFixtureId, byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../programmer/latest-output';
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
export function setRemoteAttributeValues(
  app: App,
  fixtureIds: unknown,
  values: Readonly<Record<string, number>>,
): void {
  const { show } = app.show.getState();
  const fixtures = remoteTargetFixtures(app, fixtureIds);
  const changes = Object.entries(values).flatMap(([key, level]) =>
    levelAttributeValues(attributeTargets(show, fixtures, key), level),
  );
  setProgrammerValues(app, changes, { label: labelOf(app, CHANGE, changes) });
}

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
  move(app, [{ key: attribute, targets, to: fraction, from: finger.from }], finger);
}

/** Pan and tilt go on from where the lamps point, also when a cue has put them there. */
export function moveRemotePosition(app: App, fixtureIds: unknown, position: Fields, finger: Finger = {}): void {
  const { show } = app.show.getState();
  const fixtures = remoteTargetFixtures(app, fixtureIds);
  const from = asObject(finger.from);
  const moves = ['pan', 'tilt'].flatMap((key) => {
    if (!isFiniteNumber(position[key])) return [];
    const targets = fromWhereTheyPoint(app, attributeTargets(show, fixtures, key));
    return [{ key, targets, to: position[key], from: from[key] }];
  });
  move(app, moves, finger);
}

interface Move {
  key: string;
  targets: AttributeTargets[];
  /** Fractions. */
  to: unknown;
  from: unknown;
}

function move(app: App, moves: readonly Move[], finger: Finger): void {
  const { values } = app.programmer.getState().live;
  const stroke = strokeOf(app, finger);
  const changes = moves.flatMap(({ key, targets, to, from }) => {
    const [present] = attributeLevels(values, targets);
    const apart = stroke && present !== undefined ? distanceTo(present, key, stroke, from) : 0;
    const moved = shiftAttributeValues(values, targets, levelOf(to) + apart);
    if (moved[0]) stroke?.led.set(key, { to: moved[0].value, apart });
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

/** Where the first of them points. */
export function positionOf(app: App, fixtures: readonly Fixture[]): PositionValues {
  const { show } = app.show.getState();
  const { values } = app.programmer.getState().live;
  const [pan, tilt] = ['pan', 'tilt'].map((key) => {
    const first = attributeTargets(show, fixtures, key).slice(0, 1);
    return attributeLevels(values, fromWhereTheyPoint(app, first))[0];
  });
  return { pan, tilt };
}

/** What nobody holds is at home for the programmer. Here its home is where it stands. */
function fromWhereTheyPoint(app: App, targets: readonly AttributeTargets[]): AttributeTargets[] {
  const { show } = app.show.getState();
  const output = latestOutput(app, { preview: true });
  return targets.flatMap(({ fixture, attribute, targetIds }) =>
    targetIds.map((id) => {
      const homeValue = readLiveAttributeValue(show, fixture, id, attribute.key, output);
      return { fixture, attribute: { ...attribute, homeValue }, targetIds: [id] };
    }),
  );
}

export function applyMavrinColour(app: App, fixtureIds: unknown, red: number, green: number, blue: number): void {
  const fixtures = remoteTargetFixtures(app, fixtureIds);
  const { values } = app.programmer.getState().live;
  const changes = colourAttributeValues(app.show.getState().show, fixtures, values, { red, green, blue });
  setProgrammerValues(app, changes, { label: labelOf(app, 'Mavrin colour picker', changes) });
}
