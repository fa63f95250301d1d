import { memoised } from '../core/identity';
import { createId } from '../core/ids';
import { freeName } from '../core/text';
import { isSameMode, personalityIdentityKey } from '../fixtures/identity';
import type { Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { createPersonalityReference } from './used-types';

/** What reaches the lamp, and the keys under which shows hold it. */
const wiringOf = memoised(({ footprint, attributes, segments = [] }: Personality) => {
  const parts = [attributes, ...segments.map((segment) => segment.attributes)];
  const channels = parts.map((own) =>
    own.map(({ key, channel, fineChannel, fineChannels, homeValue, min, max, gdtf }) => {
      return [key, gdtf?.dmxBreak ?? 1, channel, fineChannels ?? [fineChannel], homeValue, min, max];
    }),
  );
  return JSON.stringify([footprint, channels]);
});

/**
 * Lamps keep the channels for which a show was made. Where the library has another version of a type that the show
 * carries, that of the show becomes a mode of its own: everybody knows types by their names, and would mix them up again.
 */
export function keepCarriedTypes(show: Show, library: readonly Personality[]): Show {
  const own = new Map<string, Personality>();
  for (const type of show.personalities) {
    const known = library.find(({ id }) => id === type.id) ?? library.find((other) => isSameMode(other, type));
    if (!known || wiringOf(known) === wiringOf(type)) continue;
    const modes = [...library, ...own.values()].filter(
      (other) => personalityIdentityKey(other) === personalityIdentityKey(type),
    );
    // Most shows are called as new ones are.
    const name = `${type.mode} (${show.name})`;
    const earlier = modes.find((other) => other.mode.startsWith(name) && wiringOf(other) === wiringOf(type));
    const mode = freeName(name, new Set(modes.map((other) => other.mode)), ' ');
    own.set(type.id, earlier ?? { ...type, id: createId('personality'), mode });
  }
  return own.size > 0 ? withTypes(show, own) : show;
}

/** The show with other types in the place of those with these ids. */
function withTypes(show: Show, types: ReadonlyMap<string, Personality>): Show {
  const refit = (fixture: Fixture): Fixture => {
    const type = types.get(fixture.personalityId);
    return type ? { ...fixture, personalityId: type.id, mode: type.mode } : fixture;
  };
  return {
    ...show,
    fixtures: show.fixtures.map(refit),
    fixtureExchanges: show.fixtureExchanges.map((exchange) => ({
      ...exchange,
      replacementPersonalityId: types.get(exchange.replacementPersonalityId)?.id ?? exchange.replacementPersonalityId,
      originalFixture: exchange.originalFixture && refit(exchange.originalFixture),
      originalFixtures: exchange.originalFixtures?.map(refit),
    })),
    personalities: show.personalities.map((type) => types.get(type.id) ?? type),
    personalityReferences: show.personalityReferences.map((reference) => {
      const type = types.get(reference.id);
      return type ? createPersonalityReference(type) : reference;
    }),
  };
}
