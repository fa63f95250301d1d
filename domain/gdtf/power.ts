import { childElements, descendantElements, type XmlElement } from '../core/xml';
import type { GdtfPower } from '../records/gdtf';
import { descendantsWithin, readPositive, readText } from './xml-values';

/** By the connector's type without blanks, underscores and hyphens. */
const connectorNames: ReadonlyMap<string, string> = new Map([
  ['nac3fca', 'PowerCON (blue)'],
  ['nac3fcb', 'PowerCON (grey)'],
  ['powercontrue1', 'powerCON TRUE1'],
  ['powercontrue1top', 'powerCON TRUE1 TOP'],
  ['16acee2p', 'CEE 16A (blue)'],
  ['16acee2p110', 'CEE 16A (yellow)'],
  ['16acee', 'CEE 16A'],
  ['32acee2p', 'CEE 32A (blue)'],
  ['32acee2p110', 'CEE 32A (yellow)'],
  ['32acee', 'CEE 32A'],
  ['63acee', 'CEE 63A'],
  ['125acee', 'CEE 125A'],
  ['socapex16', 'Socapex 16-pin'],
  ['socapex7', 'Socapex 7-pin'],
  ['socapex9', 'Socapex 9-pin'],
]);

/** The name that people know the connector by; one that is not known keeps its own. */
function connectorDisplayName(type: string): string | undefined {
  const text = type.trim();
  return connectorNames.get(text.toLowerCase().replace(/[\s_-]/g, '')) ?? (text || undefined);
}

/** In kilograms. */
export function readWeight(fixtureType: XmlElement): number | undefined {
  const [weight] = descendantsWithin(fixtureType, 'PhysicalDescriptions', 'Weight');
  return weight && readPositive(weight, 'Value');
}

/** Newer files describe the wiring, older ones only a connector and a figure, and some no more than their lamps. */
export function readGdtfPower(fixtureType: XmlElement): GdtfPower | undefined {
  const beamWatts = readBeamPower(fixtureType) || undefined;
  return (
    readWiring(fixtureType, beamWatts) ??
    readOlderForm(fixtureType, beamWatts) ??
    (beamWatts ? { electricalPayloadWatts: beamWatts, source: 'beam' } : undefined)
  );
}

const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0);
/** Watts that programs write for each light source of which nobody has said anything. */
const unsaidPower = 1000;

const beamPower = (beam: XmlElement) => readPositive(beam, 'PowerConsumption') ?? 0;
/** Bulbs of 1 kW are usual, and whoever says that it is a bulb has thought of it. */
const isBulb = (beam: XmlElement) => ['Tungsten', 'Halogen'].includes(readText(beam, 'LampType'));
const saidPower = (beam: XmlElement) => (beamPower(beam) === unsaidPower && !isBulb(beam) ? 0 : beamPower(beam));

/**
 * What the light sources take together. A file may describe one of them and refer to it twenty times, and have a body for
 * each of its modes: the hungriest mode counts.
 */
function readBeamPower(fixtureType: XmlElement): number {
  const bodies = new Map(
    [...descendantElements(fixtureType, 'Geometries', true)]
      .flatMap((list) => childElements(list))
      .map((body) => [readText(body, 'Name'), body]),
  );
  const known = new Map<XmlElement, number>();
  const powerOf = (body: XmlElement | undefined): number => {
    if (!body) return 0;
    const found = known.get(body);
    if (found !== undefined) return found;
    // A body that refers to itself has no end.
    known.set(body, 0);
    const beams = [body, ...descendantElements(body)].filter(({ localName }) => localName === 'Beam');
    const references = [...descendantElements(body, 'GeometryReference')].map((reference) =>
      powerOf(bodies.get(readText(reference, 'Geometry'))),
    );
    const watts = sumOf([...beams.map(saidPower), ...references]);
    known.set(body, watts);
    return watts;
  };
  const ofModes = descendantsWithin(fixtureType, 'DMXModes', 'DMXMode').map((mode) =>
    powerOf(bodies.get(readText(mode, 'Geometry'))),
  );
  const beams = descendantsWithin(fixtureType, 'Geometries', 'Beam');
  return Math.max(0, ...ofModes) || sumOf(beams.map(saidPower)) || Math.max(0, ...beams.map(beamPower));
}

const isInput = (element: XmlElement) => /\b((power|mains|ac)[\s_-]*)?in(put)?\b/i.test(readText(element, 'Name'));

const payload = (element: XmlElement) => readPositive(element, 'ElectricalPayLoad') ?? 0;

/** The wiring object that says what the fixture, or this part of it, takes from the mains. */
export function findPowerConsumer(parent: XmlElement): XmlElement | undefined {
  const consumers = [...descendantElements(parent, 'WiringObject')].filter(
    (element) =>
      readText(element, 'ComponentType').trim().toLowerCase() === 'consumer' &&
      ['', 'power'].includes(readText(element, 'SignalType').trim().toLowerCase()),
  );
  return consumers.sort((a, b) => payload(b) - payload(a) || Number(isInput(b)) - Number(isInput(a)))[0];
}

function readWiring(fixtureType: XmlElement, beamWatts: number | undefined): GdtfPower | undefined {
  const consumer = findPowerConsumer(fixtureType);
  if (!consumer) return undefined;
  const connectorType = readText(consumer, 'ConnectorType').trim();
  const powerFactor = readPositive(consumer, 'CosPhi');
  return {
    connector: connectorDisplayName(connectorType),
    connectorType: connectorType || undefined,
    electricalPayloadWatts: payload(consumer) || beamWatts,
    powerFactor: powerFactor && powerFactor <= 1 ? powerFactor : undefined,
    voltageRangeMin: readPositive(consumer, 'VoltageRangeMin'),
    voltageRangeMax: readPositive(consumer, 'VoltageRangeMax'),
    source: 'wiring-object',
  };
}

function readOlderForm(fixtureType: XmlElement, beamWatts: number | undefined): GdtfPower | undefined {
  const connectors = descendantsWithin(fixtureType, 'Connectors', 'Connector');
  const words = (element: XmlElement) => `${readText(element, 'Name')} ${readText(element, 'Type')}`;
  const connector =
    connectors.find((element) => /power|mains|ac/i.test(words(element)) && /\bin(put)?\b/i.test(words(element))) ??
    connectors.find((element) => /power|mains|cee|nac3|true1|edison|socapex/i.test(words(element)));
  const connectorType = connector && readText(connector, 'Type').trim();

  const figures = descendantsWithin(fixtureType, 'Properties', 'PowerConsumption').map((element) =>
    readPositive(element, 'Value', 'Power', 'Consumption', 'PowerConsumption', 'ElectricalPayLoad'),
  );
  const watts = figures.reduce<number>((most, figure) => Math.max(most, figure ?? 0), 0);
  if (!connectorType && !watts) return undefined;
  return {
    connector: connectorDisplayName(connectorType ?? ''),
    connectorType: connectorType || undefined,
    electricalPayloadWatts: watts || beamWatts,
    source: 'legacy',
  };
}
