/*
 * Tests the way between a page and its output worker without a thread. FakeWorker takes the
 * thread's place but calculates with a real OutputWorkerHost, and its reply comes only when a test
 * calls answer. Some tests drive OutputEngineClient through request and read what its callback
 * pushed into results; others join a host and a PageWire directly. The worker, the clock and the
 * host's sends are variables that beforeEach renews and the client reads through closures. Lamp
 * levels are read as bytes, where 255 is 100 percent.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { letOthersIn } from '../core/steps';
import type { OutputEngineInput, OutputEngineResult } from '../engine/runtime';
import type { UniverseBytes } from '../output/sender';
import { bytes } from '../testing/desk';
import { cue, cueList, cueValues, effect, fixture, master, playback, programmer, show, step } from '../testing/records';
import { types } from '../testing/rig';
import { calculateFirstOutput, OutputEngineClient, type OutputWorker } from './client';
import type {
  AheadReply,
  CaughtUpMessage,
  LevelsMessage,
  OutputEngineReply,
  OutputEngineRequest,
  OutputResultReply,
} from './messages';
import { OutputWorkerHost } from './output-worker';
import { PageWire } from './page-wire';

/**
 * The parameter is never so that a listener for events of whatever shape fits here. The calls
 * below cast their event to never in return.
 */
type Listener = (event: never) => void;

/** A worker that answers when the test says so. */
class FakeWorker implements OutputWorker {
  readonly requests: OutputEngineRequest[] = [];
  readonly caughtUp: number[] = [];
  isTerminated = false;
  private readonly host = new OutputWorkerHost();
  private readonly listeners = new Map<string, Listener>();

  postMessage(message: OutputEngineRequest | LevelsMessage | CaughtUpMessage, transfer: ArrayBuffer[]): void {
    // Levels reach the host at once, while requests wait for answer. So showAhead can give a
    // picture for levels that have overtaken a calculation under way.
    if (message.type === 'levels') this.host.takeLevels(message);
    else if (message.type === 'caught-up') this.caughtUp.push(message.heard);
    else this.requests.push(structuredClone(message, { transfer }));
  }
  addEventListener(type: string, listener: Listener): void {
    this.listeners.set(type, listener);
  }
  terminate(): void {
    this.isTerminated = true;
  }
  get last(): OutputEngineRequest {
    return this.requests.at(-1) as OutputEngineRequest;
  }
  /** What the lamps get before the page has its next picture. */
  showAhead(): number | undefined {
    return this.host.calculateAhead()?.channels[0];
  }
  say(reply: AheadReply): void {
    this.listeners.get('message')?.({ data: reply } as never);
  }
  /**
   * The client handles the reply before this returns. If an input was waiting, it has been sent by
   * then and last is already the next request, so two answers in a row serve two requests.
   */
  answer(request = this.last, changes: Partial<OutputEngineReply> = {}): void {
    // The changes are laid over a finished reply: it can become an error and still keep its
    // sequence, without which the client would ignore it.
    const reply = { ...structuredClone(this.host.answer(request).reply), ...changes };
    this.listeners.get('message')?.({ data: reply } as never);
  }
  fail(message: string): void {
    this.listeners.get('error')?.({ message, preventDefault: () => {} } as never);
  }
}

const stage = show({
  personalities: types,
  fixtures: [fixture('f1', 'lamp', 1)],
  masters: [master('speed', 'speed')],
  playbacks: [playback('pb', { assignedType: 'master', assignedId: 'speed' })],
});
const first: OutputEngineInput = {
  show: stage,
  programmer: programmer({ f1: { dimmer: 100 } }),
  runtimeLevels: {},
  effectTime: 1000,
  options: {},
  controlRevision: 1,
};

/**
 * Here pb is a grand master, so its fader scales the lamp: with the dimmer at 100, a fader at 20
 * gives 20 percent of 255, which is 51.
 */
const dimmed = show({
  ...stage,
  masters: [master('grand', 'grand')],
  playbacks: [playback('pb', { assignedType: 'master', assignedId: 'grand', active: true, level: 100 })],
});

const dim = programmer({ f1: { dimmer: 20 } });

let worker: FakeWorker;
let results: OutputEngineResult[];
let errors: string[];
let now: number;
let client: OutputEngineClient;
let hostSends: Promise<void>;

beforeEach(() => {
  hostSends = Promise.resolve();
  worker = new FakeWorker();
  results = [];
  errors = [];
  now = 0;
  // The clock and hearAll are read at each call, so a test that assigns now or hostSends later
  // changes what this client sees.
  client = new OutputEngineClient((result) => results.push(result), {
    createWorker: () => worker,
    onError: (message) => errors.push(message),
    now: () => now,
    hearAll: () => hostSends,
  });
});

const dimmer = () => results.map(({ engine }) => bytes(engine, 1)[0]);

describe('the way to the output worker', () => {
  it('sends only what the worker does not have yet', () => {
    client.request(first);
    expect(worker.last).toMatchObject({ sequence: 1, showRevision: 1, show: { isWhole: true } });
    now = 7;
    worker.answer();
    expect(dimmer()).toEqual([255]);
    expect(results[0]?.timing.roundTripMs).toBe(7);

    client.request({ ...first, effectTime: 1004 });
    expect(worker.last).toMatchObject({ sequence: 2, showRevision: 1 });
    expect(Object.keys(worker.last)).not.toContain('show');
    expect(Object.keys(worker.last)).not.toContain('programmer');
    worker.answer();

    client.request({ ...first, show: { ...stage, blackout: true }, controlRevision: 2 });
    expect(worker.last.showRevision).toBe(2);
    expect(worker.last.show).toMatchObject({ fields: [{ key: 'blackout', value: true }], fresh: [] });
    worker.answer();
    expect(dimmer()).toEqual([255, 255, 0]);
  });

  it('calculates the newest of the inputs that came meanwhile', () => {
    client.request(first);
    // Revision 2 waits first, 4 replaces it, and 3 is dropped as older. The new options object
    // matters: with the same one, the result for revision 1 would pass as compatible and be shown.
    for (const revision of [2, 4, 3]) client.request({ ...first, options: {}, controlRevision: revision });
    worker.answer();
    expect(worker.requests.map(({ controlRevision }) => controlRevision)).toEqual([1, 4]);
    expect(results).toEqual([]);
    // A second reply to the first request carries sequence 1 while the wire is at 2, so the client
    // ignores it.
    worker.answer(worker.requests[0]);
    expect(results).toEqual([]);
    worker.answer();
    expect(results.length).toBe(1);
  });

  it.each<[string, Partial<OutputEngineInput>, number]>([
    ['other values of the same attributes', { programmer: programmer({ f1: { dimmer: 50 } }) }, 1],
    ['a speed fader', { runtimeLevels: { pb: { fader: 50 } } }, 1],
    ['another attribute', { programmer: programmer({ f1: { dimmer: 50, pan: 1 } }) }, 0],
    ['another show', { show: { ...stage, blackout: true } }, 0],
  ])('shows an older result while %s move', (_, change, expected) => {
    // The clock stays at 0, so the rule against a long silence lets nothing through and
    // isCompatible alone decides.
    client.request(first);
    client.request({ ...first, ...change, controlRevision: 2 });
    worker.answer();
    expect(results.length).toBe(expected);
    expect(worker.requests.length).toBe(2);
  });

  it('keeps the output moving when inputs come faster than answers', () => {
    const deliveries: number[] = [];
    client.request(first);
    // Inputs come every 20 ms and answers every 50 ms, so an input is waiting at each answer, and
    // its fresh copy of the show makes the pair incompatible. Only the silence rule is left: the
    // answer at 50 is held back, the one at 100 is shown.
    for (now = 20; now <= 1000; now += 10) {
      const before = results.length;
      if (now % 20 === 0) client.request({ ...first, show: { ...stage }, controlRevision: now });
      if (now % 50 === 0) worker.answer();
      if (results.length > before) deliveries.push(now);
    }
    // The first gap counts from 0, when the client was made. With answers 50 ms apart, a silence
    // of just under 100 may last until the next answer, hence the limit of 150.
    const gaps = deliveries.map((time, place) => time - (deliveries[place - 1] ?? 0));
    expect(Math.max(...gaps)).toBeLessThanOrEqual(150);
    expect(deliveries.at(-1)).toBeGreaterThan(850);
  });

  it('brings moved faders to the lamps before the page draws, and ends where the page does', () => {
    const full = { ...first, show: dimmed, runtimeLevels: { pb: { fader: 100 } } };
    const low = { ...full, runtimeLevels: { pb: { fader: 20 } } };
    let revision = 0;
    /** What the lamps show then, if anything new. */
    const draw = (input: OutputEngineInput) => {
      client.request({ ...input, controlRevision: ++revision });
      // Only an input that waits has levels to send. One that went straight to the worker as a
      // request makes this do nothing.
      client.sendLevels();
      return worker.showAhead();
    };
    draw(full);
    worker.answer();
    // The first of these is under way when the others come.
    expect([draw(full), draw(low), draw(low)]).toEqual([undefined, 51, undefined]);
    // A level and a change of the show belong together.
    expect(draw({ ...full, show: { ...dimmed, blackout: true } })).toBeUndefined();
    // This input replaces the waiting one with the blackout and has the show that the worker
    // knows, so its level may go ahead again.
    expect(draw(full)).toBe(255);
    worker.answer();
    worker.answer();
    expect(dimmer().at(-1)).toBe(255);
  });

  it('tells that it has caught up with a controller together with what came of it', async () => {
    const full = { ...first, show: dimmed, runtimeLevels: { pb: { fader: 100 } } };
    client.request(full);
    client.request({ ...full, show: { ...dimmed, blackout: true }, controlRevision: 2 });
    // An input is waiting here, so the client keeps the number until that input is sent.
    worker.say({ type: 'ahead', heard: 7 });
    // The client awaits hearAll before it tells anything, so the test has to yield before silence
    // proves something.
    await letOthersIn();
    expect(worker.caughtUp).toEqual([]);
    worker.answer();
    expect([worker.requests.length, worker.caughtUp]).toEqual([2, [7]]);
    // The host still has to send what came while the page was busy.
    let send = () => {};
    hostSends = new Promise((resolve) => {
      send = resolve;
    });
    worker.say({ type: 'ahead', heard: 8 });
    await letOthersIn();
    expect(worker.caughtUp).toEqual([7]);
    // Nothing waits any more, so the client tells as soon as the host is through, without another
    // request.
    send();
    await letOthersIn();
    expect(worker.caughtUp).toEqual([7, 8]);
  });

  it('gives the blind preview only while the programmer is blind', () => {
    client.request({ ...first, programmer: { ...first.programmer, blind: true } });
    worker.answer();
    client.request({ ...first, controlRevision: 2 });
    worker.answer();
    const preview = results.map(({ visualiserEngine }) => bytes(visualiserEngine, 1)[0]);
    expect([dimmer(), preview]).toEqual([
      [0, 255],
      [255, 255],
    ]);
    // Without blind, one object serves as both results, not two equal ones.
    expect(results[1]?.visualiserEngine).toBe(results[1]?.engine);
  });

  it('answers for an old result with the newest once its memory has gone back', () => {
    for (let frame = 1; frame <= 20; frame++) {
      const level = frame === 20 ? 100 : frame;
      client.request({ ...first, programmer: programmer({ f1: { dimmer: level } }), controlRevision: frame });
      // The page gives blocks away like a real one.
      for (const block of worker.last.blocks) expect(block.byteLength).toBeGreaterThan(0);
      worker.answer();
    }
    expect(results[19]?.engine.value('f1', 'dimmer')).toBe(100);
    expect(worker.last.blocks.length).toBe(1);
  });

  it('keeps the live result for as long as only the blind preview changes', () => {
    for (let frame = 1; frame <= 30; frame++) {
      const blind = { ...programmer({ f1: { dimmer: frame } }), blind: true };
      client.request({ ...first, programmer: blind, controlRevision: frame });
      worker.answer();
    }
    expect(results.at(-1)?.engine.value('f1', 'dimmer')).toBe(0);
    expect(results.at(-1)?.visualiserEngine.value('f1', 'dimmer')).toBe(30);
  });
});

it('a worker that is behind shows only the newest levels, and none that a picture has brought', () => {
  const host = new OutputWorkerHost();
  const wire = new PageWire();
  const input = { ...first, show: dimmed };
  const move = (fader: number) => {
    const levels = wire.packLevels({ ...input, runtimeLevels: { pb: { fader } } });
    if (levels) host.takeLevels(levels);
  };
  host.answer(wire.pack(input).message);
  // The levels pile up before the host calculates, and only the last counts: 20 percent of 255 is
  // 51. The second call then has nothing new to show.
  for (const fader of [10, 30, 20]) move(fader);
  expect([host.calculateAhead()?.channels[0], host.calculateAhead()]).toEqual([51, undefined]);
  // This level is older than the request after it. Once that is answered, the level must not come
  // out and overwrite the newer picture.
  move(40);
  host.answer(wire.pack(input).message);
  expect(host.calculateAhead()).toBeUndefined();
});

it('lamps under Highlight get their own light back, however long that has stood still', () => {
  const host = new OutputWorkerHost();
  const wire = new PageWire();
  const highlight = programmer({ f1: { dimmer: 100 } });
  const sent = [undefined, undefined, undefined, highlight, highlight, undefined, undefined].map((over) => {
    const input = { ...first, programmer: dim, highlight: over };
    const { reply, transfer } = host.answer(wire.pack(input).message);
    // The copy has to be made before the transfer below, which detaches the buffers that the reply
    // hands over.
    const frames = host.copyFrames(reply);
    structuredClone(reply, { transfer });
    return frames?.channels[0];
  });
  // A level that stands still stops being sent. After Highlight the 51 has to go out again
  // although the programmer stayed the same, because the lamps last got 255.
  expect(sent).toEqual([51, 51, undefined, 255, 255, 51, undefined]);
});

describe('without a worker', () => {
  // The actions are functions because this table is built before beforeEach has made a worker.
  const failures: [string, () => void, string][] = [
    ['an error event', () => worker.fail(''), 'The output engine worker stopped unexpectedly.'],
    ['an error reply', () => worker.answer(worker.last, { type: 'error', message: 'No memory' } as never), 'No memory'],
    [
      'a lost revision',
      () => worker.answer({ ...worker.last, show: undefined, showRevision: 7 }),
      'The output worker does not have the requested show revision.',
    ],
  ];

  it.each(failures)('goes on after %s', (_, fail, message) => {
    client.request(first);
    // The input under way is not lost: the client reports, ends the worker and calculates that
    // input on the page, all before this returns.
    fail();
    expect([errors, dimmer(), worker.isTerminated]).toEqual([[message], [255], true]);
    client.request({ ...first, show: { ...stage, blackout: true }, controlRevision: 2 });
    expect([errors, dimmer()]).toEqual([[message], [255, 0]]);
  });

  it('goes on when none can be started, and reports a failing calculation once', () => {
    const createWorker = () => {
      throw new Error('No workers here');
    };
    client = new OutputEngineClient((result) => results.push(result), {
      createWorker,
      onError: (message) => errors.push(message),
    });
    client.request(first);
    expect([errors, dimmer()]).toEqual([['No workers here'], [255]]);
    // Without fixtures the calculation throws. Three attempts bring the same message, which is
    // reported once, and none delivers a result.
    const broken = { ...first, show: { ...stage, fixtures: undefined as never } };
    for (let frame = 0; frame < 3; frame++) client.request(broken);
    expect(errors.length).toBe(2);
    client.request(first);
    expect(dimmer()).toEqual([255, 255]);
  });

  it('starts dark with a show that cannot be calculated', () => {
    const report = (message: string) => errors.push(message);
    expect(bytes(calculateFirstOutput(first, report).engine, 1)).toEqual([255]);
    // The universes are still there, so the dark output has a frame of zeros for each of the two.
    const dark = calculateFirstOutput({ ...first, show: { ...stage, fixtures: undefined as never } }, report);
    expect([bytes(dark.engine, 1), dark.engine.frames.length, errors.length]).toEqual([[0], 2, 1]);
  });

  it('does nothing after it was disposed', () => {
    client.request(first);
    client.dispose();
    // The fake worker replies even after terminate, so it is the client itself that must ignore
    // what comes late.
    worker.answer();
    client.request(first);
    expect([results.length, worker.requests.length, worker.isTerminated]).toEqual([0, 1, true]);
  });
});

it('refuses a change whose predecessor it never saw', () => {
  client.request(first);
  worker.answer();
  // This request holds only the change from revision 1 to 2. The new host below has no revision 1
  // to apply it to.
  client.request({ ...first, show: { ...stage, blackout: true }, controlRevision: 2 });
  const { reply } = new OutputWorkerHost().answer(worker.last);
  expect(reply).toMatchObject({
    type: 'error',
    message: 'The output worker cannot apply a live patch without the preceding show revision.',
  });
});

it('moves the light on while the page is late, who then gets what it would have got', () => {
  const turning = { ...stage, fixtures: [fixture('f1', 'spot', 1)], effects: [effect('pan-tilt-circle', ['f1'])] };
  const late = { ...first, show: turning, programmer: programmer({ f1: { dimmer: 100 } }) };
  const host = new OutputWorkerHost();
  const wire = new PageWire();
  const ask = (effectTime: number) => {
    const { reply } = host.answer(wire.pack({ ...late, effectTime }).message);
    return bytes(wire.unpack(structuredClone(reply) as OutputResultReply, turning).engine, 8);
  };
  const start = ask(1000);
  const carried: string[] = [];
  const carryOn = (seconds: number) =>
    host.carryOn(seconds, (frames) => carried.push(String(frames?.channels.slice(0, 8))));
  // The seconds count from the last answer, not from the previous step: 3 after 1000 is the moment
  // 1003 that the page asks for below.
  for (const seconds of [1, 2, 3]) carryOn(seconds);
  expect(new Set([String(start), ...carried]).size).toBe(4);
  expect(String(ask(1003))).toBe(carried[2]);

  host.answer(wire.pack({ ...late, show: stage, effectTime: 1004 }).message);
  // The head still goes back to its place.
  expect([carryOn(1), carryOn(2)]).toEqual([true, false]);
});

it('ends a fade for a page that is silent, and takes nothing back when that asks for a moment long past', () => {
  const look = cue(cueValues({ f1: { dimmer: 100 } }), { fadeIn: 2 });
  // The cue starts at 1,000,000 ms, which is 1000 in the seconds of effectTime. With a fade of 2 s
  // it is at half at 1001 and done at 1002.
  const fading = show({
    personalities: types,
    fixtures: [fixture('f1', 'lamp', 1)],
    cues: [look],
    playbacks: [playback('pb', { assignedType: 'cue', assignedId: look.id, activatedAt: 1_000_000 })],
  });
  const host = new OutputWorkerHost();
  const wire = new PageWire();
  const seen: (number | undefined)[] = [];
  // Without frames there is nothing new to send, and seen stays as it is.
  const send = (frames: UniverseBytes | undefined) => frames && seen.push(frames.channels[0]);
  const ask = (effectTime: number) => {
    const input = { ...first, show: fading, programmer: programmer(), effectTime };
    const { reply, transfer } = host.answer(wire.pack(input).message);
    send(host.copyFrames(reply));
    structuredClone(reply, { transfer });
  };
  ask(1000);
  host.carryOn(1, send);
  // By itself 1000.5 is a quarter of the fade, about 64. The lamps already had 128 for 1001 and
  // must not fall back.
  ask(1000.5);
  expect(seen).toEqual([0, 128, 128]);
  // The loop needs no body: carryOn sends within the condition and returns false once nothing is
  // left to carry on.
  for (let seconds = 0.9; host.carryOn(seconds, send); seconds += 0.9);
  expect(seen.at(-1)).toBe(255);

  // Another sender has heard nothing of it.
  seen.length = 0;
  // The fade is over at all three moments. The list was emptied before, so the 255 below cannot be
  // a leftover.
  for (const seconds of [3, 3.1, 3.2]) ask(1000 + seconds);
  send(host.beginSending());
  expect(seen.at(-1)).toBe(255);
});

it('brings a fade to its end while the page is late', () => {
  // The release begins at the effectTime of the first input and takes 2 s, in which the dimmer
  // goes to 0 and pan from 100 percent back to its centre.
  const releaseState = { behaviour: 'timed' as const, stepIndex: 0, startedAt: 1_000_000, duration: 2 };
  const list = cueList('list', [step('s0', cue(cueValues({ f1: { pan: 100, dimmer: 100 } })))]);
  const fading = { ...stage, fixtures: [fixture('f1', 'spot', 1)], cueLists: [{ ...list, releaseState }] };
  const host = new OutputWorkerHost();
  const wire = new PageWire();
  host.answer(wire.pack({ ...first, show: fading, programmer: programmer() }).message);
  const lamps: (readonly number[])[] = [];
  const carryOn = (seconds: number) =>
    host.carryOn(seconds, (frames) => lamps.push([...(frames?.channels.slice(0, 3) ?? [])]));
  // After 1 s the dimmer is at 50 percent, 128, and pan at 75 percent, 191. After 1.9 s a
  // twentieth of the way is left: 13 and 134. The step at 2.1 s is past the end but must still
  // send the final values; the one at 2.2 s sends nothing.
  expect([1, 1.9, 2.1, 2.2].map(carryOn)).toEqual([true, true, true, false]);
  expect(lamps).toEqual([
    [191, 128, 128],
    [134, 128, 13],
    [128, 128, 0],
  ]);
});
