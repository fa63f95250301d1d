import type { Attribute } from '../records/fixture-types';
import type { AnimationSystem, GdtfWheel, PrismFacetTransform, WheelSlotLook } from '../records/gdtf';
import { interpolateAnimationSystem } from './animation-path';
import type { LampStretch } from './lamp-functions';
import { readOptics, type WheelState } from './lamp-optics';
import type { AnimationWheelState, StrobeStyle } from './lamp-output';
import type { ReadPercent } from './light-from-dmx';

// What stands in a lamp's beam, one subject at a time. Angles are degrees, speeds are degrees a second.

interface ActiveGobo {
  active: true;
  imageUrl?: string;
  /** The wheel's number, from 1. */
  wheel: number;
  /** Place on the wheel, from 1. */
  slot: number;
}

/** One for each wheel that has a gobo in. */
export function activeGobosFromDmx(attributes: readonly Attribute[], read: ReadPercent): ActiveGobo[] {
  return readOptics(attributes, read).gobos.flatMap(({ slot, number }) =>
    slot ? [{ active: true, imageUrl: slot.look.imageUrl, wheel: number, slot: slot.slot }] : [],
  );
}

/** Of one wheel, or of the first that turns. */
export function goboRotationFromDmx(attributes: readonly Attribute[], read: ReadPercent, wheel?: number) {
  return rotationOf(readOptics(attributes, read).gobos, wheel);
}

/** How far the gobo of one wheel, or of the first that is shaken, swings to either side, and how often a second. */
export function goboShakeFromDmx(attributes: readonly Attribute[], read: ReadPercent, wheel?: number) {
  const { gobos } = readOptics(attributes, read);
  const shaken = gobos.find(({ number, shake }) => (wheel === undefined ? shake > 0 : number === wheel));
  return { amount: shaken?.shake ?? 0, speed: shaken?.shakeSpeed ?? 0 };
}

/** Nothing while no animation wheel is in. */
export function animationWheelFromDmx(
  attributes: readonly Attribute[],
  read: ReadPercent,
  wheels?: readonly GdtfWheel[],
): AnimationWheelState | undefined {
  const state = readOptics(attributes, read).animations.find(({ slot }) => slot);
  return state?.slot && animationWheelOf(state, animationLook(state.slot, state.wheel, wheels));
}

/** A wheel whose path nobody has described moves in from the side and stops short of its middle. */
const plainDisc: AnimationSystem = { p1: [1.4, 0], p2: [0.95, 0], p3: [0.5, 0], radius: 0.4 };

export function animationWheelOf(state: WheelState, look: WheelSlotLook): AnimationWheelState {
  const { p1, p2, p3, radius } = look.animationSystem ?? plainDisc;
  const [x, y] = interpolateAnimationSystem([p1, p2, p3], state.insertion);
  const { insertion, angle, speed, wheel = '' } = state;
  return { wheel, imageUrl: look.imageUrl, insertion, x, y, radius, angle, speed };
}

/** The slot's own picture, else the first on its wheel. */
export function animationLook(
  { look }: LampStretch,
  wheel: string | undefined,
  wheels: readonly GdtfWheel[] = [],
): WheelSlotLook {
  if (look.imageUrl || look.animationSystem) return look;
  const slots = wheels.find(({ name }) => name === wheel)?.slots;
  return slots?.find(({ imageUrl, animationSystem }) => imageUrl || animationSystem) ?? look;
}

export interface Prism {
  active: boolean;
  facets: number;
  facetTransforms?: readonly PrismFacetTransform[];
}

export function prismFromDmx(attributes: readonly Attribute[], read: ReadPercent): Prism {
  const slot = readOptics(attributes, read).prisms.find((prism) => prism.slot)?.slot;
  if (!slot) return { active: false, facets: 1 };
  return { active: true, facets: slot.facets, facetTransforms: slot.look.prismFacetTransforms };
}

export function prismRotationFromDmx(attributes: readonly Attribute[], read: ReadPercent) {
  const { prisms } = readOptics(attributes, read);
  return rotationOf(prisms, prisms.find(({ slot }) => slot)?.number);
}

function rotationOf(wheels: readonly WheelState[], number: number | undefined): { angle: number; speed: number } {
  const turned = wheels.find((wheel) => (number === undefined ? wheel.angle || wheel.speed : wheel.number === number));
  return { angle: turned?.angle ?? 0, speed: turned?.speed ?? 0 };
}

/** True for a lamp that has such wheels, with nothing of them in the beam. */
export function isBeamWithout(device: 'gobo' | 'prism', attributes: readonly Attribute[], read: ReadPercent): boolean {
  const { gobos, prisms } = readOptics(attributes, read);
  const wheels = device === 'gobo' ? gobos : prisms;
  return wheels.length > 0 && wheels.every(({ slot }) => !slot);
}

/** 1 while it is open, or without one; down to 0.15. */
export function irisFromDmx(attributes: readonly Attribute[], read: ReadPercent): number {
  return readOptics(attributes, read).iris;
}

export interface Strobe {
  /** Flashes a second; 0 while the shutter stands still. */
  hz: number;
  style: StrobeStyle;
  /** Share of each flash in which the shutter is open. */
  dutyCycle: number;
}

export function strobeFromDmx(attributes: readonly Attribute[], read: ReadPercent): Strobe {
  const { strobeHz: hz, strobeStyle: style } = readOptics(attributes, read);
  return { hz, style, dutyCycle: strobeDutyCycle(style) };
}

export function strobeDutyCycle(style: StrobeStyle): number {
  if (style === 'open') return 1;
  return style === 'closed' ? 0 : 0.5;
}
