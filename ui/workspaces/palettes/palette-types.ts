import { capitalise } from '../../../domain/core/text';
import type { PaletteType } from '../../../domain/palettes/records';

export const paletteTypeName = (type: PaletteType) => (type === 'pixel-map' ? 'Pixel Map' : capitalise(type));
