import type { PrismFacetTransform } from '../records/gdtf';

/** How far each end of a framing blade is in, 0..1, and the turn of the whole frame in degrees. */
export interface FramingBlades {
  blade1A: number;
  blade1B: number;
  blade2A: number;
  blade2B: number;
  blade3A: number;
  blade3B: number;
  blade4A: number;
  blade4B: number;
  rotation: number;
}

/** The part of an animation wheel that lies in the beam. */
export interface AnimationWheelState {
  wheel: string;
  imageUrl?: string;
  /** How far it is in, 0..1. */
  insertion: number;
  /** The beam's middle on the picture, which spans -1..1 both ways, and the beam's radius there. */
  x: number;
  y: number;
  radius: number;
  /** Degrees, and degrees a second. */
  angle: number;
  speed: number;
}

export type StrobeStyle =
  'open' | 'closed' | 'strobe' | 'pulse' | 'pulse-open' | 'pulse-close' | 'random' | 'random-pulse';

/** What one lamp does, as a record: for a lamp that no DMX drives. Angles are degrees. */
export interface LampOutput {
  /** 0..1, as are iris, focus and frost. */
  intensity: number;
  colour: string;
  pan: number;
  tilt: number;
  /** Full angle. */
  zoom: number;
  iris: number;
  focus: number;
  frost: number;
  strobeHz: number;
  strobeStyle?: StrobeStyle;
  strobeDutyCycle?: number;
  gobo: boolean;
  goboUrl?: string;
  /** All pictures, when several wheels are in. */
  goboUrls?: readonly string[];
  goboRotation: number;
  goboRotationSpeed: number;
  goboScale: number;
  goboOffsetX: number;
  goboOffsetY: number;
  goboShakeAmount: number;
  goboShakeSpeed: number;
  animationWheel?: AnimationWheelState;
  prism: boolean;
  prismFacets: number;
  prismFacetTransforms?: readonly PrismFacetTransform[];
  prismRotation: number;
  prismRotationSpeed: number;
  framing: FramingBlades;
}

export const openFrame: Readonly<FramingBlades> = {
  blade1A: 0,
  blade1B: 0,
  blade2A: 0,
  blade2B: 0,
  blade3A: 0,
  blade3B: 0,
  blade4A: 0,
  blade4B: 0,
  rotation: 0,
};

/** A dark lamp that looks straight on, with nothing in its beam. */
export const defaultBeamState: Readonly<LampOutput> = {
  intensity: 0,
  colour: 'rgb(255, 255, 255)',
  pan: 0,
  tilt: 0,
  zoom: 32.5,
  iris: 1,
  focus: 1,
  frost: 0,
  strobeHz: 0,
  gobo: false,
  goboRotation: 0,
  goboRotationSpeed: 0,
  goboScale: 1,
  goboOffsetX: 0,
  goboOffsetY: 0,
  goboShakeAmount: 0,
  goboShakeSpeed: 0,
  prism: false,
  prismFacets: 1,
  prismRotation: 0,
  prismRotationSpeed: 0,
  framing: openFrame,
};
