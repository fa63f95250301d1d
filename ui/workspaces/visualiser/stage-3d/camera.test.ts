/*
 * Checks that seeking the audience changes nothing on an unturned stage or for a camera moved by
 * hand, and otherwise takes the usual view round.
 */
import { expect, test } from 'vitest';
import { usualCamera } from '../cameras';
import { OrbitCamera } from './camera';

test('looks for the audience of a turned stage, unless somebody has turned the camera', () => {
  const aside = { ...usualCamera, position: { x: -20, y: 6, z: 1 } };
  const seek = (audience: number, from: typeof usualCamera) => {
    const camera = new OrbitCamera();
    camera.audience = audience;
    camera.set(from);
    camera.seekAudience();
    return camera.stored;
  };
  expect([seek(0, usualCamera), seek(Math.PI, aside)]).toEqual([usualCamera, aside]);
  const { x, z } = seek(Math.PI, usualCamera).position;
  // Half a turn flips both signs of the usual position.
  expect([Math.sign(x), Math.sign(z)]).toEqual([-1, -1]);
});
