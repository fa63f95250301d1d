import { writeZipArchive } from '../core/zip';

// For tests: a fixture file, as a maker would write it.

interface TestFixture {
  manufacturer?: string;
  name?: string;
  uuid?: string;
  /** Attributes by blanks, each with a channel of its own. What follows the second one stands in the mode as it is. */
  modes: (readonly [name: string, attributes: string, rest?: string])[];
}

const channel = (attribute: string, index: number) =>
  `<DMXChannel Geometry="Head" Offset="${index + 1}"><LogicalChannel Attribute="${attribute}"><ChannelFunction Name="${attribute}"/></LogicalChannel></DMXChannel>`;

export function testGdtf({ manufacturer = 'Acme', name = 'Spot', uuid = '1', modes }: TestFixture) {
  const list = modes.map(([mode, attributes, rest = '']) => {
    const channels = attributes.split(' ').filter(Boolean).map(channel).join('');
    return `<DMXMode ${mode && `Name="${mode}"`} Geometry="Head"><DMXChannels>${channels}</DMXChannels>${rest}</DMXMode>`;
  });
  const description = `<GDTF DataVersion="1.2"><FixtureType Manufacturer="${manufacturer}" Name="${name}" FixtureTypeID="${uuid}"><Geometries><Beam Name="Head" PowerConsumption="460"/></Geometries><DMXModes>${list.join('')}</DMXModes></FixtureType></GDTF>`;
  return writeZipArchive([{ name: 'description.xml', data: description }]);
}
