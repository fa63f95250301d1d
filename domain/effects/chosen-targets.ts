// The targets of an effect while an operator chooses them: whole fixtures and single cells, in the order of the effect.

import { lampCells } from '../fixtures/lasers';
import type { EffectInstance } from '../records/effects';
import type { Group } from '../records/palettes';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { baseFixtureId, fixturePersonality, targetFixture, targetGroup } from '../show/show-index';

type Targets = readonly string[];

export function cellTargets(show: Show, fixture: Fixture): string[] {
  return lampCells(fixturePersonality(show, fixture)).map(({ id }) => `${fixture.id}.${id}`);
}

/** Those whose fixture and cell are in the show. */
export function presentTargets(show: Show, targets: Targets): string[] {
  return targets.filter((target) => {
    const fixture = targetFixture(show, target);
    return fixture && (target === fixture.id || cellTargets(show, fixture).includes(target));
  });
}

/** What an effect runs on, with its groups taken apart. */
export function chosenTargets(show: Show, { fixtureIds, fixtureOrderMode }: EffectInstance): string[] {
  const targets = fixtureIds.flatMap((target) => targetGroup(show, target)?.fixtureIds ?? target);
  const distinct = presentTargets(show, [...new Set(targets)]);
  return fixtureOrderMode === 'custom' ? distinct : sortByNumber(show, distinct);
}

export function sortByNumber(show: Show, targets: Targets): string[] {
  const numberOf = (target: string) => targetFixture(show, target)?.fixtureNumber ?? Number.MAX_SAFE_INTEGER;
  return targets.toSorted((a, b) => numberOf(a) - numberOf(b));
}

/** By itself, with its whole fixture, or with every one of its cells. */
export function isChosen(show: Show, chosen: ReadonlySet<string>, target: string): boolean {
  const fixture = targetFixture(show, target);
  if (!fixture) return false;
  if (chosen.has(target) || chosen.has(fixture.id)) return true;
  const cells = target === fixture.id ? cellTargets(show, fixture) : [];
  return cells.length > 0 && cells.every((cell) => chosen.has(cell));
}

const without = (targets: Targets, fixtureId: string) =>
  targets.filter((target) => baseFixtureId(target) !== fixtureId);

export function chooseFixture(targets: Targets, fixtureId: string, on: boolean): string[] {
  const others = without(targets, fixtureId);
  return on ? [...others, fixtureId] : others;
}

export function chooseCell(show: Show, targets: Targets, fixture: Fixture, cell: string, on: boolean): string[] {
  const held = new Set(targets);
  const left = cellTargets(show, fixture).filter((own) => (own === cell ? on : held.has(own) || held.has(fixture.id)));
  return [...without(targets, fixture.id), ...left];
}

/** Takes the members of a group in, in its order, or out; whatever stays keeps its place. */
export function chooseGroup(show: Show, targets: Targets, group: Pick<Group, 'fixtureIds'>, on: boolean): string[] {
  const members = presentTargets(show, group.fixtureIds);
  if (!on) return withoutMembers(show, targets, new Set(members));
  let chosen = [...targets];
  for (const member of members) {
    if (member === baseFixtureId(member)) chosen = chooseFixture(chosen, member, true);
    else if (!isChosen(show, new Set(chosen), member)) chosen.push(member);
  }
  return chosen;
}

/** Of a fixture that the group has only in part, the other cells stay. */
function withoutMembers(show: Show, targets: Targets, members: ReadonlySet<string>): string[] {
  return targets.flatMap((target) => {
    if (members.has(target) || members.has(baseFixtureId(target))) return [];
    const fixture = targetFixture(show, target);
    const cells = fixture?.id === target ? cellTargets(show, fixture) : [];
    return cells.some((cell) => members.has(cell)) ? cells.filter((cell) => !members.has(cell)) : target;
  });
}

export function fixturesOf(targets: Targets): string[] {
  return [...new Set(targets.map(baseFixtureId))];
}

/** Puts a fixture, with all that is chosen of it, before or behind its neighbour. */
export function moveFixture(targets: Targets, fixtureId: string, step: -1 | 1): string[] {
  const order = fixturesOf(targets);
  const place = order.indexOf(fixtureId);
  const neighbour = order[place + step];
  if (place < 0 || neighbour === undefined) return [...targets];
  order[place] = neighbour;
  order[place + step] = fixtureId;
  return order.flatMap((id) => targets.filter((target) => baseFixtureId(target) === id));
}
