import { identityMatrixText } from '../gdtf/geometries';
import { parseGdtfXml } from './description';
import type { GdtfDocument } from './records';

/** A lamp with one dimmer, to begin with. */
export const createNewFixtureDocument = (): GdtfDocument =>
  parseGdtfXml(
    [
      '<GDTF DataVersion="1.2">',
      '<FixtureType Name="New Fixture" Manufacturer="Custom" ShortName="New Fixture" LongName="New Fixture"',
      ` FixtureTypeID="${crypto.randomUUID()}" CanHaveChildren="Yes" Description="">`,
      '<AttributeDefinitions>',
      '<FeatureGroups><FeatureGroup Name="Dimmer" Pretty="Dimmer"><Feature Name="Dimmer"/></FeatureGroup></FeatureGroups>',
      '<Attributes>',
      '<Attribute Name="Dimmer" Pretty="Dimmer" Feature="Dimmer.Dimmer" PhysicalUnit="Percent"/>',
      '</Attributes>',
      '</AttributeDefinitions>',
      '<Models>',
      '<Model Name="BodyModel" Length="0.25" Width="0.15" Height="0.2" PrimitiveType="Cube"/>',
      '<Model Name="BeamModel" Length="0.1" Width="0.1" Height="0.01" PrimitiveType="Cylinder"/>',
      '</Models>',
      '<Geometries>',
      `<Geometry Name="Body" Model="BodyModel" Position="${identityMatrixText}">`,
      `<Beam Name="Beam" Model="BeamModel" Position="${identityMatrixText}" BeamType="Spot" BeamAngle="25"/>`,
      '</Geometry>',
      '</Geometries>',
      '<DMXModes><DMXMode Name="Standard" Geometry="Body"><DMXChannels>',
      '<DMXChannel Offset="1" DMXBreak="1" Geometry="Beam" InitialFunction="Beam_Dimmer.Dimmer.Dimmer">',
      '<LogicalChannel Attribute="Dimmer">',
      '<ChannelFunction Name="Dimmer" Attribute="Dimmer" DMXFrom="0/1" Default="0/1" PhysicalFrom="0" PhysicalTo="100"/>',
      '</LogicalChannel>',
      '</DMXChannel>',
      '</DMXChannels></DMXMode></DMXModes>',
      '</FixtureType></GDTF>',
    ].join(''),
  );
