import {
  Activity,
  Aperture,
  Crosshair,
  Lightbulb,
  type LucideIcon,
  Move,
  Paintbrush,
  Palette,
  SlidersHorizontal,
  SlidersVertical,
} from 'lucide-react';
import type { AttributeFamily } from '../../../domain/records/fixture-types';
import type { PaletteType } from '../../../domain/records/palettes';

/** The banks of the Attribute Editor. */
export const attributeFamilyIcons: Readonly<Record<AttributeFamily, LucideIcon>> = {
  dimmer: Lightbulb,
  position: Move,
  colour: Palette,
  beam: Crosshair,
  gobo: Aperture,
  shape: Activity,
  control: SlidersHorizontal,
};

export const paletteTypeIcons: Readonly<Record<PaletteType, LucideIcon>> = {
  colour: Palette,
  position: Move,
  beam: Crosshair,
  gobo: Aperture,
  intensity: Lightbulb,
  effects: Activity,
  'pixel-map': Paintbrush,
  all: SlidersVertical,
};

/** The accent of each type, right for the theme that is on. */
export const paletteTypeColour = (type: PaletteType) => `var(--family-${type})`;

/** What the fixture-type editor offers as keys. */
export const standardAttributeKeys: readonly string[] = [
  'dimmer',
  ...['red', 'green', 'blue', 'white', 'amber', 'uv', 'cyan', 'magenta', 'yellow'],
  ...['pan', 'tilt', 'zoom', 'iris', 'focus', 'shutter', 'strobe'],
  ...['gobo', 'goboRotate', 'prism', 'prismRotate', 'frost', 'speed'],
];

/** The banks have the accents of the palettes that go with them. */
const bankPalettes: Readonly<Record<AttributeFamily, PaletteType>> = {
  dimmer: 'intensity',
  position: 'position',
  colour: 'colour',
  beam: 'beam',
  gobo: 'gobo',
  shape: 'effects',
  control: 'all',
};

export const attributeFamilyColour = (family: AttributeFamily) => paletteTypeColour(bankPalettes[family]);
