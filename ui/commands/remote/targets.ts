import { createRecord } from '../../../domain/core/maps';
import { isFiniteNumber } from '../../../domain/core/numbers';
import { asText } from '../../../domain/core/read';
import {
  attributeTargets,
  colourAttributeValues,
  levelAttributeValues,
  shiftAttributeValues,
} from '../../../domain/programmer/attribute-values';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { ValueChange } from '../../../domain/programmer/values';
import type { Fixture } from '../../../domain/records/patch';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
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

export function applyMavrinColour(app: App, fixtureIds: unknown, red: number, green: number, blue: number): void {
  const fixtures = remoteTargetFixtures(app, fixtureIds);
  const { values } = app.programmer.getState().live;
  const changes = colourAttributeValues(app.show.getState().show, fixtures, values, { red, green, blue });
  setProgrammerValues(app, changes, { label: 'Mavrin colour picker' });
}
