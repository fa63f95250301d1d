import { expect, it } from 'vitest';
import { lampValueCount, lampValue as V } from '../../../../domain/visualiser/lamp-values';
import { LampMotion } from './motion';

it.each([1 / 30, 1 / 60, 1 / 144])(
  'a head gets there without going past, and rests (%f s for each picture)',
  (seconds) => {
    const [shown, wanted] = [new Float32Array(lampValueCount), new Float32Array(lampValueCount)];
    wanted[V.pan] = 3;
    wanted[V.tilt] = -1;
    const motion = new LampMotion(shown, wanted);
    motion.start(0);
    let time = 0;
    let before = 0;
    while (motion.isMoving && time < 5) {
      motion.move(seconds);
      time += seconds;
      const pan = shown[V.pan] ?? 0;
      expect(pan).toBeGreaterThanOrEqual(before);
      expect(pan).toBeLessThanOrEqual(3);
      before = pan;
    }
    expect(shown[V.pan]).toBe(3);
    expect(shown[V.tilt]).toBe(-1);
    expect(time).toBeGreaterThan(0.7);
    expect(time).toBeLessThan(1.3);
  },
);

it('a head that follows a circle stays close behind', () => {
  const [shown, wanted] = [new Float32Array(lampValueCount), new Float32Array(lampValueCount)];
  const motion = new LampMotion(shown, wanted);
  let farthest = 0;
  for (let picture = 0; picture < 300; picture++) {
    wanted[V.pan] = Math.sin(picture / 30);
    motion.start(0);
    motion.move(1 / 60);
    if (picture > 60) farthest = Math.max(farthest, Math.abs((shown[V.pan] ?? 0) - (wanted[V.pan] ?? 0)));
  }
  expect(farthest).toBeLessThan(0.1);
});
