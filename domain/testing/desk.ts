/*
 * Lets a test drive both engines by hand through edits of a show, faders and the passing of time.
 * Edits only replace the records; nothing is calculated until time passes through after() or
 * run(). Each such frame goes through both engines, which carry their own state on from the last
 * one, and a disagreement throws, so every test that uses the desk also checks that they agree.
 */
import { createRecord } from '../core/maps';
import { OutputEngine } from '../engine/fast/engine';
import { type Handover, handOver, takeOver } from '../engine/fast/handover';
import { EngineMemory } from '../engine/fast/memory';
import { calculatePlainly, createLtpPlaybackState } from '../engine/plain/calculate';
import type { EngineOptions } from '../engine/records';
import type { CueList } from '../records/cues';
import type { EngineResult } from '../records/light';
import type { RuntimeLevels } from '../records/playback';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import { findDifference } from './difference';
import { programmer, show } from './records';

/** A small console for tests: change something, let time pass, look at the output. */
export class Desk {
  show: Show;
  programmer: Programmer = programmer();
  levels: RuntimeLevels = {};
  /** Seconds. */
  time = 1000;
  options: EngineOptions = {};
  private readonly engine = new OutputEngine();
  /**
   * Replaced as a whole on reload, while the engine object stays.
   */
  private memory = new EngineMemory();
  /**
   * The plain engine gets these same objects in each frame, so they carry its state through the
   * whole test.
   */
  private readonly stores = {
    ltpValues: createRecord<Record<string, number>>(),
    ltpPlaybackState: createLtpPlaybackState(),
    effectSpeedPhaseState: new Map(),
  };

  constructor(fields: Partial<Show>) {
    this.show = show(fields);
  }

  /**
   * Milliseconds, as steps store their start: 1000 seconds give 1000000.
   */
  get now(): number {
    return Math.round(this.time * 1000);
  }

  change(fields: Partial<Show>): void {
    this.show = { ...this.show, ...fields };
  }

  changeCueList(id: string, fields: Partial<CueList>): void {
    this.change({
      cueLists: this.show.cueLists.map((cueList) => (cueList.id === id ? { ...cueList, ...fields } : cueList)),
    });
  }

  /**
   * The step starts at the present time, so its first frame comes with the next after() or run().
   * A release under way is dropped.
   */
  goTo(id: string, currentStepIndex: number): void {
    this.changeCueList(id, { active: true, currentStepIndex, stepStartedAt: this.now, releaseState: undefined });
  }

  fader(id: string, fader: number): void {
    // The whole entry of this id is replaced; other ids keep theirs.
    this.levels = { ...this.levels, [id]: { fader } };
  }

  /** The fast engine goes on in another thread, the plain one knows nothing of it. */
  reload(): void {
    const handover = handOver(this.memory, this.show.id);
    // The clone leaves only what can be sent to a thread. As the plain stores go on untouched,
    // state lost here shows as a disagreement in a later frame.
    this.memory = takeOver(structuredClone(handover as Handover), this.show, this.time) as EngineMemory;
  }

  /** Calculates after so many seconds, with both engines. */
  after(seconds: number): EngineResult {
    this.time += seconds;
    const { show, programmer, levels, time, options } = this;
    // The stores are spread last, so options can't replace them.
    const plain = calculatePlainly(show, programmer, levels, time, { ...options, ...this.stores });
    const fast = this.engine.calculate(show, programmer, levels, time, options, this.memory);
    const difference = findDifference(plain, fast);
    if (difference) throw new Error(`The engines disagree. ${difference}`);
    return fast;
  }

  /** Runs the output at 40 frames a second and gives the last one; `watch` sees each. */
  run(seconds: number, watch?: (result: EngineResult) => void): EngineResult {
    // At least one frame runs, even for 0 seconds. The time is shared out evenly so that the sum
    // stays right: 0.06 seconds become 2 frames of 0.03, not of 0.025.
    const frames = Math.max(1, Math.round(seconds * 40));
    let result: EngineResult | undefined;
    for (let frame = 0; frame < frames; frame++) {
      result = this.after(seconds / frames);
      watch?.(result);
    }
    return result as EngineResult;
  }
}

/** The first bytes of a universe. */
export function bytes(result: EngineResult, count: number, universe = 1): number[] {
  const frame = result.frames.find((candidate) => candidate.universe === universe);
  // A universe without a frame gives an empty list.
  return [...(frame?.channels.slice(0, count) ?? [])];
}
