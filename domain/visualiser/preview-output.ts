import { rgbPercentToHex } from '../core/colour';
import { clampNumber } from '../core/numbers';
import { normaliseMatchKey } from '../core/text';
import { isColourMixKey } from '../fixtures/attributes';
import { attributePercentFromDmx, physicalValueAtPercent } from '../fixtures/physical-values';
import { dmxBreakOf } from '../fixtures/shared-channels';
import type { Attribute, Personality } from '../records/fixture-types';
import type { GdtfWheel } from '../records/gdtf';
import {
  activeGobosFromDmx,
  animationWheelFromDmx,
  goboRotationFromDmx,
  goboShakeFromDmx,
  irisFromDmx,
  prismFromDmx,
  prismRotationFromDmx,
  strobeFromDmx,
} from './beam-from-dmx';
import { LampLight } from './display-colour';
import { computeFramingBlades } from './framing-blades';
import { defaultBeamState, type LampOutput } from './lamp-output';
import type { ReadPercent } from './light-from-dmx';

// What a lamp would do that nobody has patched: its type's own channels decide, through the same bytes as on the wire.

export const previewStart: Readonly<LampOutput> = { ...defaultBeamState, colour: '#ffffff', zoom: 30 };

/** Percent by attribute key; an attribute without one is at home. */
export type PreviewValues = Readonly<Record<string, number>>;

/** How far the attribute is in its own range, 0..1. */
function shareOfRange({ min, max, homeValue }: Attribute, value = homeValue): number {
  return max === min ? 0 : clampNumber((value - min) / (max - min), 0, 1);
}

/** The bytes of a type that is patched at address 1. Places that no attribute covers stay empty. */
export function attributeValuesToDmx(attributes: readonly Attribute[], values: PreviewValues): (number | undefined)[] {
  const bytes: (number | undefined)[] = [];
  for (const attribute of attributes) {
    const { key, channel, fineChannel, fineChannels } = attribute;
    const fine = fineChannels?.length ? fineChannels : [fineChannel ?? 0];
    const channels = [channel, ...fine].filter((own) => own > 0);
    let raw = Math.round(shareOfRange(attribute, values[key]) * (256 ** channels.length - 1));
    for (const own of channels.toReversed()) {
      bytes[own - 1] = raw % 256;
      raw = Math.floor(raw / 256);
    }
  }
  return bytes;
}

/** Each DMX break has addresses of its own, so that none writes over another one's channels. */
function readThroughDmx(attributes: readonly Attribute[], values: PreviewValues): ReadPercent {
  const breaks = new Map<number, (number | undefined)[]>();
  for (const dmxBreak of new Set(attributes.map(dmxBreakOf))) {
    const own = attributes.filter((attribute) => dmxBreakOf(attribute) === dmxBreak);
    breaks.set(dmxBreak, attributeValuesToDmx(own, values));
  }
  return (attribute) => attributePercentFromDmx(attribute, breaks.get(dmxBreakOf(attribute)), 1);
}

interface PreviewChange {
  personality: Pick<Personality, 'metadata'>;
  /** Of the type and its cells, one for each key. */
  attributes: readonly Attribute[];
  values: PreviewValues;
  /** What an operator has set, the present change included. */
  setKeys: ReadonlySet<string>;
  changed: Attribute;
}

/** What the lamp does once an attribute has been set. */
export function previewOutputAfter(
  output: LampOutput,
  { personality, attributes, values, setKeys, changed }: PreviewChange,
): LampOutput {
  const read = readThroughDmx(attributes, values);
  const strobe = strobeFromDmx(attributes, read);
  const prism = prismFromDmx(attributes, read);
  const prismRotation = prismRotationFromDmx(attributes, read);
  const focus = attributes.find(({ key, name, gdtf }) => /focus/i.test(`${key} ${name} ${gdtf?.attributeName ?? ''}`));
  return {
    ...output,
    ...movedBy(changed, values, attributes, read),
    ...gobosOf(attributes, read, personality.metadata?.wheels ?? []),
    framing: computeFramingBlades(attributes, ({ key, homeValue }) => values[key] ?? homeValue),
    prism: prism.active,
    prismFacets: prism.facets,
    prismFacetTransforms: prism.facetTransforms,
    prismRotation: prismRotation.angle,
    prismRotationSpeed: prismRotation.speed,
    strobeHz: strobe.hz,
    strobeStyle: strobe.style,
    strobeDutyCycle: strobe.dutyCycle,
    ...(focus && { focus: read(focus) / 100 }),
    ...colourOf(attributes, read, setKeys),
  };
}

/** Settings of how something moves say nothing about where it is. */
const isAside = /speed|time|curve|mode|macro|reset|delay|fade|rotate/;

const describeAttribute = ({ key, name, gdtf }: Attribute) =>
  [key, name, gdtf?.attributeName, gdtf?.displayName].map(normaliseMatchKey).join(' ');

const isDimmer = (text: string) => /dimmer|intensity/.test(text) && !isAside.test(text);

/** Where an attribute is. A lamp is shown lit before anybody has touched it, though most dimmers are closed at home. */
export function previewValue(attribute: Attribute, values: PreviewValues, { intensity }: LampOutput): number {
  const { key, min, max, homeValue } = attribute;
  return values[key] ?? (isDimmer(describeAttribute(attribute)) ? min + intensity * (max - min) : homeValue);
}

function movedBy(
  changed: Attribute,
  values: PreviewValues,
  attributes: readonly Attribute[],
  read: ReadPercent,
): Partial<LampOutput> {
  const { key, homeValue } = changed;
  const text = describeAttribute(changed);
  if (isAside.test(text)) return {};
  const value = values[key] ?? homeValue;
  const share = shareOfRange(changed, value);
  const physical = (from: number, to: number) => physicalValueAtPercent(changed, value, from, to);
  const has = (...words: string[]) => words.some((word) => text.includes(word));
  const places = (axis: string) => has('gobo') && has(`offset${axis}`, `position${axis}`, `pos${axis}`);
  if (isDimmer(text)) return { intensity: share };
  if (has('pan')) return { pan: physical(-270, 270) };
  if (has('tilt')) return { tilt: physical(-135, 135) };
  if (has('zoom', 'beamangle')) return { zoom: physical(1, 120) };
  if (has('frost')) return { frost: share };
  if (has('iris')) return { iris: irisFromDmx(attributes, read) };
  if (has('gobo') && has('scale')) return { goboScale: physical(0.1, 2) };
  if (places('x')) return { goboOffsetX: physical(-1, 1) };
  return places('y') ? { goboOffsetY: physical(-1, 1) } : {};
}

/** The picture of an animation wheel is no gobo, though some files list it as one. */
function gobosOf(attributes: readonly Attribute[], read: ReadPercent, wheels: readonly GdtfWheel[]) {
  const slots = wheels.flatMap((wheel) => wheel.slots);
  const moving = new Set(slots.flatMap(({ imageUrl, animationSystem }) => (animationSystem ? (imageUrl ?? []) : [])));
  const active = activeGobosFromDmx(attributes, read);
  const gobos = active.filter(({ imageUrl }) => !imageUrl || !moving.has(imageUrl));
  const images = gobos.flatMap(({ imageUrl }) => imageUrl ?? []);
  const animationWheel = animationWheelFromDmx(attributes, read, wheels);
  const rotation = goboRotationFromDmx(attributes, read, gobos[0]?.wheel);
  const shake = goboShakeFromDmx(attributes, read, gobos[0]?.wheel);
  return {
    gobo: active.length > 0 || animationWheel !== undefined,
    goboUrl: images[0],
    goboUrls: images.length > 1 ? images : undefined,
    animationWheel,
    goboRotation: rotation.angle,
    goboRotationSpeed: rotation.speed,
    goboShakeAmount: shake.amount,
    goboShakeSpeed: shake.speed,
  };
}

/** Colours count from the moment in which somebody sets one: at home many lamps mix none at all. */
function colourOf(attributes: readonly Attribute[], read: ReadPercent, setKeys: ReadonlySet<string>) {
  const colours = attributes.filter(({ group, key }) => group === 'colour' || isColourMixKey(key));
  if (!colours.some(({ key }) => setKeys.has(key))) return {};
  const { red, green, blue } = new LampLight(colours).read(read);
  return { colour: rgbPercentToHex(red, green, blue) };
}
