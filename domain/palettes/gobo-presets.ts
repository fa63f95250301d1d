import { clampNumber } from '../core/numbers';
import { isPercentInChannelFunction } from '../fixtures/channel-functions';
import { isWheel, plainGoboName } from '../fixtures/wheels';
import type { ChannelFunction } from '../records/fixture-types';
import { readOptics } from '../visualiser/lamp-optics';
import { placesThatTurn, restsStill, rotationLabel, speedRange, stillLabel } from './gobo-turns';
import { normalisePaletteName } from './names';
import type { DescribedAttribute, PresetValue, Slot } from './presets';

const shakeLabel = /shake/i;
const movementLabel =
  /rotate|rotation|spin|shake|index|speed|clockwise|\b(cw|ccw|slow|medium|med|fast|stop|stopped)\b/i;
const openLabel = /\b(open|clear|none)\b/i;
const emptyLabel = /\b(reserved|unused|not used|no function)\b/i;
const wheelOutLabel = /\b(off|none|open|clear|disabled)\b/i;

/** What takes the gobos of all wheels out, then the gobos, then what moves them. */
export function goboPresets(gobos: readonly DescribedAttribute[]): PresetValue[] {
  const wheels = gobos.filter(isWheel);
  const goboWheels = wheels.filter((wheel) => !isAnimationWheel(wheel));
  const others = gobos.filter((gobo) => !isWheel(gobo));
  // Where the gobo turns by itself, a wheel that turns as a whole takes it out of the light.
  const moving = others.length > 0 ? others : gobos;
  return [
    ...goboWheels.map(openPreset),
    ...goboWheels.flatMap((wheel) => placePresets(wheel, gobos)),
    ...moving.flatMap((gobo) => [...rotationPresets(gobo), ...shakePresets(gobo)]),
    ...wheels.filter(isAnimationWheel).flatMap(animationPresets),
  ];
}

const movementName = /^(?:(?:no|slow|medium|fast) rotation|gobo shake (?:on|off)|animation wheel (?:on|off))$/i;

/** The same for the palettes of several types. */
export function gobosFirst<Named extends { name: string }>(palettes: readonly Named[]): Named[] {
  const moves = ({ name }: Named) => movementName.test(name);
  return [...palettes.filter((palette) => !moves(palette)), ...palettes.filter(moves)];
}

function preset(name: string, { key, min, max }: DescribedAttribute, value: number): PresetValue {
  return { name: name.trim(), attribute: key, value: clampNumber(value, min, max) };
}

const isAnimationWheel = ({ text }: DescribedAttribute) => /\banimation\s*wheel/.test(text);

const functionsOf = ({ gdtf }: DescribedAttribute): readonly ChannelFunction[] => gdtf?.channelFunctions ?? [];

const slotValue = (slots: readonly Slot[], label: RegExp) => slots.find((slot) => label.test(slot.label))?.value;

const highest = (slots: readonly Slot[], { max }: DescribedAttribute) =>
  slots.length > 0 ? Math.max(...slots.map(({ value }) => value)) : max;

/** Lasers always have a pattern, and go back to their first. */
function openPreset(wheel: DescribedAttribute): PresetValue {
  const places = [wheel.homeValue, ...wheel.slots.map(({ value }) => value)];
  const open = places.find((place) => readOptics([wheel], () => place).gobos.every(({ slot }) => !slot));
  return preset('No Gobo', wheel, open ?? wheel.homeValue);
}

/** Where a wheel has a gobo in several places, it takes that in which the gobo can turn. */
function placePresets(wheel: DescribedAttribute, gobos: readonly DescribedAttribute[]): PresetValue[] {
  const turning = placesThatTurn(wheel, gobos);
  const canTurn = ({ value }: PresetValue) => turning.some((own) => isPercentInChannelFunction(wheel, own, value));
  const places = new Map<string, PresetValue>();
  for (const slot of wheel.slots) {
    const place = preset(goboName(wheel, slot), wheel, slot.value);
    const key = normalisePaletteName(place.name);
    const known = places.get(key);
    // A second name for the same value is that of another mode of the lamp.
    const isNew = !known && ![...places.values()].some(({ value }) => value === place.value);
    if (place.name && (isNew || (known && canTurn(place) && !canTurn(known)))) places.set(key, place);
  }
  return [...places.values()];
}

/** Empty for a place without a gobo, or where the wheel itself moves. */
function goboName(wheel: DescribedAttribute, { label, slotName = '', value }: Slot): string {
  const own = functionsOf(wheel).find((one) => isPercentInChannelFunction(wheel, one, value));
  const { attributeName = '', channelSets = [] } = own ?? {};
  if (openLabel.test(label) || emptyLabel.test(label) || /spin|shake|random|audio/i.test(attributeName)) return '';
  if (!movementLabel.test(label)) {
    // On the second wheel the others are "Gobo 2 Gobo 1" and "Gobo 2 Gobo 3".
    const isWheelToo = label === own?.label && channelSets.filter((set) => set.label.trim()).length > 1;
    return isWheelToo ? `${label} ${label}` : label;
  }
  const name = plainGoboName(channelSets.find((set) => isPercentInChannelFunction(wheel, set, value))?.label ?? '');
  const moves = movementLabel.test(label.replace(/\b(index|rotate|rotation)\b/gi, ''));
  return moves || openLabel.test(slotName) || !/^gobo\d*$/i.test(attributeName) ? '' : name;
}

const isRotation = ({ label }: Slot) => rotationLabel.test(label);

function rotates({ text, slots }: DescribedAttribute): boolean {
  return /rotate|rotation|spin|speed/.test(text) || slots.some(isRotation);
}

function rotationPresets(gobo: DescribedAttribute): PresetValue[] {
  if (!rotates(gobo)) return [];
  const rotations = gobo.slots.filter(isRotation);
  const still = restsStill(gobo) ? gobo.homeValue : (slotValue(rotations, stillLabel) ?? gobo.homeValue);
  // The picture of a laser also turns out of its plane.
  if (/rot ?[xy]\b/.test(gobo.text)) return [preset('No Rotation', gobo, still)];
  const described = speedRange(gobo);
  const [from, to] = described ?? [still, highest(rotations, gobo)];
  const named = (label: RegExp) => (described ? undefined : slotValue(rotations, label));
  return [
    preset('No Rotation', gobo, still),
    preset('Slow Rotation', gobo, named(/\bslow\b/i) ?? from + (to - from) / 3),
    preset('Medium Rotation', gobo, named(/\b(medium|med)\b/i) ?? from + ((to - from) * 2) / 3),
    preset('Fast Rotation', gobo, named(/\bfast\b/i) ?? to),
  ];
}

/** A wheel that has another place for each gobo that it shakes would put another one in. */
function shakePresets(gobo: DescribedAttribute): PresetValue[] {
  const selects = functionsOf(gobo).filter(
    ({ attributeName = '' }) => !/shake/i.test(attributeName) || /select|wheel/i.test(attributeName),
  );
  const shakes = gobo.slots.filter(
    ({ label, value }) =>
      shakeLabel.test(label) && !selects.some((own) => isPercentInChannelFunction(gobo, own, value)),
  );
  if (!gobo.text.includes('shake') && shakes.length === 0) return [];
  return [
    preset('Gobo Shake Off', gobo, slotValue(shakes, stillLabel) ?? gobo.homeValue),
    preset('Gobo Shake On', gobo, highest(shakes, gobo)),
  ];
}

function animationPresets(wheel: DescribedAttribute): PresetValue[] {
  if (/effects|macro/.test(wheel.text)) return [];
  const { slots, homeValue, max } = wheel;
  const ins = slots.filter(({ label }) => !wheelOutLabel.test(label));
  return [
    preset('Animation Wheel Off', wheel, slotValue(slots, wheelOutLabel) ?? homeValue),
    preset('Animation Wheel On', wheel, slotValue(ins, /\bmax\b/i) ?? ins[0]?.value ?? max),
  ];
}
