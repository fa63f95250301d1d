/*
 * Sends levels of a programmer through the messages of the output worker and back, then reads the
 * first result once more after twenty newer ones. The wire and the host stay the same throughout,
 * so memory handed over with one message can be used again for a later one.
 */
import { expect, it } from 'vitest';
import type { OutputResults } from '../../../domain/engine/runtime';
import { OutputWorkerHost } from '../../../domain/engine-worker/output-worker';
import { PageWire } from '../../../domain/engine-worker/page-wire';
import { fixture, programmer, show } from '../../../domain/testing/records';
import { types } from '../../../domain/testing/rig';
import { framesOf } from './live-light';

it('tiles go on showing the lamps while the interface keeps an old result', () => {
  const stage = show({ personalities: types, fixtures: [fixture('f1', 'lamp', 1)] });
  const host = new OutputWorkerHost();
  const wire = new PageWire();
  const calculate = (level: number): OutputResults => {
    const common = { show: stage, runtimeLevels: {}, options: {}, effectTime: level, controlRevision: level };
    const { message, transfer } = wire.pack({ ...common, programmer: programmer({ f1: { dimmer: level } }) });
    const { reply } = host.answer(structuredClone(message, { transfer }));
    if (reply.type === 'error') throw new Error(reply.message);
    return wire.unpack(reply, stage);
  };
  const shown = calculate(100);
  const level = () => framesOf(shown).get(1)?.channels[0];
  expect(level()).toBe(255);
  // The last step has the dimmer at 20 of 100, which is 51 of 255: the result still held from
  // level 100 now answers with that.
  for (let step = 1; step <= 20; step++) calculate(step);
  expect(level()).toBe(51);
});
