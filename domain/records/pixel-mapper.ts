/**
 * Describes pictures painted on a canvas and where fixtures sit in them. Cells tie a fixture and
 * segment to a spot on a layout, and layers each name a generator and a way of blending. The live
 * settings and a stored palette both extend the same snapshot, so a look is a layout id, a tempo
 * and a list of layers in either.
 */
export interface PixelMapperCell {
  id: string;
  fixtureId: string;
  /** Index into the fixture type's segments; -1 stands for all of them. */
  segment: number;
  x: number;
  y: number;
  rotation?: number;
  scaleX?: number;
  scaleY?: number;
  mirrorX?: boolean;
  mirrorY?: boolean;
  layoutPosition?: { x: number; y: number; unit: number; unitX?: number; unitY?: number };
  layoutLinked?: boolean;
}

export interface PixelMapperLayout {
  id: string;
  name: string;
  width: number;
  height: number;
  cells: PixelMapperCell[];
}

export type PixelGenerator =
  | 'solid'
  | 'gradient'
  | 'rainbow'
  | 'bars'
  | 'waves'
  | 'noise'
  | 'sparkle'
  | 'chase'
  | 'horizontal-wipe'
  | 'vertical-wipe'
  | 'diagonal-wipe'
  | 'radial-wipe'
  | 'spiral'
  | 'twinkle'
  | 'fire'
  | 'water'
  | 'plasma'
  | 'ripple'
  | 'pulse'
  | 'pixel-bounce'
  | 'snake'
  | 'rainbow-scroll'
  | 'colour-noise'
  | 'strobe'
  | 'matrix-rain'
  | 'audio-reactive';

/**
 * 'replace' and 'normal' are separate names, so code that switches over the modes has to handle
 * both.
 */
export type PixelBlendMode = 'replace' | 'add' | 'multiply' | 'screen' | 'overlay' | 'max' | 'min' | 'normal';

export interface PixelMapperLayer {
  id: string;
  name: string;
  enabled: boolean;
  generator: PixelGenerator;
  blendMode: PixelBlendMode;
  opacity: number;
  speed: number;
  scale: number;
  offset: number;
  offsetX: number;
  offsetY: number;
  width: number;
  spawnRate: number;
  colourA: string;
  colourB: string;
  bpmSync: boolean;
  positionX: number;
  positionY: number;
  rotation: number;
  blur: number;
  reverse: boolean;
}

/** A stored look. */
export interface PixelMapperSnapshot {
  /**
   * Only a reference: the layout itself is a record of its own, and several looks may name the
   * same one.
   */
  layoutId: string;
  bpm: number;
  layers: PixelMapperLayer[];
}

export interface PixelMapperSettings extends PixelMapperSnapshot {
  enabled: boolean;
  masterOpacity: number;
  previewMode: 'full' | 'fixtures';
}

export interface PixelMapperPalette extends PixelMapperSnapshot {
  id: string;
  number: number;
  name: string;
}

/** 0..1 each. */
export interface PixelColour {
  red: number;
  green: number;
  blue: number;
  alpha: number;
}

/** The painted canvas, row by row from the top left. */
export interface PixelFrame {
  width: number;
  height: number;
  /**
   * With a width of 4, the pixel in column 1 of row 2, both counted from zero, is at index 2 * 4 +
   * 1 = 9.
   */
  pixels: PixelColour[];
}
