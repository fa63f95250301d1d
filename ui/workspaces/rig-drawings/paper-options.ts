import { paperSizes } from '../../../domain/rig-drawings/drawings';
import type { RigDrawingSettings } from '../../../domain/rig-drawings/records';

export const paperOptions = Object.entries(paperSizes).map(([value, { label }]) => ({
  value: value as RigDrawingSettings['paperSize'],
  label,
}));
