import type { EffectParameters, KeyframeCurve, TapDivision } from '../../../domain/records/effects';

interface Option<Value extends string> {
  value: Value;
  label: string;
}

export const beatDivisionOptions: readonly Option<TapDivision>[] = [
  { value: 'halfBeat', label: 'Half Beat' },
  { value: 'beat', label: 'Beat' },
  { value: '2beats', label: '2 Beats' },
  { value: '4beats', label: '4 Beats' },
  { value: '8beats', label: '8 Beats' },
  { value: '16beats', label: '16 Beats' },
];

export const keyframeCurveOptions: readonly Option<KeyframeCurve>[] = [
  { value: 'linear', label: 'Linear' },
  { value: 'snap-in', label: 'Snap In' },
  { value: 'snap-out', label: 'Snap Out' },
  { value: 'ease-in', label: 'Ease In' },
  { value: 'ease-out', label: 'Ease Out' },
  { value: 'ease-in-out', label: 'Ease In/Out' },
];

/** The tracks that a custom effect can have. */
export const effectAttributeOptions: readonly Option<string>[] = [
  { value: 'dimmer', label: 'Intensity' },
  { value: 'colour', label: 'Colour' },
  { value: 'red', label: 'Red' },
  { value: 'green', label: 'Green' },
  { value: 'blue', label: 'Blue' },
  { value: 'cyan', label: 'Cyan' },
  { value: 'magenta', label: 'Magenta' },
  { value: 'yellow', label: 'Yellow' },
  { value: 'white', label: 'White' },
  { value: 'amber', label: 'Amber' },
  { value: 'uv', label: 'UV' },
  { value: 'pan', label: 'Pan' },
  { value: 'tilt', label: 'Tilt' },
  { value: 'zoom', label: 'Zoom' },
  { value: 'iris', label: 'Iris' },
  { value: 'focus', label: 'Focus' },
  { value: 'gobo', label: 'Gobo' },
  { value: 'goboRotate', label: 'Gobo Rotate' },
  { value: 'prism', label: 'Prism' },
  { value: 'prismRotate', label: 'Prism Rotate' },
  { value: 'frost', label: 'Frost' },
  { value: 'shutter', label: 'Shutter' },
  { value: 'strobe', label: 'Strobe' },
];

export const effectAttributeLabel = (attribute: string): string =>
  effectAttributeOptions.find(({ value }) => value === attribute)?.label ?? attribute;

export const effectParameterHelp: Readonly<
  Record<
    Exclude<keyof EffectParameters, 'baseValues' | 'paletteValues' | 'customEffect'> | 'colourA' | 'colourB',
    string
  >
> = {
  speed: 'Rate of effect movement. In tempo modes this multiplies the global beat rate.',
  size: 'Amplitude or range of the effect around its base value.',
  offset: 'Adds a fixed shift to the generated output value.',
  phase: 'Starting point of the waveform in degrees.',
  spread: 'Distributes waveform phase across fixtures in their selection order. 360 degrees is one full spread.',
  direction: 'Sets how the effect is distributed through the selected fixtures.',
  groupSize: 'Repeats the effect after this many fixtures. Zero uses the complete selection.',
  blocks: 'Makes adjacent fixtures share the same phase in blocks of this size.',
  wings: 'Mirrors fixture phase across this number of alternating wings.',
  fade: 'Softens transitions and controls trail length for chase-style effects.',
  dutyCycle: 'Fraction of each cycle that a pulse, chase, or strobe remains active.',
  colourA: 'First colour used by alternating and random colour effects.',
  colourB: 'Second colour used by alternating and random colour effects.',
};

const previewColours: ReadonlyMap<string, string> = new Map([
  ['red', '#ff5c66'],
  ['green', '#50d878'],
  ['blue', '#6b8cff'],
  ['cyan', '#38dbe8'],
  ['magenta', '#f06bd7'],
  ['yellow', '#f6d85f'],
  ['amber', '#ffad45'],
  ['white', '#f4f6f8'],
  ['uv', '#b378ff'],
]);
const otherPreviewColours = ['#44bba4', '#f6c85f', '#b996ff'] as const;

/** The line of an attribute in the preview of an effect; `index` is its place among the tracks. */
export function attributePreviewColour(attribute: string, index: number): string {
  const other = otherPreviewColours[index % otherPreviewColours.length] ?? otherPreviewColours[0];
  return previewColours.get(attribute.toLowerCase()) ?? other;
}

/** The cells of an effect's live output take these in turn, group by group. */
export const effectGroupColours: readonly string[] = ['#44bba4', '#6bb7ff', '#f6c85f', '#b996ff'];
