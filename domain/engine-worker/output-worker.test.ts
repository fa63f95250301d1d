import { expect, it } from 'vitest';
import type { Handover } from '../engine/fast/handover';
import type { Show } from '../records/show';
import { cue, cueList, cueValues, fixture, programmer, show, step } from '../testing/records';
import { types } from '../testing/rig';
import { OutputWorkerHost } from './output-worker';
import { PageWire } from './page-wire';

/** A page with its worker. Gives the dimmer and the pan of the spot at a moment. */
function openPage(handover?: Handover) {
  const host = new OutputWorkerHost();
  const wire = new PageWire();
  host.goOnWith(handover && structuredClone(handover));
  const common = { programmer: programmer({}), runtimeLevels: {}, options: {}, controlRevision: 1 };
  const look = (stage: Show, effectTime: number) => {
    const { reply } = host.answer(wire.pack({ ...common, show: stage, effectTime }).message);
    if (reply.type === 'error') throw new Error(reply.message);
    const { engine } = wire.unpack(structuredClone(reply), stage);
    return [engine.value('f1', 'dimmer'), engine.value('f1', 'pan')].map((value) => Math.round(value ?? 0));
  };
  return { host, look };
}

it('goes on with the light of a page that has gone, from where the lamps stood', () => {
  const timing = { fadeIn: 10, fadeOut: 10 };
  const steps = [cueValues({ f1: { dimmer: 100, pan: 0 } }), cueValues({ f1: { dimmer: 0, pan: 100 } })];
  const list = cueList(
    'list',
    steps.map((values, place) => step(`s${place}`, cue(values, timing))),
    { showCueDirectOutput: true },
  );
  const at = (currentStepIndex: number, started: number) =>
    show({
      personalities: types,
      fixtures: [fixture('f1', 'spot', 1)],
      cueLists: [{ ...list, active: true, currentStepIndex, stepStartedAt: started * 1000 }],
    });
  const first = openPage();
  first.look(at(0, 1000), 1000);
  first.look(at(0, 1000), 1005);
  // It leaves a look that no cue holds.
  expect(first.look(at(1, 1005), 1007)).toEqual([40, 40]);

  // Its light stands until the lamps follow, and then catches up.
  const next = openPage(first.host.handOver(true));
  next.host.beginSending();
  next.look(show({ id: 'demo' }), 1008);
  const waiting = [1009, 1009.4].map((time) => next.look(at(1, 1005), time));
  next.host.light(1009.4);
  const after = [1009.4, 1010, 1013].map((time) => next.look(at(1, 1005), time));
  expect([...waiting, ...after]).toEqual([
    [40, 40],
    [40, 40],
    [40, 40],
    [34, 49],
    [10, 85],
  ]);

  // One that has turned its clock back misses nothing.
  const late = openPage(first.host.handOver(true));
  late.host.beginSending();
  late.look(show({ id: 'demo' }), 1008);
  late.look(at(1, 1005), 1007);
  late.host.light(1007);
  expect([1007, 1008, 1009].map((time) => late.look(at(1, 1005), time))).toEqual([
    [40, 40],
    [35, 48],
    [30, 55],
  ]);

  // A list that has gone on meanwhile begins its fade there.
  expect(openPage(first.host.handOver(true)).look(at(0, 1008.5), 1009)).toEqual([40, 40]);

  // Unless it is known when the last picture was.
  const revived = openPage(first.host.handOver());
  expect(revived.look(at(1, 1005), 1009)).toEqual([30, 55]);
});

it('has nothing to catch up with after light that rests', () => {
  const { host, look } = openPage();
  const stage = show({ personalities: types, fixtures: [fixture('f1', 'spot', 1)] });
  for (const time of [1000, 1005]) look(stage, time);
  expect(host.handOver(true)?.endedAt).toBeUndefined();
});
