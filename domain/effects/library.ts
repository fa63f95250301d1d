/*
 * Holds the table of built-in effects and answers questions about them. At load, each row is
 * turned into a definition whose own values are completed to full parameters, and the definitions
 * are indexed by id. Lookups go through that index, while free text is matched in steps that grow
 * looser. The remaining functions start from a definition and work out which attribute keys an
 * effect puts out; for a custom effect the keys come from its tracks, because its row lists none.
 */
import { cmyKeys, rgbKeys } from '../fixtures/attributes';
import type { EffectControl, EffectDefinition, EffectInstance, EffectParameters } from '../records/effects';
import { cachedCustomEffect, createDefaultCustomEffect } from './custom-effect';
import { normaliseEffectParameters } from './parameters';
import { effectRenders as renders } from './renders';

/**
 * Spread into allEffectControls and into the lists of the colour effects, so a control added here
 * appears in those rows as well. Rows that offer a part of these controls, such as fan, spell them
 * out and have to be changed by hand.
 */
const distributionControls: readonly EffectControl[] = ['phase', 'spread', 'direction', 'groupSize', 'blocks', 'wings'];
const allEffectControls: readonly EffectControl[] = ['speed', 'size', 'offset', ...distributionControls];

/**
 * Shared by the position effects, so a change here slows down or widens them together. Rows spread
 * it first, which lets a value written after it win for that one effect.
 */
const slowMove = { speed: 0.1, size: 0.1 };

/**
 * A row has `own` where a definition has `defaultParameters`. The type rules out full defaults in
 * the table, so they come from one place, the step that builds the library.
 */
type Row = Omit<EffectDefinition, 'defaultParameters'> & { own: Partial<EffectParameters> };

/** The built-in effects, in the order in which they are offered. `own` holds what differs from the usual defaults. */
const rows: Row[] = [
  {
    id: 'custom',
    name: 'Custom Effect',
    category: 'custom',
    attributes: [],
    controls: ['direction', 'groupSize', 'blocks', 'wings'],
    own: { customEffect: createDefaultCustomEffect() },
    render: renders.custom,
  },
  {
    id: 'dimmer-chase',
    name: 'Dimmer Chase',
    category: 'dimmer',
    attributes: ['dimmer'],
    controls: allEffectControls,
    own: { size: 1, baseValues: { dimmer: 0.5 } },
    render: renders.dimmerChase,
  },
  {
    id: 'two-colour-chase',
    name: 'Two Colour Chase',
    category: 'colour',
    attributes: rgbKeys,
    controls: ['speed', ...distributionControls, 'fade', 'dutyCycle', 'colourA', 'colourB'],
    own: { size: 1, dutyCycle: 0.5 },
    render: renders.twoColourChase,
  },
  {
    id: 'rainbow-colour-scroll',
    name: 'Rainbow Colour Scroll',
    category: 'colour',
    attributes: rgbKeys,
    controls: ['speed', 'offset', ...distributionControls],
    own: { size: 1 },
    render: renders.rainbow,
  },
  {
    id: 'random-colour',
    name: 'Random Colour',
    category: 'colour',
    attributes: rgbKeys,
    controls: ['speed', ...distributionControls, 'colourA', 'colourB'],
    own: { size: 1, spread: 0 },
    render: renders.randomColour,
  },
  {
    id: 'pan-sweep',
    name: 'Pan Sweep',
    category: 'position',
    attributes: ['pan'],
    controls: allEffectControls,
    own: { ...slowMove, baseValues: { pan: 0 } },
    render: renders.panSweep,
  },
  {
    id: 'tilt-sweep',
    name: 'Tilt Sweep',
    category: 'position',
    attributes: ['tilt'],
    controls: allEffectControls,
    own: { ...slowMove, baseValues: { tilt: 0 } },
    render: renders.tiltSweep,
  },
  {
    id: 'pan-tilt-circle',
    name: 'Pan/Tilt Circle',
    category: 'position',
    attributes: ['pan', 'tilt'],
    controls: allEffectControls,
    own: { ...slowMove, baseValues: { pan: 0, tilt: 0 } },
    render: renders.circle,
  },
  {
    id: 'figure-eight',
    name: 'Figure Eight',
    category: 'position',
    attributes: ['pan', 'tilt'],
    controls: allEffectControls,
    own: { ...slowMove, baseValues: { pan: 0, tilt: 0 } },
    render: renders.figureEight,
  },
  {
    id: 'spiral',
    name: 'Spiral',
    category: 'position',
    attributes: ['pan', 'tilt'],
    controls: allEffectControls,
    own: { ...slowMove, baseValues: { pan: 0, tilt: 0 } },
    render: renders.spiral,
  },
  {
    id: 'fan',
    name: 'Fan',
    category: 'position',
    attributes: ['pan'],
    controls: ['size', 'offset', 'direction', 'groupSize', 'blocks', 'wings'],
    own: { ...slowMove, spread: 360, baseValues: { pan: 0 } },
    render: renders.fan,
  },
  {
    id: 'waterfall',
    name: 'Waterfall',
    category: 'position',
    attributes: ['tilt', 'dimmer'],
    controls: [...allEffectControls, 'fade'],
    own: { ...slowMove, fade: 0, baseValues: { tilt: 0, dimmer: 0 } },
    render: renders.waterfall,
  },
  {
    id: 'bounce',
    name: 'Bounce',
    category: 'dimmer',
    attributes: ['dimmer'],
    controls: ['speed', 'size', 'direction', 'fade'],
    own: { size: 1, fade: 0.35 },
    render: renders.bounce,
  },
  {
    id: 'knight-rider',
    name: 'Knight Rider',
    category: 'dimmer',
    attributes: ['dimmer'],
    controls: ['speed', 'size', 'direction', 'fade'],
    own: { size: 1, fade: 0.5 },
    render: renders.knightRider,
  },
  {
    id: 'pulse',
    name: 'Pulse',
    category: 'dimmer',
    attributes: ['dimmer'],
    controls: allEffectControls,
    own: { spread: 0, size: 1, baseValues: { dimmer: 0.5 } },
    render: renders.dimmerWave,
  },
  {
    id: 'strobe',
    name: 'Strobe',
    category: 'dimmer',
    attributes: ['dimmer', 'strobe'],
    controls: ['speed', 'size', 'phase', 'fade', 'dutyCycle'],
    own: { speed: 8, size: 1, spread: 0, dutyCycle: 0.25, fade: 0 },
    render: renders.strobe,
  },
  {
    id: 'random-strobe',
    name: 'Random Strobe',
    category: 'dimmer',
    attributes: ['dimmer', 'strobe'],
    controls: ['speed', 'size', 'fade', 'dutyCycle', 'groupSize', 'blocks', 'wings'],
    own: { speed: 8, size: 1, spread: 0, dutyCycle: 0.2, fade: 0 },
    render: renders.randomStrobe,
  },
  {
    id: 'zoom-pulse',
    name: 'Zoom Pulse',
    category: 'beam',
    attributes: ['zoom'],
    controls: allEffectControls,
    own: { size: 0.5, baseValues: { zoom: 0.5 } },
    render: renders.zoomPulse,
  },
  {
    id: 'iris-pulse',
    name: 'Iris Pulse',
    category: 'beam',
    attributes: ['iris'],
    controls: allEffectControls,
    own: { size: 0.5, baseValues: { iris: 0.5 } },
    render: renders.irisPulse,
  },
  {
    id: 'focus-pulse',
    name: 'Focus Pulse',
    category: 'beam',
    attributes: ['focus'],
    controls: allEffectControls,
    own: { size: 0.5, baseValues: { focus: 0.5 } },
    render: renders.focusPulse,
  },
  {
    id: 'gobo-rotate',
    name: 'Gobo Rotate',
    category: 'beam',
    attributes: ['goboRotate'],
    controls: ['speed', 'size', 'offset', 'direction'],
    own: { size: 1, spread: 0 },
    render: renders.goboRotation,
  },
  {
    id: 'gobo-shake',
    name: 'Gobo Shake',
    category: 'beam',
    attributes: ['gobo'],
    controls: allEffectControls,
    own: { speed: 6, size: 0.15, spread: 0, baseValues: { gobo: 0.5 } },
    render: renders.goboShake,
  },
  {
    id: 'prism-rotate',
    name: 'Prism Rotate',
    category: 'beam',
    attributes: ['prismRotate'],
    controls: ['speed', 'size', 'offset', 'direction'],
    own: { size: 1, spread: 0 },
    render: renders.prismRotation,
  },
  {
    id: 'pixel-chase',
    name: 'Pixel Chase',
    category: 'pixel',
    attributes: ['dimmer'],
    controls: ['speed', 'size', 'direction', 'groupSize'],
    own: { size: 1, groupSize: 1, fade: 0.1 },
    render: renders.pixelChase,
  },
  {
    id: 'pixel-wave',
    name: 'Pixel Wave',
    category: 'pixel',
    attributes: ['dimmer'],
    controls: allEffectControls,
    own: { size: 0.5, baseValues: { dimmer: 0.5 } },
    render: renders.dimmerWave,
  },
  {
    id: 'sparkle-twinkle',
    name: 'Sparkle / Twinkle',
    category: 'pixel',
    attributes: ['dimmer'],
    controls: ['speed', 'size', 'dutyCycle'],
    own: { speed: 2, size: 1, dutyCycle: 0.3, fade: 0.5, spread: 0 },
    render: renders.sparkle,
  },
  {
    id: 'zoom-snap',
    name: 'Zoom Snap',
    category: 'beam',
    attributes: ['zoom'],
    controls: allEffectControls,
    own: { size: 1, spread: 0, baseValues: { zoom: 0 } },
    render: renders.snap('zoom'),
  },
  {
    id: 'iris-snap',
    name: 'Iris Snap',
    category: 'beam',
    attributes: ['iris'],
    controls: allEffectControls,
    own: { size: 1, spread: 0, baseValues: { iris: 0 } },
    render: renders.snap('iris'),
  },
  {
    id: 'focus-snap',
    name: 'Focus Snap',
    category: 'beam',
    attributes: ['focus'],
    controls: allEffectControls,
    own: { size: 1, spread: 0, baseValues: { focus: 0 } },
    render: renders.snap('focus'),
  },
  {
    id: 'gobo-rotate-snap',
    name: 'Gobo Rotate Snap',
    category: 'beam',
    attributes: ['goboRotate'],
    controls: allEffectControls,
    own: { size: 1, spread: 0, baseValues: { goboRotate: 0 } },
    render: renders.snap('goboRotate'),
  },
  {
    id: 'gobo-shake-snap',
    name: 'Gobo Shake Snap',
    category: 'beam',
    attributes: ['gobo'],
    controls: allEffectControls,
    own: { size: 1, spread: 0, baseValues: { gobo: 0 } },
    render: renders.snap('gobo'),
  },
  {
    id: 'prism-rotate-snap',
    name: 'Prism Rotate Snap',
    category: 'beam',
    attributes: ['prismRotate'],
    controls: allEffectControls,
    own: { size: 1, spread: 0, baseValues: { prismRotate: 0 } },
    render: renders.snap('prismRotate'),
  },
];

/**
 * Takes `own` out of the row, so that the definitions don't carry it along, and completes it to
 * full parameters. This runs once, when the module loads, and keeps the order of the rows.
 */
export const effectLibrary: readonly EffectDefinition[] = rows.map(({ own, ...definition }) => ({
  ...definition,
  defaultParameters: normaliseEffectParameters(own),
}));

/**
 * Ids have to be unique: of two rows with one id, the map would keep the later, while the library
 * would still list both.
 */
const definitionsById = new Map(effectLibrary.map((definition) => [definition.id, definition]));

export function effectDefinitionById(id: string): EffectDefinition | undefined {
  // Unknown ids give undefined, and callers build on that: a stored effect with such an id is
  // dropped when it is read, and outputKeys gives no keys for it. A map also has no inherited
  // names that an odd id could hit.
  return definitionsById.get(id);
}

/**
 * Words that people add without meaning a certain effect. They are compared with the output of
 * toWords, so they have to be in lower case and without punctuation.
 */
const fillers = new Set(['slow', 'slower', 'fast', 'faster', 'medium', 'quick', 'effect', 'fx']);

/** Finds what somebody typed or said: an id, a name, or the words that only one effect has. */
export function findEffectDefinition(text: string): EffectDefinition | undefined {
  // The text as it stands comes first, so a proper id is found without being taken apart.
  const exact = definitionsById.get(text);
  if (exact) return exact;
  const slug = toWords(text).join('-');
  // Compares whole ids and names with case and punctuation evened out: "Pan / Tilt circle" becomes
  // `pan-tilt-circle`. Fillers still count in this step, which is why "custom effect" finds the
  // effect of that name.
  const named = effectLibrary.find(({ id, name }) => id === slug || toWords(name).join('-') === slug);
  if (named) return named;
  // Now the fillers go: "fast rainbow" leaves "rainbow", a word that one effect has.
  const words = toWords(text).filter((word) => !fillers.has(word));
  // An empty list would pass the test below for every effect, and no single one could come out of
  // it.
  if (words.length === 0) return undefined;
  const found = effectLibrary.filter(({ id, name }) => {
    // Id and name are pooled and the order of the words doesn't matter, so "snap zoom" finds
    // `zoom-snap`. Words have to match in full; "strob" finds nothing.
    const own = new Set(toWords(`${id} ${name}`));
    return words.every((word) => own.has(word));
  });
  // Several matches count as none, since there is no ground to prefer one. "chase" fits the
  // dimmer, two-colour and pixel chases and so gives undefined, while "circle" fits a single
  // effect.
  return found.length === 1 ? found[0] : undefined;
}

function toWords(text: string): string[] {
  // Whatever is not a plain letter or digit separates words. match gives null when it finds
  // nothing, hence the empty list.
  return text.toLowerCase().match(/[a-z0-9]+/g) ?? [];
}

/** The attribute keys that an effect drives; "colour" stands for a track of red, green and blue. */
export function effectDrivenAttributes(definition: EffectDefinition, parameters: EffectParameters): string[] {
  // The row of the custom effect has an empty list, as its attributes depend on what was drawn.
  // They are read from the normalised timeline, so a custom effect without stored tracks still
  // reports `dimmer`, the attribute of the default track.
  const attributes =
    definition.id === 'custom'
      ? cachedCustomEffect(parameters.customEffect).attributes.map((track) => track.attribute)
      : definition.attributes;
  // Two tracks for one attribute are listed once. The array is new, so a caller that changes it
  // doesn't touch the library.
  return [...new Set(attributes)];
}

/** What has to be in the beam for the effect to be seen. */
export function turnedInBeam(
  effect: Pick<EffectInstance, 'definitionId' | 'parameters'>,
): 'gobo' | 'prism' | undefined {
  const keys = outputKeys(effect);
  // The prism is asked for first, so a custom effect that turns both prism and gobo gives `prism`.
  if (keys.includes('prismRotate')) return 'prism';
  // The gobo shake has to be named by its id: it drives `gobo`, not `goboRotate`, and other
  // effects that drive `gobo` are not meant here.
  return keys.includes('goboRotate') || effect.definitionId === 'gobo-shake' ? 'gobo' : undefined;
}

/** Every key that the effect can put out, colours also as the filters that stand in for them. */
export function outputKeys(effect: Pick<EffectInstance, 'definitionId' | 'parameters'>): string[] {
  const definition = effectDefinitionById(effect.definitionId);
  const driven = definition ? effectDrivenAttributes(definition, effect.parameters) : [];
  // A `colour` track puts out the separate colour keys, as the renderer writes red, green and blue
  // and no key called `colour`.
  const keys = driven.flatMap((key) => (key === 'colour' ? rgbKeys : [key]));
  // The filters are added when the whole set of rgbKeys is driven; a custom effect with a track
  // for just one of them gets none. The set drops doubles, such as a colour track next to a track
  // for one of its keys.
  return [...new Set(rgbKeys.every((key) => keys.includes(key)) ? [...keys, ...cmyKeys] : keys)];
}
