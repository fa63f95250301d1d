import { createId, currentIsoTime } from '../core/ids';
import { groupBy } from '../core/maps';
import { clampInteger } from '../core/numbers';
import { counted, normaliseIdentityText } from '../core/text';
import { breakFootprints } from '../fixtures/break-address';
import { applyPersonalityPower, applyPowerDefaults } from '../fixtures/personality-power';
import { highestUniverse } from '../output/universes';
import type { Personality } from '../records/fixture-types';
import type { Fixture, FixtureExchange } from '../records/patch';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import type { ShowEdit } from '../show/show-edit';
import { byId } from '../show/show-index';
import { ChannelMap, describeMovedOn, highestOf, summariseMovedOn, universeSize } from './addresses';
import { exchangeReplacementIds } from './exchange';
import { fixtureTypeColour, shortModelName } from './fixture-types';
import { turnsOfOriginals } from './mount-replacements';
import { matchUniverses, nextFreeNumber } from './patch-fixtures';
import { remapFixtureReferences } from './remap-references';
import {
  changeProgrammerValues,
  changeStoredValues,
  createValueTransfer,
  markConversion,
  spreadItem,
} from './transfer-values';
import { promisedMappings } from './value-conversion';

/** An exchange also takes what the programmer holds to the other fixtures. */
export type ExchangeEdit = ShowEdit & {
  changeProgrammer?: (programmer: Programmer) => Programmer;
};

export interface ExchangeRequest {
  fixtureIds: readonly string[];
  /** The type of the replacements. */
  personality: Personality;
  mode: 'temporary' | 'permanent';
  /** As many as there are fixtures to replace, unless told otherwise. */
  count?: number;
  /** Fields of the replacements, by the id of the fixture that they are built from. */
  overrides?: ReadonlyMap<string, Partial<Fixture>>;
}

/**
 * Fixtures of another type take the places of patched ones, with everything that is recorded for them. After a temporary
 * exchange the originals can be put back; after a permanent one the replacements carry their ids.
 */
export function exchangeFixtures(show: Show, request: ExchangeRequest): ExchangeEdit {
  const { personality, mode } = request;
  const isTemporary = mode === 'temporary';
  const wanted = new Set(request.fixtureIds);
  const originals = show.fixtures.filter((fixture) => wanted.has(fixture.id)).sort(byNumber);
  if (originals.length === 0) return {};
  if (personality.footprint > universeSize) {
    return { status: `${personality.model} cannot be exchanged because its footprint exceeds one universe` };
  }
  const onExchange = new Set(show.fixtureExchanges.flatMap(exchangeReplacementIds));
  if (originals.some((fixture) => onExchange.has(fixture.id))) {
    const next = isTemporary ? 'exchanging these fixtures' : 'permanently replacing these fixtures';
    return { status: `Put back the active temporary exchange before ${next}` };
  }

  const personalities = [personality, ...show.personalities.filter((entry) => entry.id !== personality.id)];
  const others = show.fixtures.filter((fixture) => !wanted.has(fixture.id));
  const replacements = buildReplacements(show, originals, others, request);
  const furthest = Math.max(show.dmxUniverseCount || 1, highestOf(show.dmxUniverses, originals));
  const needed = replacements.length * breakFootprints(personality).length;
  const lastUniverse = Math.min(highestUniverse, furthest + needed + 1);
  const channels = new ChannelMap(others, personalities);
  const movedOn: string[] = [];
  for (const [index, replacement] of replacements.entries()) {
    const placed = channels.place(replacement, lastUniverse);
    if (!placed) {
      const number = spreadItem(originals, index, replacements.length)?.fixtureNumber;
      return { status: `No patch space is available for replacement fixture ${number}` };
    }
    const wanted = { universe: replacement.universe, address: replacement.address };
    Object.assign(replacement, placed.position);
    movedOn.push(...describeMovedOn(wanted, replacement));
  }
  const notes =
    replacements.length === originals.length ? [summariseMovedOn(movedOn), noteNames(originals, replacements)] : [];

  const types = byId(show.personalities);
  const mappings = [...groupBy(originals, ({ personalityId }) => types.get(personalityId))].flatMap(([type, same]) => {
    const own = type ? promisedMappings(type, personality).mappings : [];
    return same.flatMap(() => own);
  });
  const transfer = createValueTransfer(originals, replacements, personalities, isTemporary);
  const verb = isTemporary ? 'Temporarily exchanged' : 'Permanently replaced';
  const replaced = `${originals.length} fixture(s) with ${replacements.length} ${personality.model} fixture(s)`;
  return {
    undoLabel: `Exchange ${counted(originals.length, 'fixture')}`,
    // The lamps hang already: what has to be done about them comes first.
    status: [...notes, `${verb} ${replaced}; ${mappings.length} attribute mapping(s) applied`]
      .filter(Boolean)
      .join('. '),
    changeProgrammer: (programmer) => changeProgrammerValues(programmer, transfer),
    apply(draft) {
      if (!types.has(personality.id)) draft.personalities.push(personality);
      changeStoredValues(draft, transfer);
      replaceFixtures(draft, originals, replacements);
      if (!isTemporary) return;
      const conversionMark = markConversion(originals, personality.id, personalities);
      draft.fixtureExchanges.push({
        ...recordExchange(originals, replacements, personality, mappings, conversionMark),
        originalTurns: turnsOfOriginals(show, originals, personality),
      });
    },
  };
}

function byNumber(a: Fixture, b: Fixture): number {
  return a.fixtureNumber - b.fixtureNumber;
}

/** However many fixtures there are, each one can have its own replacement. */
export function mostReplacements(originals: number): number {
  return Math.max(universeSize, originals);
}

function buildReplacements(
  show: Show,
  originals: readonly Fixture[],
  others: readonly Fixture[],
  request: ExchangeRequest,
) {
  const { personality, mode, overrides } = request;
  const count = clampInteger(request.count, originals.length, 1, mostReplacements(originals.length));
  const isOneForOne = count === originals.length;
  const takenNumbers = new Set(others.map((fixture) => fixture.fixtureNumber));
  // One for one, lamps can keep their names.
  const takenNames = new Set((isOneForOne ? show.fixtures : others).map(({ name }) => normaliseIdentityText(name)));
  const types = byId(show.personalities);
  let nextNumber = originals[0]?.fixtureNumber ?? 1;
  return Array.from({ length: count }, (_, index): Fixture => {
    const source = spreadItem(originals, index, count) as Fixture;
    const counterpart = isOneForOne ? originals[index] : undefined;
    const override = overrides?.get(source.id);
    const wantedNumber = override?.fixtureNumber ?? counterpart?.fixtureNumber;
    const fixtureNumber = nextFreeNumber(takenNumbers, clampInteger(wantedNumber, nextNumber));
    takenNumbers.add(fixtureNumber);
    nextNumber = Math.max(nextNumber, fixtureNumber + 1);
    const keptName = override?.name || counterpart?.name;
    const wantedName = keptName
      ? nameAfterExchange(keptName, source.model, personality.model)
      : `${shortModelName(personality.model)} ${fixtureNumber}`;
    const name = wantedName === keptName ? keptName : freeName(wantedName, personality.model, takenNames);
    takenNames.add(normaliseIdentityText(name));
    const replacement: Fixture = {
      ...source,
      ...override,
      id: (mode === 'permanent' && originals[index]?.id) || createId('fixture'),
      fixtureNumber,
      universe: clampInteger(override?.universe, source.universe, 1, highestUniverse),
      address: clampInteger(override?.address, source.address, 1, universeSize),
      ...fieldsOfNewType(source, types.get(source.personalityId), personality),
      name,
    };
    return replacePower(replacement, source, personality, show);
  });
}

/** What a lamp says of itself that becomes one of another type, without what is up to its place in the rig. */
export function fieldsOfNewType(fixture: Fixture, own: Personality | undefined, type: Personality) {
  const former = own ?? { ...fixture, colour: '' };
  return {
    personalityId: type.id,
    manufacturer: type.manufacturer,
    model: type.model,
    mode: type.mode,
    typeIcon: type.icon,
    name: nameAfterExchange(fixture.name, fixture.model, type.model),
    // Sheets and lists would show it as a lamp of its former type. A colour that somebody chose stays.
    typeColour: [undefined, '', former.colour, fixtureTypeColour(former)].includes(fixture.typeColour)
      ? fixtureTypeColour(type)
      : fixture.typeColour,
    selectedSegmentIds: fixture.selected ? (type.segments ?? []).map(({ id }) => id) : [],
  };
}

/** It draws what its own type draws. Only what the operator had entered for the original stays. */
function replacePower(replacement: Fixture, source: Fixture, personality: Personality, show: Show): Fixture {
  const type = show.personalities.find(({ id }) => id === source.personalityId);
  const voltage = show.powerSources.find(({ id }) => id === source.powerSourceId)?.voltage;
  const usual = type ? [undefined, voltage].map((supply) => applyPersonalityPower({ ...source }, type, supply)) : [];
  for (const field of ['powerConnector', 'powerLoadAmps'] as const) {
    if (usual.some((power) => power[field] === replacement[field])) replacement[field] = undefined;
  }
  return applyPowerDefaults(replacement, personality, voltage);
}

/** Plans write "Profile 19" where the type is called "Profile_19". */
const spaced = (name: string) => name.replace(/[_-]/g, ' ').toLowerCase();

/**
 * A name that says the former model and at most a number says the new one: on paper it stands beside the lamp. A number
 * that belongs to the model goes with it.
 */
function nameAfterExchange(name: string, former: string, model: string): string {
  if (former === model) return name;
  const [said, type] = [spaced(name), spaced(former)];
  const rest = name.slice(former.length);
  if (said.startsWith(type) && /^( \d+)?$/.test(rest)) return model + rest;
  // Makers put the name of a series before it. A single word in it may just as well be what the lamp is there for.
  const isPart = said.includes(' ') && `${type} `.includes(` ${said} `);
  if (isPart || type.startsWith(`${said} `)) return model;
  const called = name.replace(/ \d+$/, '');
  const isOfModel = called === shortModelName(former) || type.startsWith(`${spaced(called)} `);
  return isOfModel ? shortModelName(model) + name.slice(called.length) : name;
}

/** Its number counts on while another lamp is called so. A bare model is what plans call all lamps of it. */
function freeName(wanted: string, model: string, taken: ReadonlySet<string>): string {
  const [, stem, number] = /^(.+) (\d+)$/.exec(wanted) ?? [];
  if (!stem || wanted === model || !taken.has(normaliseIdentityText(wanted))) return wanted;
  const words = normaliseIdentityText(stem);
  let free = Number(number);
  while (taken.has(`${words} ${free}`)) free++;
  return `${stem} ${free}`;
}

/** They keep other names, and sheets would call a lamp by the type that it no longer is. */
function noteNames(originals: readonly Fixture[], replacements: readonly Fixture[]): string | undefined {
  const misled = replacements.filter(({ name, model }, index) => {
    const former = originals[index]?.model ?? model;
    const short = shortModelName(former);
    return former !== model && name.includes(short === shortModelName(model) ? former : short);
  });
  if (misled.length > 1) return `${misled.length} fixtures keep the name of their former type`;
  return misled[0] && `Still called ${misled[0].name}`;
}

function recordExchange(
  originals: readonly Fixture[],
  replacements: readonly Fixture[],
  personality: Personality,
  mappings: ReturnType<typeof promisedMappings>['mappings'],
  conversionMark: number,
): FixtureExchange {
  const pairs = new Map(mappings.map((mapping) => [JSON.stringify([mapping.sourceKey, mapping.targetKey]), mapping]));
  return {
    id: createId('fixture-exchange'),
    fixtureId: replacements[0]?.id,
    replacementFixtureIds: replacements.map((fixture) => fixture.id),
    mode: 'temporary',
    originalFixture: originals[0],
    originalFixtures: [...originals],
    replacementPersonalityId: personality.id,
    attributeMappings: [...pairs.values()].map(({ sourceKey, targetKey, confidence }) => ({
      sourceKey,
      targetKey,
      confidence,
    })),
    conversionMark,
    createdAt: currentIsoTime(),
  };
}

/** The new fixtures take the places of the old ones in the patch, the selection and all lists. Changes the show. */
export function replaceFixtures(show: Show, leaving: readonly Fixture[], joining: readonly Fixture[]): void {
  remapFixtureReferences(show, leaving, joining);
  const gone = new Set(leaving.map((fixture) => fixture.id));
  show.fixtures = [...show.fixtures.filter((fixture) => !gone.has(fixture.id)), ...joining].sort(byNumber);
  const selected = joining.filter((fixture) => fixture.selected).map((fixture) => fixture.id);
  show.fixtureSelectionOrder = [...show.fixtureSelectionOrder.filter((id) => !gone.has(id)), ...selected];
  matchUniverses(show);
}
