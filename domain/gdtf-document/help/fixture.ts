import { gdtfPhysicalUnits } from '../../gdtf/vocabulary';
import type { FieldTable } from './table';

/** The fixture as a whole, and the attributes that its channels can have. */
export const fixtureFields: FieldTable = {
  GDTF: {
    DataVersion: ['UInt.UInt', 'The version of the format that this file is written in. This editor writes 1.2.'],
  },
  FixtureType: {
    Name: [
      'Name',
      'The name of the lamp as its maker writes it, without the maker. Patch lists and other desks show it.',
    ],
    ShortName: ['String', 'A short form for small keys and labels. Left out, the name is used.'],
    LongName: ['String', 'The full name from the front page of the manual, with any signs you like.'],
    Manufacturer: ['String', 'The company that makes the lamp.'],
    Description: [
      'String',
      'Anything that helps to tell this lamp from others: its generation, its lens, its firmware.',
    ],
    FixtureTypeID: [
      'GUID',
      'The number by which all programs know this lamp, whatever it is called. Keep it when you correct a file; a lamp that is really another one needs its own.',
    ],
    Thumbnail: [
      'Resource',
      'The picture of the lamp for lists, a PNG or SVG file in the archive. Its name is written without the ending.',
    ],
    ThumbnailOffsetX: [
      'Int',
      'How far from the left edge of the picture the lamp is held on a plan, in pixels. Left out, it is 0.',
    ],
    ThumbnailOffsetY: [
      'Int',
      'How far from the top edge of the picture the lamp is held on a plan, in pixels. Left out, it is 0.',
    ],
    RefFT: ['GUID', 'The FixtureTypeID of another lamp that this one is a version of. Most lamps leave it out.'],
    CanHaveChildren: [
      'Enum',
      'Whether other things can be mounted on this one, as on a truss or a frame. Left out, they can.',
      ['Yes', 'No'],
    ],
  },
  ActivationGroup: {
    Name: [
      'Name',
      'A name for attributes that only make sense together, such as pan and tilt. Touching one of them takes them all.',
    ],
  },
  FeatureGroup: {
    Name: ['Name', 'The name of a family of attributes, such as Position, Color or Beam. Use each one once.'],
    Pretty: ['String', 'The same as it is shown on a desk.'],
  },
  Feature: {
    Name: ['Name', 'A smaller family within the group. Attributes name it after the group: Position.PanTilt.'],
  },
  Attribute: {
    Name: [
      'Name',
      'What a channel controls, in the words of the format: Dimmer, Pan, Gobo1, ColorAdd_R. Desks recognise these names, so take a standard one where there is one.',
    ],
    Pretty: ['String', 'The short name that a desk shows for it.'],
    ActivationGroup: ['Node', 'The attributes with which this one is always taken together. Most have none.'],
    Feature: ['Node', 'The family in which a desk shows this attribute.'],
    MainAttribute: [
      'Node',
      'The attribute that this one adds to: for the rotation of a gobo, the gobo wheel. Most have none.',
    ],
    PhysicalUnit: [
      'Enum',
      'What the physical values of this attribute are counted in: Angle for degrees, Frequency for hertz, Time for seconds. Left out, it is None.',
      gdtfPhysicalUnits,
    ],
    Color: ['ColorCIE', 'The colour that stands for this attribute on a desk, as CIE x, y and brightness.'],
  },
  SubPhysicalUnit: {
    Type: [
      'Enum',
      'Which side of the effect this further unit measures, for example the duration or the lowest amplitude.',
      [
        'PlacementOffset',
        'Amplitude',
        'AmplitudeMin',
        'AmplitudeMax',
        'Duration',
        'DutyCycle',
        'TimeOffset',
        'MinimumOpening',
        'Value',
        'RatioHorizontal',
        'RatioVertical',
      ],
    ],
    PhysicalUnit: ['Enum', 'What this side is counted in. Left out, it is None.', gdtfPhysicalUnits],
    PhysicalFrom: ['Float', 'Its lowest value, in that unit. Left out, it is 0.'],
    PhysicalTo: ['Float', 'Its highest value, in that unit. Left out, it is 1.'],
  },
};
