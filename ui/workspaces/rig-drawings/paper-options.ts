/*
 * Turns the table of paper sizes into select options, each key becoming a value.
 */
import type { RigDrawingSettings } from '../../../domain/records/rig-drawings';
import { paperSizes } from '../../../domain/rig-drawings/drawings';

export const paperOptions = Object.entries(paperSizes).map(([value, { label }]) => ({
  value: value as RigDrawingSettings['paperSize'],
  label,
}));
