/*
 * Turns groups and fixtures into select options, with a prefix in the value that keeps a group and
 * a fixture with the same id apart.
 */
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { Group } from '../../../domain/records/palettes';
import type { Fixture } from '../../../domain/records/patch';

export const groupOption = ({ id, number, name }: Group) => ({
  value: `group:${id}`,
  label: `Group ${number}: ${name}`,
  group: 'Groups',
});

export const fixtureOption = (fixture: Fixture) => ({
  value: `fixture:${fixture.id}`,
  label: fixtureDisplayLabel(fixture),
  group: 'Fixtures',
});
