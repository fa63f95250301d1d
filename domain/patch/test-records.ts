import { createRecord } from '../core/maps';
import type { Attribute, AttributeGroup, Personality } from '../records/fixture-types';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';

// Small records for tests.

export function testShow(parts: Partial<Show> = {}): Show {
  const lists = [
    'fixtures fixtureExchanges fixtureSelectionOrder personalities personalityReferences groups buttonDrawings palettes',
    'cues chases cueLists showCues macros effects playbackPages playbacks masters views executors dmxUniverses',
    'networkInterfaces outputDevices externalTriggers midiMappings userSettings patchLocations visualiserLayouts',
    'sceneObjects powerSources pixelMapperLayouts pixelMapperPalettes',
  ];
  return {
    ...Object.fromEntries(lists.flatMap((names) => names.split(' ')).map((name) => [name, []])),
    visualiserLayout: createRecord(),
    dmxUniverseCount: 1,
    ...parts,
  } as unknown as Show;
}

export function testFixture(id: string, parts: Partial<Fixture> = {}): Fixture {
  return {
    id,
    fixtureNumber: 1,
    name: id,
    manufacturer: 'Acme',
    model: 'Spot',
    mode: 'Basic',
    personalityId: 'spot',
    universe: 1,
    address: 1,
    typeColour: '#ff0000',
    typeIcon: 'par',
    selected: false,
    ...parts,
  };
}

/** Attributes are written "key" or "key:group"; they take one channel each. */
export function testPersonality(id: string, attributes: string, parts: Partial<Personality> = {}): Personality {
  const list = attributes.split(' ').filter(Boolean);
  return {
    id,
    manufacturer: 'Acme',
    model: id,
    mode: 'Basic',
    footprint: list.length,
    icon: 'par',
    colour: '#123456',
    attributes: list.map((entry, index) => testAttribute(entry, index + 1)),
    ...parts,
  };
}

export function testAttribute(entry: string, channel: number, parts: Partial<Attribute> = {}): Attribute {
  const [key = '', group] = entry.split(':');
  const colours = 'red green blue cyan magenta yellow white amber uv'.split(' ');
  const own = colours.includes(key) ? 'colour' : key === 'dimmer' ? 'intensity' : 'control';
  return {
    key,
    name: key,
    group: (group as AttributeGroup) ?? own,
    channel,
    defaultValue: 0,
    homeValue: 0,
    locateValue: 0,
    min: 0,
    max: 100,
    ...parts,
  };
}
