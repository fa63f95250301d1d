import { capitalise } from '../../../domain/core/text';
import type { PaletteType } from '../../../domain/records/palettes';

export const paletteTypeName = (type: PaletteType) => (type === 'pixel-map' ? 'Pixel Map' : capitalise(type));
