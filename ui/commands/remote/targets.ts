import { rgbToCmyPercent } from '../../../domain/core/colour';
import { createRecord } from '../../../domain/core/maps';
import { isFiniteNumber } from '../../../domain/core/numbers';
import { asText } from '../../../domain/core/read';
import { allPersonalityAttributes, zeroWhiteAmberUv } from '../../../domain/patch/attribute-targets';
import type { Fixture } from '../../../domain/patch/records';
import {
  attributeTargets,
  levelAttributeValues,
  shiftAttributeValues,
} from '../../../domain/programmer/attribute-values';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { ValueChange } from '../../../domain/programmer/values';
import { byId, fixturePersonality } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { setProgrammerValues } from '../programmer/values';
import { levelOf } from './handler';

const EDIT = { label: 'Mavrin attribute change' };

/** The fixtures that a phone names; else the highlighted one, else those that are selected. */
export function remoteTargetFixtures(app: App, fixtureIds: unknown): readonly Fixture[] {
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

/** Lamps that mix their colours from filters get the same colour the other way round. */
export function applyMavrinColour(app: App, fixtureIds: unknown, red: number, green: number, blue: number): void {
  const { show } = app.show.getState();
  const fixtures = remoteTargetFixtures(app, fixtureIds);
  const levels = new Map<string, number>();
  for (const type of new Set(fixtures.map((fixture) => fixturePersonality(show, fixture)))) {
    const attributes = allPersonalityAttributes(type);
    const has = (...keys: string[]) => keys.every((key) => attributes.some((attribute) => attribute.key === key));
    let colour: Record<string, number> | undefined;
    if (has('red', 'green', 'blue')) colour = { red, green, blue };
    else if (has('cyan', 'magenta', 'yellow')) colour = rgbToCmyPercent(red, green, blue);
    if (!colour) continue;
    for (const [key, level] of Object.entries(zeroWhiteAmberUv(attributes, colour))) {
      if (!levels.has(key)) levels.set(key, level);
    }
  }
  const changes = [...levels].flatMap(([key, level]) => shifted(app, fixtures, key, level));
  setProgrammerValues(app, changes, { label: 'Mavrin colour picker' });
}
