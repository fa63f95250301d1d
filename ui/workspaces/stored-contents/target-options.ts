import type { Group } from '../../../domain/palettes/records';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { Fixture } from '../../../domain/patch/records';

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
