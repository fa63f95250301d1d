/*
 * Plays a seeded random show frame by frame and gives the same input to the plain engine and to
 * the fast one, which is called either directly or through the packing and copying that worker
 * messages need. Both sides keep state from frame to frame, so frames have to run in order from
 * the first, and the comparison ends at the first difference. Beside the live output it checks the
 * blind preview, the highlighted output and the effect phases.
 */
import { calculatePlainly, copyPlainStores, createPlainStores, type PlainStores } from '../engine/plain/calculate';
import {
  calculateLiveAndVisualiserOutput,
  createOutputRuntimeState,
  type OutputEngineInput,
  type OutputPair,
} from '../engine/runtime';
import { OutputWorkerHost } from '../engine-worker/output-worker';
import { PageWire } from '../engine-worker/page-wire';
import type { EffectPhase } from '../records/light';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import { findDifference } from './difference';
import { RandomShow } from './random-show';

/** Runs a random show through both engines. Says in which frame they differ first, and how. */
export function compareEngines(seed: number, frames: number): string | undefined {
  // The seed settles the show, the way of the fast engine and its start state, so the numbers in a
  // message are enough to run a failure again.
  const random = new RandomShow(seed);
  // Some of the shows go the way that the console's own take: to a worker and back.
  const fast = seed % 3 === 0 ? calculateInWorker() : calculateHere(seed);
  const plain = new PlainDesk();
  for (let frame = 0; frame < frames; frame++) {
    random.next();
    const { show, programmer, levels, time, options } = random;
    // The last five of every twenty frames are highlighted, 15 to 19 first, so the comparison also
    // covers the frames after a highlight ends.
    const highlight = frame % 20 >= 15 ? highlightFixture(show, programmer) : undefined;
    const common = { show, programmer, highlight, options, controlRevision: frame };
    const input = { ...common, runtimeLevels: levels, effectTime: time };
    // Has to come before the full calculation of the frame, as this is about levels that overtake
    // it. The direct way has no such method and skips the check.
    const lamps = fast.moveLamps?.(input);
    if (lamps) {
      const { frames } = plain.calculate(input).engine;
      // The frames lie one after the other in one array, 512 bytes each: index 2 of the second
      // frame is at 1 * 512 + 2 = 514.
      const isWrong = frames.some(({ channels }, at) => channels.some((byte, c) => byte !== lamps[at * 512 + c]));
      if (isWrong) return `show ${seed}, frame ${frame}: the levels sent ahead`;
    }
    const expected = plain.calculate(input);
    const found = fast.calculate(input);
    // What lies beneath the highlight is compared in highlighted frames too, so a highlight that
    // disturbs the normal output shows at once.
    const [first, second] = [expected.beneathHighlight, found.beneathHighlight];
    const live = findDifference(first.engine, second.engine);
    // Without blind the plain desk gives one and the same result for both, so a second comparison
    // would add nothing.
    const preview = programmer.blind && findDifference(first.visualiserEngine, second.visualiserEngine);
    const highlighted = highlight && findDifference(expected.engine, found.engine);
    const difference = live || preview || highlighted || phaseDifference(expected.effectPhases, found.effectPhases);
    const stream = live ? '' : preview ? ', preview' : ', highlight';
    if (difference) return `show ${seed}, frame ${frame}${stream}: ${difference}`;
  }
  return undefined;
}

/**
 * The values replace everything that the programmer holds for the first fixture, while other
 * fixtures keep theirs. Blind is off in the copy; the programmer passed in stays as it is.
 */
function highlightFixture({ fixtures }: Show, programmer: Programmer): Programmer {
  const value = { value: 100, source: 'manual', updatedAt: Number.MAX_SAFE_INTEGER } as const;
  const lit = { dimmer: value, red: value, blue: { ...value, value: 0 }, cyan: value };
  return { ...programmer, blind: false, values: { ...programmer.values, [fixtures[0]?.id ?? '']: lit } };
}

interface Way {
  calculate(input: OutputEngineInput): OutputPair;
  /** All channels, where only levels have changed and the lamps get them before the page does. */
  moveLamps?(input: OutputEngineInput): Uint8Array | undefined;
}

/**
 * One state serves all frames of the show. The argument 60 reaches seeds that 5 divides but 3 does
 * not, such as 335, since multiples of 3 go to the worker.
 */
function calculateHere(seed: number): Way {
  // Now and then the labels start over in the middle.
  const state = createOutputRuntimeState(seed % 5 === 0 ? 60 : undefined);
  return { calculate: (input) => calculateLiveAndVisualiserOutput(input, state) };
}

/** Everything that crosses is copied, or moves there and is gone here. */
const send = structuredClone as <T>(value: T, options: { transfer: ArrayBuffer[] }) => T;

/**
 * No thread is started: host and wire live here, and structured cloning stands between them as it
 * would between threads. Both are kept for the whole show.
 */
function calculateInWorker(): Way {
  const host = new OutputWorkerHost();
  const wire = new PageWire();
  return {
    calculate(input) {
      const { message, transfer } = wire.pack(input);
      const answer = host.answer(send(message, { transfer }));
      const reply = send(answer.reply, { transfer: answer.transfer });
      // An error comes back as an ordinary reply, so it is thrown here to fail the test with its
      // own message.
      if (reply.type === 'error') throw new Error(reply.message);
      return wire.unpack(reply, input.show);
    },
    moveLamps(input) {
      const levels = wire.packLevels(input);
      // The host must have the new levels before it calculates ahead.
      if (levels) host.takeLevels(structuredClone(levels));
      return host.calculateAhead()?.channels;
    },
  };
}

/** The live output and the blind preview of the plain engine, each with its own stores. */
class PlainDesk {
  private live: PlainStores = createPlainStores();
  private preview: PlainStores = createPlainStores();
  private showId?: string;
  private wasBlind = false;

  calculate({ show, programmer, highlight, runtimeLevels, effectTime, options }: OutputEngineInput): OutputPair {
    // Another show starts with fresh stores. Clearing wasBlind makes a blind programmer copy its
    // preview from these, not go on with that of the former show.
    if (show.id !== this.showId) {
      this.showId = show.id;
      this.live = createPlainStores();
      this.wasBlind = false;
    }
    // The preview branches off only in the frame where blind begins, before the live run moves its
    // stores on. From then on the two go separate ways until blind ends.
    if (programmer.blind && !this.wasBlind) this.preview = copyPlainStores(this.live);
    this.wasBlind = programmer.blind;
    const run = (stores: PlainStores, previewBlind: boolean, values = programmer) =>
      calculatePlainly(show, values, runtimeLevels, effectTime, { ...options, ...stores, previewBlind });
    // Works on a copy taken before the live run, so the highlight starts from the same state as
    // the live output and leaves no trace in it.
    const highlighted = highlight && run(copyPlainStores(this.live), false, highlight);
    const engine = run(this.live, false);
    const visualiserEngine = programmer.blind ? run(this.preview, true) : engine;
    const shown = programmer.blind ? this.preview : this.live;
    return {
      engine: highlighted ?? engine,
      visualiserEngine: highlighted ?? visualiserEngine,
      beneathHighlight: { engine, visualiserEngine },
      effectPhases: shown.effectSpeedPhaseState,
    };
  }
}

function phaseDifference(
  expected: ReadonlyMap<string, EffectPhase>,
  found: ReadonlyMap<string, EffectPhase>,
): string | undefined {
  // Keys of both sides are visited, so a phase that only one engine keeps counts as a difference
  // too.
  for (const key of new Set([...expected.keys(), ...found.keys()])) {
    const [first, second] = [expected.get(key), found.get(key)];
    if (first?.phase !== second?.phase || first?.speedScale !== second?.speedScale) {
      return `phase ${key}: ${first?.phase} is ${second?.phase}`;
    }
  }
  return undefined;
}
