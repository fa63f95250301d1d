import type { FieldTable } from './table';

const samples = Array.from({ length: 99 }, (_, index) => `CES${String(index + 1).padStart(2, '0')}`);

/** What the light passes and how it was measured. */
export const opticsFields: FieldTable = {
  Wheel: {
    Name: ['Name', 'The name of the wheel. Channel functions that turn it name it, so use each name once.'],
  },
  Slot: {
    Name: ['Name', 'What the manual calls this place on the wheel: Open, Red, the name of the gobo.'],
    Color: [
      'ColorCIE',
      'The colour of the light behind this place, as CIE x, y and brightness. Left out, it is white: 0.3127,0.3290,100.',
    ],
    Filter: ['Node', 'The measured filter that sits here, instead of a plain colour. Most slots have none.'],
    MediaFileName: [
      'Resource',
      'The picture of the gobo, a PNG file in the archive without its ending. White lets the light through, black blocks it.',
    ],
  },
  Facet: {
    Color: ['ColorCIE', 'The colour of this surface of the prism, as CIE x, y and brightness. Left out, it is white.'],
    Rotation: [
      'Rotation',
      'Where this surface throws its copy of the beam: nine numbers of a 3 × 3 matrix. The prism editor fills them in.',
    ],
  },
  AnimationSystem: {
    P1: [
      'Array of Float',
      'Where the path of the animation wheel through the beam begins: x and y, seen from the middle of the picture.',
    ],
    P2: ['Array of Float', 'The point in the middle that bends the path, x and y.'],
    P3: ['Array of Float', 'Where the path ends, x and y.'],
    Radius: ['Float', 'The radius of the part of the wheel that crosses the beam. It is never below 0.'],
  },
  Emitter: {
    Name: ['Name', 'The name of this light source, such as Red or Lime. Use each name once.'],
    Color: [
      'ColorCIE',
      'The colour of this source alone at full, as CIE x, y and brightness. Leave it out only for light that nobody sees, such as UV, and give the wavelength.',
    ],
    DominantWaveLength: [
      'Float',
      'The wavelength that the eye takes its colour for, in nanometres. It is needed where there is no colour.',
    ],
    DiodePart: ['String', "The maker's part number of the diode, if the data sheet has it."],
  },
  Filter: {
    Name: ['Name', 'The name of this filter. Wheel slots and channel functions name it, so use each name once.'],
    Color: [
      'ColorCIE',
      'The colour of the light when only this filter is fully in the beam and the lamp is at full, as CIE x, y and brightness.',
    ],
  },
  Measurement: {
    Physical: [
      'Float',
      'At which setting this was measured, in percent: how bright the source was, or how far the filter was in the beam.',
    ],
    LuminousIntensity: ['Float', 'For a source: the light that was measured at this setting, in candela.'],
    Transmission: ['Float', 'For a filter: how much of the light still passes at this setting.'],
    InterpolationTo: [
      'Enum',
      'How the light changes on the way to the next measurement. Left out, it changes evenly.',
      ['Linear', 'Step', 'Log'],
    ],
  },
  MeasurementPoint: {
    WaveLength: ['Float', 'A wavelength of the spectrum, in nanometres.'],
    Energy: ['Float', 'How much light there is at this wavelength, in watts per square metre and nanometre.'],
  },
  ColorSpace: {
    Name: ['Name', 'The name of this colour space. Only further ones need it, to be named by channel functions.'],
    Mode: [
      'Enum',
      'The standard space in which the lamp mixes its colours, or Custom for one of its own. Left out, it is sRGB.',
      ['Custom', 'sRGB', 'ProPhoto', 'ANSI'],
    ],
    Red: ['ColorCIE', 'The reddest colour of a custom space, as CIE x, y and brightness. Standard spaces ignore it.'],
    Green: [
      'ColorCIE',
      'The greenest colour of a custom space, as CIE x, y and brightness. Standard spaces ignore it.',
    ],
    Blue: ['ColorCIE', 'The bluest colour of a custom space, as CIE x, y and brightness. Standard spaces ignore it.'],
    WhitePoint: [
      'ColorCIE',
      'What counts as white in a custom space, as CIE x, y and brightness. Standard spaces ignore it.',
    ],
  },
  Gamut: {
    Name: ['Name', 'The name of this range of colours. Use each name once.'],
    Points: [
      'Array of ColorCIE',
      'The corners of all colours that the lamp can make, each as CIE x, y and brightness.',
    ],
  },
  DMXProfile: {
    Name: ['Name', 'The name of this curve, by which channel functions choose it. Use each name once.'],
  },
  Point: {
    DMXPercentage: ['Float', 'Where on the DMX range this piece of the curve begins, from 0 to 1. Left out, it is 0.'],
    CFC0: ['Float', 'The value at which this piece begins. Left out, it is 0.'],
    CFC1: ['Float', 'How steeply it goes on from there: what is multiplied by x. Left out, it is 0.'],
    CFC2: ['Float', 'How it bends: what is multiplied by x². Left out, it is 0.'],
    CFC3: ['Float', 'How the bend itself changes: what is multiplied by x³. Left out, it is 0.'],
  },
  CRIGroup: {
    ColorTemperature: [
      'Float',
      'The colour temperature at which these samples were measured, in kelvin. Left out, it is 6000.',
    ],
  },
  CRI: {
    CES: ['Enum', 'The colour sample that was lit, one of the 99 of the standard. Left out, it is CES01.', samples],
    ColorRenderingIndex: ['UInt', 'How true this sample looked, from 0 to 100. Left out, it is 100.'],
  },
};
