// The names that the format defines, for pickers.

/** The parts of a fixture's description, in the order that the format wants. */
export const fixtureTypeSections: readonly string[] = [
  'AttributeDefinitions',
  'Wheels',
  'PhysicalDescriptions',
  'Models',
  'Geometries',
  'DMXModes',
  'Revisions',
  'FTPresets',
  'Protocols',
];

/** Spelled as the format spells them. */
export const gdtfPhysicalUnits: readonly string[] = [
  'None',
  'Percent',
  'Length',
  'Mass',
  'Time',
  'Temperature',
  'LuminousIntensity',
  'Angle',
  'Force',
  'Frequency',
  'Current',
  'Voltage',
  'Power',
  'Energy',
  'Area',
  'Volume',
  'Speed',
  'Acceleration',
  'AngularSpeed',
  'AngularAccc',
  'WaveLength',
  'ColorComponent',
];

const strobeModes = [
  'Shutter',
  'Strobe',
  'Pulse',
  'PulseOpen',
  'PulseClose',
  'Random',
  'RandomPulse',
  'RandomPulseOpen',
  'RandomPulseClose',
  'Effect',
];

const shutterModes = [
  '',
  'Strobe',
  'StrobePulse',
  'StrobePulseOpen',
  'StrobePulseClose',
  'StrobeRandom',
  'StrobeRandomPulse',
  'StrobeRandomPulseOpen',
  'StrobeRandomPulseClose',
  'StrobeEffect',
];

const attributeNames = [
  'Dimmer',
  'Pan',
  'Tilt',
  'Zoom',
  'Focus1',
  'Iris',
  'Frost1',
  'Gobo1',
  'Gobo1Pos',
  'Gobo1PosRotate',
  'Prism1',
  'Prism1PosRotate',
  'ColorAdd_R',
  'ColorAdd_G',
  'ColorAdd_B',
  'ColorAdd_W',
  'ColorAdd_A',
  'ColorAdd_UV',
  'ColorSub_C',
  'ColorSub_M',
  'ColorSub_Y',
  'Color1',
  'StrobeDuration',
  'StrobeRate',
  'StrobeFrequency',
  'StrobeMode',
];

/** The names to choose from for an attribute: those of shutters carry the number of its own. */
export function standardGdtfAttributeNames(current: string): string[] {
  const shutter = `Shutter${/^Shutter(\d+)/.exec(current)?.[1] ?? 1}`;
  return [
    ...new Set([
      ...attributeNames,
      ...strobeModes.map((mode) => `StrobeMode${mode}`),
      ...shutterModes.map((mode) => `${shutter}${mode}`),
      ...(current ? [current] : []),
    ]),
  ];
}

/** The unit that goes with an attribute of a strobe; nothing for any other. */
export function strobeAttributeUnit(name: string): string | undefined {
  if (name === 'StrobeDuration' || name === 'StrobeRate') return 'Time';
  if (name === 'StrobeFrequency' || /^Shutter\d+Strobe/.test(name)) return 'Frequency';
  return /^(Shutter\d+$|StrobeMode)/.test(name) ? 'None' : undefined;
}
