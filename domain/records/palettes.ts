import type { CueValues } from './cues';
import type { EffectInstance } from './effects';
import type { PixelMapperSnapshot } from './pixel-mapper';

/** In which order a timed change or a fan takes its fixtures. */
export type OverlapDirection = 'normal' | 'reverse' | 'inward' | 'outward' | 'random';

export interface Group {
  id: string;
  number: number;
  name: string;
  /** Fixtures or cells, in the operator's order. */
  fixtureIds: string[];
  buttonDrawingId?: string;
}

export type PaletteType = 'colour' | 'position' | 'beam' | 'gobo' | 'intensity' | 'effects' | 'pixel-map' | 'all';

export interface Palette {
  id: string;
  number: number;
  name: string;
  /** Its keys show the picture alone. */
  hideName?: boolean;
  type: PaletteType;
  mode: 'programmed' | 'selected' | 'individual';
  recallScope?: 'global' | 'fixture';
  values: CueValues;
  effects: EffectInstance[];
  pixelMapper?: PixelMapperSnapshot;
  fadeInTime?: number;
  fadeOutTime?: number;
  overlapTime?: number;
  overlapDirection?: OverlapDirection;
  effectAction?: 'retrigger' | 'start-stop';
  buttonDrawingId?: string;
  /** Artwork of older shows. */
  buttonSvg?: string;
  updatedAt: number;
}
