import { mapUnchanged } from '../core/identity';
import { plannedTypePrefix } from '../fixtures/built-in-types';
import { highestUniverse } from '../output/universes';
import { palettesWithFixtures } from '../palettes/automatic';
import { ChannelMap } from '../patch/addresses';
import { fieldsOfNewType } from '../patch/exchange-fixtures';
import { matchUniverses } from '../patch/patch-fixtures';
import { resolveShowPersonalities } from '../patch/used-types';
import type { Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { lampsOfPlan } from './fixture';
import { lookOfPlan } from './gels';
import { readPatch } from './place-fixtures';
import { findPlannedType } from './type-match';

/**
 * Lamps that came with a plan, but without their type, take it from the library once that has it. They hang already and are
 * set to the addresses of the plan: only those to which it gave none look for room. What they hold stays theirs, and they
 * join the palettes that their type can do.
 */
export function takePlannedTypes(show: Show, library: readonly Personality[]): Show {
  const lampOf = lampsOfPlan(show.mvrScene);
  const [taken, withoutAddress] = [new Set<Fixture>(), new Set<Fixture>()];
  const fixtures = mapUnchanged(show.fixtures, (fixture) => {
    const { personalityId, manufacturer, model, mode } = fixture;
    if (!personalityId.startsWith(plannedTypePrefix)) return fixture;
    const lamp = lampOf(fixture);
    const type = findPlannedType(lamp ?? { gdtfSpec: `${manufacturer}@${model}`, gdtfMode: mode }, library);
    if (!type) return fixture;
    const typed = { ...fixture, ...fieldsOfNewType(fixture, undefined, type), name: fixture.name };
    if (!typed.visualiserSettings?.gel) typed.visualiserSettings = lookOfPlan(typed, type, lamp?.colour);
    if (!lamp || !readPatch(lamp)) withoutAddress.add(typed);
    taken.add(typed);
    return typed;
  });
  if (fixtures === show.fixtures) return show;
  const addressed = fixtures.filter((fixture) => !withoutAddress.has(fixture));
  const channels = new ChannelMap(addressed, [...library, ...show.personalities]);
  for (const fixture of withoutAddress) Object.assign(fixture, channels.place(fixture, highestUniverse)?.position);
  const typed = { ...show, fixtures };
  matchUniverses(typed);
  const resolved = resolveShowPersonalities(typed, library);
  return { ...resolved, palettes: palettesWithFixtures(resolved, [...taken]) };
}
