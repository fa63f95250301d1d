/*
 * Checks when the loop asks for a picture, what reaches the lamps and the interface, and in which
 * order. Most tests start from `restingDesk`, which gives the loop no worker, so the page
 * calculates by itself, and then count revisions in the shared snapshot store. Time moves through
 * `app.clock.advance`, while `settle` lets queued work finish; a picture that appears without an
 * advance came from a change, not from a display frame. Two tests bring a worker of their own to
 * record the messages posted to it.
 */
import { describe, expect, it } from 'vitest';
import { sharedOutputSnapshotStore } from '../../../domain/engine/snapshot-store';
import type { OutputWorker } from '../../../domain/engine-worker/client';
import type { AheadReply, OutputEngineReply } from '../../../domain/engine-worker/messages';
import { OutputWorkerHost } from '../../../domain/engine-worker/output-worker';
import { drawWithNextFrame, forDrawing } from '../drawing';
import { setProgrammer, updateProgrammerLive } from '../programmer-changes';
import { updateSelection } from '../show-changes';
import { createTestApp, editShow, settle } from '../testing';
import { OutputLoop } from './output-loop';

const viper = 'fixture-default-mac-viper';

/** A window in which nothing moves by itself. */
async function restingDesk() {
  const app = createTestApp();
  editShow(app, (show) => {
    show.effects = [];
    show.pixelMapper.enabled = false;
    for (const playback of show.playbacks) Object.assign(playback, { assignedType: 'empty', level: 0, active: false });
  });
  const loop = new OutputLoop(app);
  await settle();
  // The settling periods have to run out first. After that the revision rises only when a test
  // causes it.
  app.clock.advance(3000);
  await settle();
  const revision = () => sharedOutputSnapshotStore.getSnapshot()?.revision ?? 0;
  const dimmer = (value: number) => ({
    ...app.programmer.getState().live,
    values: { [viper]: { dimmer: { value, source: 'manual' as const, updatedAt: app.clock.now() } } },
  });
  // `wire` reads the store, which gets each result at once; `shown` reads what the interface
  // displays, which `flush` updates at intervals.
  const wire = () => sharedOutputSnapshotStore.getSnapshot()?.snapshot.engine.frames[0]?.channels[5];
  const shown = () => app.output.getState().displayed.engine.frames[0]?.channels[5];
  return { app, loop, revision, dimmer, wire, shown };
}

describe('the output loop', () => {
  it('rests while nothing moves, and follows changes that the light knows', async () => {
    const { app, loop, revision, dimmer, wire } = await restingDesk();
    const before = revision();
    app.clock.advance(5000);
    updateSelection(app, (show) => {
      for (const fixture of show.fixtures) fixture.selected = true;
    });
    await settle();
    // The selection does reach `ask`, but it leaves the control revision as it was, so
    // `requestNew` requests nothing.
    expect(revision()).toBe(before);

    // Both changes come before the microtask that the first one queued, so they share one picture
    // with the later value: 50 × 2.55 = 127.5, rounded to 128.
    setProgrammer(app, dimmer(20));
    setProgrammer(app, dimmer(50));
    await settle();
    expect([revision(), wire()]).toEqual([before + 1, 128]);
    loop.stop();
  });

  it('shows each step of a palette fade on the stage, and one a second in the interface', async () => {
    const { app, loop, dimmer, wire, shown } = await restingDesk();
    app.programmer.setState({ fadeActive: true });
    await settle();
    for (const value of [20, 40, 60]) {
      // A step within a fade doesn't call `ask`. The advance of 40 ms exceeds the frame period of
      // about 33 ms, so the next tick picks the step up: 20 gives 51, 40 gives 102, 60 gives 153.
      updateProgrammerLive(app, (programmer) => {
        programmer.values = dimmer(value).values;
      });
      await settle();
      app.clock.advance(40);
      expect(wire()).toBe(Math.round(value * 2.55));
    }
    expect(shown()).toBe(0);
    app.clock.advance(1000);
    expect(shown()).toBe(153);
    updateProgrammerLive(app, (programmer) => {
      programmer.values = dimmer(80).values;
    });
    await settle();
    // The end of the fade flushes at once and so cancels the timer of one second. If that stayed,
    // `receive` would keep it, and 204 could not be there after 100 ms.
    app.programmer.setState({ fadeActive: false });
    await settle();
    app.clock.advance(100);
    expect(shown()).toBe(204);
    loop.stop();
  });

  it('shows nothing of one show on the lamps of the next', async () => {
    const { app, loop, dimmer, wire, shown } = await restingDesk();
    setProgrammer(app, dimmer(100));
    await settle();
    app.clock.advance(100);
    expect(shown()).toBe(255);
    const { show } = app.show.getState();
    app.show.setState({ show: { ...show, id: 'next', grandMaster: 50 } });
    // Read before `settle`: the dark output must replace the old light in the same call that
    // changes the show.
    expect([shown(), wire()]).toEqual([0, 0]);
    await settle();
    // No advance is needed, because `forgetLastShow` resets `flushedAt`. The programmer still
    // holds 100, halved by the grand master to 128.
    expect(shown()).toBe(128);
    loop.stop();
  });

  it('gives a moved fader to the lamps before the page draws it, also while a picture is under way', async () => {
    const app = createTestApp();
    const happened: string[] = [];
    // It never answers, so the picture requested by the constructor stays under way and no second
    // 'calculate' follows.
    const createWorker = () => ({
      postMessage: ({ type }: { type: string }) => void happened.push(type),
      addEventListener() {},
      terminate() {},
    });
    const loop = new OutputLoop(app, { createWorker });
    forDrawing(app.playback).subscribe(() => happened.push('drawn'));
    for (const fader of [20, 50]) {
      // Both moves wait for the same display frame, hence a single 'levels' with a single 'drawn'
      // after it.
      drawWithNextFrame(app.clock, () => app.playback.setState({ levels: { 'playback-1': { fader, flash: 0 } } }));
      await settle();
    }
    app.clock.advance(20);
    expect(happened).toEqual(['calculate', 'levels', 'drawn']);
    loop.stop();
  });

  it('makes no more pictures of a fast fader than a screen shows, and never forgets the last one', async () => {
    const { app, loop, revision } = await restingDesk();
    const before = revision();
    const move = async (fader: number) => {
      app.playback.setState({ levels: { 'playback-1': { fader, flash: 0 } } });
      await settle();
    };
    // The clock stands still here: 10 is calculated at once, while 20 and 30 come too soon after
    // it and wait for the display frame.
    for (const fader of [10, 20, 30]) await move(fader);
    expect(revision()).toBe(before + 1);
    app.clock.advance(17);
    // Exactly one more: the tick in the same display frame sees `askedFrame` and doesn't request
    // again.
    expect(revision()).toBe(before + 2);
    app.clock.advance(3000);
    const rest = revision();
    await move(0);
    expect(revision()).toBe(rest + 1);
    loop.stop();
  });

  it('tells the engine that it has caught up with a controller only after where that has put the fader', async () => {
    const app = createTestApp();
    const host = new OutputWorkerHost();
    const heard: unknown[] = [];
    let say: (reply: OutputEngineReply | AheadReply) => void = () => {};
    const worker: OutputWorker = {
      postMessage(message) {
        if (message.type === 'calculate') {
          heard.push(message.runtimeLevels?.['playback-1']?.fader);
          // Answers after `postMessage` has returned, as a real worker would.
          queueMicrotask(() => say(host.answer(message).reply));
        } else heard.push(message.type);
      },
      addEventListener(type: string, listener: (event: never) => void) {
        if (type === 'message') say = (data) => listener({ data } as never);
      },
      terminate() {},
    };
    const loop = new OutputLoop(app, { createWorker: () => worker });
    await settle();
    app.clock.advance(3000);
    await settle();
    heard.length = 0;
    for (const fader of [20, 80]) {
      app.playback.setState({ levels: { 'playback-1': { fader, flash: 0 } } });
      await settle();
    }
    // At this point 80 still waits for a display frame that doesn't come. Only the request in
    // `hearAll` brings it to the engine ahead of 'caught-up'.
    say({ type: 'ahead', heard: 2 });
    await settle();
    expect(heard).toEqual([20, 80, 'caught-up']);
    loop.stop();
  });

  it('goes on without display frames, and ends when everything has arrived', async () => {
    const { app, loop, revision } = await restingDesk();
    // Frames can still be asked for and cancelled, but never arrive. The loop counts as running,
    // which `tickWithoutDisplay` requires.
    app.clock.frame = () => () => {};
    editShow(app, (show) => {
      Object.assign(show.cueLists[0] as object, { active: true, stepStartedAt: app.clock.now() });
    });
    await settle();
    const before = revision();
    for (let pulse = 0; pulse < 10; pulse++) {
      // Must exceed the 50 ms within which `tickWithoutDisplay` ignores a pulse, so that each of
      // the ten makes a picture.
      app.clock.advance(60);
      loop.tickWithoutDisplay();
    }
    expect(revision()).toBe(before + 10);
    loop.stop();
  });
});
