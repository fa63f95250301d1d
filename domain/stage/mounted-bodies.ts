import type { Personality } from '../records/fixture-types';
import type { Vector3 } from '../records/scene';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { isDrawnStanding } from '../visualiser/gdtf-models';
import { wayInSpace } from './placement';

/** Degrees from straight up or down: a lamp that is tilted less still hangs or stands. */
export const mostTilt = 50;

/** The way from what a lamp is mounted on to its body, of length 1. */
export const bodyTowards = (type: Personality | undefined, placement: VisualiserLayoutPosition): Vector3 =>
  wayInSpace(placement, { x: 0, y: type && isDrawnStanding(type) ? 1 : -1, z: 0 });

export const isBodyUp = (type: Personality | undefined, placement: VisualiserLayoutPosition) =>
  bodyTowards(type, placement).y > Math.cos((mostTilt / 180) * Math.PI);
