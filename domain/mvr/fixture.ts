import { createRecord } from '../core/maps';
import { childElements, type XmlElement } from '../core/xml';
import { findPlaceProblem, universeSize } from '../patch/addresses';
import type { DmxBreakPatch, Fixture } from '../records/patch';
import type { MvrScene } from '../records/scene';
import type { MvrFixture } from './records';
import { childText, parseKept } from './xml';

export function readMvrFixture(element: XmlElement, matrix: number[]): MvrFixture {
  const fixtureId = childText(element, 'FixtureID');
  const number = Number(childText(element, 'FixtureIDNumeric') ?? fixtureId);
  const [connection] = listed(element, 'Connections', 'Connection');
  const text = (name: string) => connection?.getAttribute(name) || undefined;
  return {
    name: element.getAttribute('name') || fixtureId || 'MVR Fixture',
    fixtureId,
    fixtureNumber: Number.isSafeInteger(number) && number > 0 ? number : undefined,
    gdtfSpec: childText(element, 'GDTFSpec'),
    gdtfMode: childText(element, 'GDTFMode'),
    colour: childText(element, 'Color'),
    ...readBreaks(element),
    positionId: childText(element, 'Position'),
    networkProtocol: readProtocol(listed(element, 'Protocols', 'Protocol')[0]?.getAttribute('type')),
    ...{ powerSourceId: text('toObject'), powerConnector: text('own'), powerCircuit: text('other') },
    matrix,
  };
}

/** The ID that the office has given a lamp, where that isn't a number: those are the desk's. */
export const wordedId = (fixtureId: string | undefined): string | undefined =>
  fixtureId && !/^\d+$/.test(fixtureId) ? fixtureId : undefined;

/** What a plan that a show has kept says of the show's lamps; nothing for one that it doesn't have. */
export function lampsOfPlan(plan: MvrScene | undefined): (fixture: Fixture) => MvrFixture | undefined {
  const nodes = new Map(plan?.nodes.map((node) => [node.id, node]));
  return ({ mvrUuid = '' }) => {
    const node = nodes.get(mvrUuid);
    const element = parseKept(node?.preservedXml);
    return node && element && readMvrFixture(element, node.matrix);
  };
}

/** The entries of a list, which some programs write without the list around it. */
const listed = (element: XmlElement, list: string, name: string) =>
  [...childElements(element, list), element].flatMap((parent) => childElements(parent, name));

const breakOf = (address: XmlElement) => Number(address.getAttribute('break')) || 0;

/** The DMX breaks of a lamp are counted from 0 or from 1, and one plan can have both. */
export function firstBreakOf(fixture: XmlElement): number {
  const breaks = listed(fixture, 'Addresses', 'Address').map(breakOf);
  return breaks.length > 0 ? Math.min(...breaks) : 0;
}

function readBreaks(fixture: XmlElement): Pick<MvrFixture, 'universe' | 'address' | 'dmxBreaks'> {
  const first = firstBreakOf(fixture);
  const places = new Map<number, ReturnType<typeof readAddress>>();
  for (const entry of listed(fixture, 'Addresses', 'Address')) {
    const dmxBreak = breakOf(entry) - first + 1;
    if (!places.has(dmxBreak)) places.set(dmxBreak, readAddress(entry.textContent ?? ''));
  }
  const further = [...places].flatMap(([dmxBreak, place]): [string, DmxBreakPatch][] => {
    const patch = dmxBreak > 1 && existingPlace(place);
    return patch ? [[`${dmxBreak}`, patch]] : [];
  });
  return { ...places.get(1), ...(further.length > 0 && { dmxBreaks: createRecord(further) }) };
}

/** A lamp that has no address is at 0.0 in some plans. */
export function existingPlace({ universe = 0, address = 0 }: Partial<DmxBreakPatch>): DmxBreakPatch | undefined {
  return findPlaceProblem({ universe, address }) ? undefined : { universe, address };
}

/** "2.17", or counted on over all universes. */
export function readAddress(text: string): Pick<MvrFixture, 'universe' | 'address'> {
  const pair = /^\s*(\d+)\.(\d+)\s*$/.exec(text);
  if (pair) return { universe: Number(pair[1]), address: Number(pair[2]) };
  const number = /^\s*\d+\s*$/.test(text) ? Number(text) : Number.NaN;
  if (!Number.isSafeInteger(number)) return {};
  return { universe: Math.floor((number - 1) / universeSize) + 1, address: ((number - 1) % universeSize) + 1 };
}

function readProtocol(type: string | null | undefined): MvrFixture['networkProtocol'] {
  const name = type?.trim().toLowerCase();
  if (!name) return undefined;
  return name === 'art-net' ? 'artnet' : name === 'sacn' ? 'sacn' : 'other';
}
