import { createRecord } from '../../../domain/core/maps';
import { isFiniteNumber } from '../../../domain/core/numbers';
import { asText, type Fields } from '../../../domain/core/read';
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
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../programmer/latest-output';
import { setProgrammerValues } from '../programmer/values';
import { levelOf } from './handler';

const EDIT = { label: 'Mavrin attribute change' };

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
  setProgrammerValues(app, changes, EDIT);
}

/** All move by the same amount, unless their offsets are not to be kept. */
export function setRemoteAttributeValue(
  app: App,
  fixtureIds: unknown,
  attribute: string,
  fraction: unknown,
  preserveOffsets = true,
): void {
  if (!isFiniteNumber(fraction)) return;
  const level = levelOf(fraction);
  if (!preserveOffsets) setRemoteAttributeValues(app, fixtureIds, createRecord([[attribute, level]]));
  else setProgrammerValues(app, shifted(app, remoteTargetFixtures(app, fixtureIds), attribute, level), EDIT);
}

function shifted(app: App, fixtures: readonly Fixture[], key: string, level: number): ValueChange[] {
  const { show } = app.show.getState();
  const { values } = app.programmer.getState().live;
  return shiftAttributeValues(values, attributeTargets(show, fixtures, key), level);
}

/** Pan and tilt go on from where the lamps point, also when a cue has put them there. */
export function moveRemotePosition(app: App, fixtureIds: unknown, { pan, tilt }: Fields): void {
  const { show } = app.show.getState();
  const fixtures = remoteTargetFixtures(app, fixtureIds);
  for (const [key, fraction] of Object.entries({ pan, tilt })) {
    if (!isFiniteNumber(fraction)) continue;
    const { values } = app.programmer.getState().live;
    const targets = fromWhereTheyPoint(app, attributeTargets(show, fixtures, key));
    setProgrammerValues(app, shiftAttributeValues(values, targets, levelOf(fraction)), EDIT);
  }
}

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
  setProgrammerValues(app, changes, { label: 'Mavrin colour picker' });
}
