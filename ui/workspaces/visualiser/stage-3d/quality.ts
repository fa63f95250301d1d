import type { VisualiserSettings } from '../../../../domain/visualiser/visualiser-settings';
import type { GoboMethod } from './shaders/haze';

/** All three show the same brightness and colours: a show programmed at low looks right at high. */
export interface Quality {
  /** Size of the haze's picture beside the whole one. */
  hazeSize: number;
  gobos: GoboMethod;
  /** The floor mirrors the beams. */
  mirror: boolean;
  /** Steps towards a lamp in search of what hides it: from surfaces, and from places in the haze. */
  shadowSteps: number;
  hazeShadowSteps: number;
  /** How many times the picture is halved for glare. */
  glareLevels: number;
}

export type QualityName = VisualiserSettings['quality'];

/** The least first. */
export const qualityNames: readonly QualityName[] = ['low', 'medium', 'high'];

export const qualities: Readonly<Record<QualityName, Quality>> = {
  low: {
    hazeSize: 1 / 3,
    gobos: 'brightness',
    mirror: false,
    shadowSteps: 0,
    hazeShadowSteps: 0,
    glareLevels: 3,
  },
  medium: { hazeSize: 1 / 2, gobos: 'rays', mirror: false, shadowSteps: 10, hazeShadowSteps: 0, glareLevels: 4 },
  high: { hazeSize: 1 / 2, gobos: 'rays', mirror: true, shadowSteps: 16, hazeShadowSteps: 8, glareLevels: 5 },
};
