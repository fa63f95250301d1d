import { childElements, type XmlElement } from '../core/xml';
import { universeSize } from '../patch/addresses';
import type { Fixture } from '../records/patch';
import type { MvrScene } from '../records/scene';
import type { MvrFixture } from './records';
import { childText, parseKept } from './xml';

export function readMvrFixture(element: XmlElement, matrix: number[]): MvrFixture {
  const fixtureId = childText(element, 'FixtureID');
  const number = Number(childText(element, 'FixtureIDNumeric') ?? fixtureId);
  const connection = listed(element, 'Connections', 'Connection');
  const text = (name: string) => connection?.getAttribute(name) || undefined;
  return {
    name: element.getAttribute('name') || fixtureId || 'MVR Fixture',
    fixtureId,
    fixtureNumber: Number.isSafeInteger(number) && number > 0 ? number : undefined,
    gdtfSpec: childText(element, 'GDTFSpec'),
    gdtfMode: childText(element, 'GDTFMode'),
    ...readAddress(listed(element, 'Addresses', 'Address')?.textContent ?? ''),
    positionId: childText(element, 'Position'),
    networkProtocol: readProtocol(listed(element, 'Protocols', 'Protocol')?.getAttribute('type')),
    ...{ powerSourceId: text('toObject'), powerConnector: text('own'), powerCircuit: text('other') },
    matrix,
  };
}

/** What a plan that a show has kept says of the show's lamps; nothing for one that it doesn't have. */
export function lampsOfPlan(plan: MvrScene | undefined): (fixture: Fixture) => MvrFixture | undefined {
  const nodes = new Map(plan?.nodes.map((node) => [node.id, node]));
  return ({ mvrUuid = '' }) => {
    const node = nodes.get(mvrUuid);
    const element = parseKept(node?.preservedXml);
    return node && element && readMvrFixture(element, node.matrix);
  };
}

/** The first entry of a list, which some programs write without the list around it. */
const listed = (element: XmlElement, list: string, name: string) =>
  [...childElements(element, list), element].flatMap((parent) => childElements(parent, name))[0];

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
