import { writeZipArchive } from '../core/zip';

// For tests: a fixture file, as a maker would write it.

interface TestFixture {
  manufacturer?: string;
  name?: string;
  uuid?: string;
  /** Attributes by blanks, each with a channel of its own. What follows the second one stands in the mode as it is. */
  modes: (readonly [name: string, attributes: string, rest?: string])[];
  /** The pictures of its gobo wheel. */
  gobos?: readonly Uint8Array[];
}

export function testGdtf({ manufacturer = 'Acme', name = 'Spot', uuid = '1', modes, gobos = [] }: TestFixture) {
  const slots = gobos.map((_, index) => `<Slot Name="Gobo ${index}" MediaFileName="${index}"/>`);
  const sets = gobos.map(
    (_, index) => `<ChannelSet Name="Gobo ${index}" DMXFrom="${index}/1" WheelSlotIndex="${index + 1}"/>`,
  );
  const channel = (attribute: string, index: number) => {
    const wheel = attribute.startsWith('Gobo') ? sets.join('') : '';
    return `<DMXChannel Geometry="Head" Offset="${index + 1}"><LogicalChannel Attribute="${attribute}"><ChannelFunction Name="${attribute}" ${wheel && 'Wheel="Gobos"'}>${wheel}</ChannelFunction></LogicalChannel></DMXChannel>`;
  };
  const list = modes.map(([mode, attributes, rest = '']) => {
    const channels = attributes.split(' ').filter(Boolean).map(channel).join('');
    return `<DMXMode ${mode && `Name="${mode}"`} Geometry="Head"><DMXChannels>${channels}</DMXChannels>${rest}</DMXMode>`;
  });
  const description = `<GDTF DataVersion="1.2"><FixtureType Manufacturer="${manufacturer}" Name="${name}" FixtureTypeID="${uuid}"><Wheels><Wheel Name="Gobos">${slots.join('')}</Wheel></Wheels><Geometries><Beam Name="Head" PowerConsumption="460"/></Geometries><DMXModes>${list.join('')}</DMXModes></FixtureType></GDTF>`;
  const pictures = gobos.map((data, index) => ({ name: `wheels/${index}.png`, data }));
  return writeZipArchive([{ name: 'description.xml', data: description }, ...pictures]);
}
