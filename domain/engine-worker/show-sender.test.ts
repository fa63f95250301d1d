import { expect, it } from 'vitest';
import { finish } from '../core/steps';
import { cueValue } from '../engine/cue-columns';
import { mutateLiveShowState } from '../engine/live-show';
import type { Fixture } from '../records/patch';
import { cue, cueList, cueValues, effect, fixture, playback, show, step } from '../testing/records';
import { ShowReceiver } from './show-receiver';
import { type ShowChange, ShowSender } from './show-sender';

it('leaves unchanged parts of the show the same objects on the other side', () => {
  const steps = ['a', 'b'].map((id) => step(id, cue(cueValues({ f1: { pan: 20 } }), { id })));
  let current = show({
    fixtures: [fixture('f1', 'spot', 1)],
    cueLists: ['one', 'two'].map((id) => cueList(id, steps, { stepStarts: { a: 1 } })),
    playbacks: [playback('pb')],
    effects: [effect('pan-sweep', ['f1'])],
  });
  const sender = new ShowSender();
  const receiver = new ShowReceiver();
  const send = () => {
    const change = structuredClone(sender.change(current)) as ShowChange;
    return { change, received: receiver.apply(change) };
  };

  const { received: before } = send();
  const values = before.cueLists[0]?.steps[1]?.cue.values;
  expect(values && cueValue(values, 'f1', 'pan')).toEqual({ value: 20 });

  // A GO copies every running record of the show, but only one list says anything new.
  current = mutateLiveShowState(current, ({ cueLists: [list] }) => Object.assign(list ?? {}, { active: true }), 'now');
  const { change, received: after } = send();
  expect(change.fresh.map(({ kind }) => kind)).toEqual(['cueList']);
  expect(change.fields.map(({ key }) => key)).toEqual(['cueLists']);
  expect(after.cueLists[0]).toMatchObject({ id: 'one', active: true });
  expect(after.cueLists[0]?.steps).toBe(before.cueLists[0]?.steps);
  expect(after.cueLists[1]).toBe(before.cueLists[1]);
  expect([after.playbacks, after.effects, after.fixtures]).toEqual([before.playbacks, before.effects, before.fixtures]);
  expect(after.playbacks).toBe(before.playbacks);

  // What nothing holds any more is forgotten, with everything in it.
  current = { ...current, cueLists: [] };
  const { change: removal } = send();
  expect(removal.dropped.length).toBe(2 + 1 + 2 * 3);
  current = { ...current, cueLists: [cueList('one', steps)] };
  expect(send().received.cueLists[0]?.steps[0]?.id).toBe('a');
});

it('sends fixtures ahead of the change that brings them, and forgets those that it leaves out', () => {
  const [first, second, third] = ['f1', 'f2', 'f3'].map((id) => fixture(id, 'spot', 1)) as [Fixture, Fixture, Fixture];
  const before = show({});
  const sender = new ShowSender();
  const receiver = new ShowReceiver();
  const send = (fixtures: Fixture[]) => {
    const change = structuredClone(sender.change({ ...before, fixtures })) as ShowChange;
    return { change, received: receiver.apply(change) };
  };
  send([first]);

  finish(
    sender.sendAhead(show({ fixtures: [first, second, third] }), (fresh) => receiver.take(structuredClone(fresh))),
  );
  const { change, received } = send([first, second]);
  expect([change.fresh, change.dropped.length]).toEqual([[], 1]);
  expect(received.fixtures).toEqual([first, second]);
  expect(send([third, second]).received.fixtures).toEqual([third, second]);
});
