import type { Steps } from '../core/steps';
import { messageOf } from '../core/text';
import type { Thread } from '../core/thread';
import { PlainResult } from '../engine/plain/result';
import {
  calculateLiveAndVisualiserOutput,
  createOutputRuntimeState,
  type OutputEngineInput,
  type OutputEngineResult,
  type OutputPair,
  type OutputRuntimeState,
} from '../engine/runtime';
import type { RuntimeLevels } from '../records/playback';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import type { AheadReply, OutputEngineMessage, OutputEngineReply } from './messages';
import { PageWire } from './page-wire';

export type OutputWorker = Thread<OutputEngineMessage, OutputEngineReply | AheadReply>;

interface OutputEngineClientOptions {
  /** Starts the output worker; nothing where the page has none. */
  createWorker?: () => OutputWorker | undefined;
  /** Told once for each trouble. Results go on coming, calculated on the page. */
  onError?: (message: string) => void;
  /** Milliseconds on a clock that never jumps. */
  now?: () => number;
  /** Done once the page has had whatever the host has sent it until now, and has asked for what came of it. */
  hearAll?: () => Promise<unknown>;
}

/** The output must not stand still for longer than this while newer inputs keep coming. */
const longestSilence = 100;

/**
 * A window's way to its output worker. One calculation is under way at any time, and of the inputs that come meanwhile
 * only the newest counts. When the worker fails, the page calculates from then on.
 */
export class OutputEngineClient {
  private worker?: OutputWorker;
  private readonly wire = new PageWire();
  private readonly now: () => number;
  private readonly onError: (message: string) => void;
  private readonly hearAll: () => Promise<unknown>;
  private activeInput?: OutputEngineInput;
  private pendingInput?: OutputEngineInput;
  /** What the worker has heard of controllers, and the pending input shows. */
  private pendingHeard?: number;
  private latestControlRevision = 0;
  private activeRequestStartedAt = 0;
  private deliveredAt: number;
  private disposed = false;
  private lastError?: string;
  private runtimeState?: OutputRuntimeState;

  constructor(
    private readonly onResult: (result: OutputEngineResult) => void,
    {
      createWorker,
      onError = () => {},
      now = () => performance.now(),
      hearAll = async () => {},
    }: OutputEngineClientOptions = {},
  ) {
    this.onError = onError;
    this.hearAll = hearAll;
    this.now = now;
    this.deliveredAt = now();
    try {
      this.worker = createWorker?.();
      this.worker?.addEventListener('message', (event) => this.handleMessage(event.data));
      this.worker?.addEventListener('error', (event) => this.handleWorkerError(event));
    } catch (error) {
      this.worker = undefined;
      this.report(messageOf(error));
    }
  }

  /** Asks for the output of this input. The result comes through the callback. */
  request(input: OutputEngineInput): void {
    if (this.disposed) return;
    this.latestControlRevision = Math.max(this.latestControlRevision, input.controlRevision);
    if (!this.worker) this.calculateOnPage(input);
    else if (!this.activeInput) this.send(input);
    else if (!this.pendingInput || input.controlRevision >= this.pendingInput.controlRevision) {
      this.pendingInput = input;
    }
  }

  /** To be called before the page is busy for a while: the lamps get the levels of an input that waits. */
  sendLevels(): void {
    const levels = this.pendingInput && this.wire.packLevels(this.pendingInput);
    if (!levels) return;
    this.worker?.postMessage(levels, []);
    this.tellCaughtUp();
  }

  /** Brings the worker what is new in a show that is about to come. */
  *sendAhead(show: Show): Steps<void> {
    if (this.worker) yield* this.wire.sendAhead(show, (message) => this.worker?.postMessage(message, []));
  }

  dispose(): void {
    this.disposed = true;
    this.dropWorker();
  }

  private send(input: OutputEngineInput): void {
    if (!this.worker) return;
    try {
      const startedAt = this.now();
      const { message, transfer } = this.wire.pack(input);
      this.worker.postMessage(message, transfer);
      this.tellCaughtUp();
      this.activeInput = input;
      this.activeRequestStartedAt = startedAt;
    } catch (error) {
      this.fallBack(messageOf(error), input);
    }
  }

  /** The page has had the same messages before this one, but for what the host could not send it while it was busy. */
  private async catchUp(heard: number): Promise<void> {
    await this.hearAll().catch(() => {});
    this.pendingHeard = heard;
    if (!this.pendingInput) this.tellCaughtUp();
  }

  /** What came with the page's last input, or before it. */
  private tellCaughtUp(): void {
    const { pendingHeard: heard } = this;
    this.pendingHeard = undefined;
    if (heard !== undefined) this.worker?.postMessage({ type: 'caught-up', heard }, []);
  }

  private handleMessage(reply: OutputEngineReply | AheadReply): void {
    if (reply.type === 'ahead') {
      void this.catchUp(reply.heard);
      return;
    }
    const active = this.activeInput;
    if (this.disposed || !active || reply.sequence !== this.wire.sequence) return;
    const pending = this.pendingInput;
    const roundTripMs = Math.max(0, this.now() - this.activeRequestStartedAt);
    this.activeInput = undefined;
    this.pendingInput = undefined;
    if (reply.type === 'error') {
      this.fallBack(reply.message, pending ?? active);
      return;
    }
    const isStale =
      reply.controlRevision < this.latestControlRevision ||
      (pending !== undefined && pending.controlRevision > active.controlRevision);
    const pair = this.wire.unpack(reply, active.show);
    if (pending) this.send(pending);
    if (!isStale || (pending && this.mayShowStale(active, pending))) {
      this.deliver(pair, { calculationMs: reply.calculationMs, roundTripMs });
    }
  }

  /** While values or speeds move, each result is out of date when it comes. The output must move all the same. */
  private mayShowStale(active: OutputEngineInput, pending: OutputEngineInput): boolean {
    const isSilent = this.now() - this.deliveredAt >= longestSilence;
    return (isSilent && active.show.id === pending.show.id) || isCompatible(active, pending);
  }

  private deliver(pair: OutputPair, timing: OutputEngineResult['timing']): void {
    this.deliveredAt = this.now();
    this.onResult(new TimedOutput(pair, timing));
  }

  private handleWorkerError(event: { message?: string; preventDefault?: () => void }): void {
    event.preventDefault?.();
    const message = event.message || 'The output engine worker stopped unexpectedly.';
    this.fallBack(message, this.pendingInput ?? this.activeInput);
  }

  private fallBack(message: string, input: OutputEngineInput | undefined): void {
    if (this.disposed) return;
    this.report(message);
    this.dropWorker();
    if (input) this.calculateOnPage(input);
  }

  private dropWorker(): void {
    this.worker?.terminate();
    this.worker = undefined;
    this.activeInput = undefined;
    this.pendingInput = undefined;
  }

  /** A calculation that fails leaves the last output in force. */
  private calculateOnPage(input: OutputEngineInput): void {
    const startedAt = this.now();
    let pair: OutputPair;
    try {
      this.runtimeState ??= createOutputRuntimeState();
      pair = calculateLiveAndVisualiserOutput(input, this.runtimeState);
    } catch (error) {
      this.report(messageOf(error));
      return;
    }
    const calculationMs = this.now() - startedAt;
    this.deliver(pair, { calculationMs, roundTripMs: calculationMs });
  }

  private report(message: string): void {
    if (message === this.lastError) return;
    this.lastError = message;
    this.onError(message);
  }
}

/** The output that a window starts with, before its worker answers. A show that cannot be calculated starts dark. */
export function calculateFirstOutput(
  input: OutputEngineInput,
  onError: (message: string) => void = () => {},
): OutputEngineResult {
  try {
    return new TimedOutput(calculateLiveAndVisualiserOutput(input), noTiming);
  } catch (error) {
    onError(messageOf(error));
    return darkOutput(input.show);
  }
}

const noTiming = { calculationMs: 0, roundTripMs: 0 };

export function darkOutput({ dmxUniverses }: Show): OutputEngineResult {
  const frames = dmxUniverses.map(({ universe }) => ({ universe, channels: new Uint8Array(512), sources: {} }));
  const engine = new PlainResult(frames, [], {}, {}, {});
  const pair = { engine, visualiserEngine: engine };
  return { ...pair, beneathHighlight: pair, effectPhases: new Map(), timing: noTiming };
}

/**
 * A result with its times. This is a class because an object with a getter of its own costs the memory a new shape, which
 * holds the result for much longer than anybody needs it.
 */
class TimedOutput implements OutputEngineResult {
  readonly engine: OutputPair['engine'];
  readonly visualiserEngine: OutputPair['visualiserEngine'];
  readonly beneathHighlight: OutputPair['beneathHighlight'];

  constructor(
    private readonly pair: OutputPair,
    readonly timing: OutputEngineResult['timing'],
  ) {
    this.engine = pair.engine;
    this.visualiserEngine = pair.visualiserEngine;
    this.beneathHighlight = pair.beneathHighlight;
  }

  /** The phases of a large rig are many: they are read only when somebody asks. */
  get effectPhases(): OutputPair['effectPhases'] {
    return this.pair.effectPhases;
  }
}

/** True when a result for the one input is a fair picture on the way to the other. */
function isCompatible(active: OutputEngineInput, pending: OutputEngineInput): boolean {
  const sameControls = active.runtimeLevels === pending.runtimeLevels && active.options === pending.options;
  return (
    active.show === pending.show &&
    (sameControls || isSpeedOrSizeFaderChange(active, pending)) &&
    isSameProgrammerShape(active.highlight ?? active.programmer, pending.highlight ?? pending.programmer)
  );
}

/** The same targets and attributes, whatever their values. */
function isSameProgrammerShape(first: Programmer, second: Programmer): boolean {
  if (first.blind !== second.blind || first.fixtureMacroDmx !== second.fixtureMacroDmx) return false;
  return first.values === second.values || hasSameKeys(first.values, second.values, hasSameKeys);
}

function hasSameKeys<T extends object>(
  first: Readonly<Record<string, T>>,
  second: Readonly<Record<string, T>>,
  isSame: (a: never, b: never) => boolean = () => true,
): boolean {
  const keys = Object.keys(first);
  return (
    keys.length === Object.keys(second).length &&
    keys.every((key) => Object.hasOwn(second, key) && isSame(first[key] as never, second[key] as never))
  );
}

/** True when nothing moved but faders of speed and size masters, and the phase offsets that go with them. */
function isSpeedOrSizeFaderChange(active: OutputEngineInput, pending: OutputEngineInput): boolean {
  const { show } = active;
  const ids = new Set([...Object.keys(active.runtimeLevels), ...Object.keys(pending.runtimeLevels)]);
  let anyMoved = false;
  for (const id of ids) {
    const before = handleLevels(show, active.runtimeLevels, id);
    const after = handleLevels(show, pending.runtimeLevels, id);
    if (before.fader === after.fader && before.flash === after.flash) continue;
    if (before.flash !== after.flash || !isSpeedOrSizeFader(show, id)) return false;
    anyMoved = true;
  }
  return anyMoved && hasSameOtherOptions(active.options, pending.options);
}

function handleLevels(show: Show, levels: RuntimeLevels, id: string): { fader: number; flash: number } {
  const playback = show.playbacks.find((candidate) => candidate.id === id);
  const live = Object.hasOwn(levels, id) ? levels[id] : undefined;
  return { fader: live?.fader ?? playback?.level ?? 0, flash: live?.flash ?? playback?.flashLevel ?? 0 };
}

function isSpeedOrSizeFader(show: Show, id: string): boolean {
  const playback = show.playbacks.find((candidate) => candidate.id === id);
  if (playback?.assignedType !== 'master') return false;
  const type = show.masters.find((master) => master.id === playback.assignedId)?.type;
  return type === 'speed' || type === 'size';
}

function hasSameOtherOptions(first: OutputEngineInput['options'], second: OutputEngineInput['options']): boolean {
  const values = (options: object) => new Map(Object.entries(options));
  const [before, after] = [values(first), values(second)];
  for (const key of ['effectSpeedPhaseOffsets', 'pixelMapperLayerPhaseOffsets']) {
    before.delete(key);
    after.delete(key);
  }
  return before.size === after.size && [...before].every(([key, value]) => after.has(key) && after.get(key) === value);
}
