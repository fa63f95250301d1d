/*
 * Stores the master opacity of the pixel mapper as a level move, held to 0 to 1 beforehand.
 */
import { clampNumber } from '../../../domain/core/numbers';
import type { App } from '../../app/app';
import { moveLevel } from '../level-moves';

/** Over all layers, 0 to 1. */
export function setPixelMapperOpacity(app: App, opacity: number): void {
  moveLevel(app, 'Set pixel mapper opacity', ({ pixelMapper }) => {
    pixelMapper.masterOpacity = clampNumber(opacity, 0, 1);
  });
}
