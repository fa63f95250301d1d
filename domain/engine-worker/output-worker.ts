import { messageOf } from '../core/text';
import { type Handover, handOver } from '../engine/fast/handover';
import type { Label } from '../engine/fast/labels';
import type { BlockResult } from '../engine/fast/result';
import { findMovement, levelSettling, longestGap } from '../engine/movement';
import { programmerValuesOfColumns } from '../engine/programmer-columns';
import {
  calculateLiveAndVisualiserOutput,
  createOutputRuntimeState,
  type OutputEngineOptions,
  type OutputResults,
} from '../engine/runtime';
import type { UniverseBytes } from '../output/sender';
import type { RuntimeLevels } from '../records/playback';
import type { Programmer } from '../records/programmer';
import { type ControllerMessage, FadersAhead } from './faders-ahead';
import type {
  LevelsMessage,
  OutputEngineReply,
  OutputEngineRequest,
  OutputResultReply,
  ProgrammerMessage,
  RecordsMessage,
  ResultMessage,
} from './messages';
import { ShowReceiver } from './show-receiver';

interface PackedReply {
  reply: OutputEngineReply;
  transfer: ArrayBuffer[];
}

/** The worker's end: keeps what the page has sent, calculates, and sends what is new. */
export class OutputWorkerHost {
  private readonly receiver = new ShowReceiver();
  private readonly state = createOutputRuntimeState();
  private showRevision = -1;
  private programmer?: Programmer;
  private highlight?: Programmer;
  /** As the page has them, and with what it has yet to hear from controllers. */
  private pageLevels: RuntimeLevels = {};
  private runtimeLevels: RuntimeLevels = {};
  readonly ahead = new FadersAhead();
  /** The lamps have not got them. */
  private hasNewLevels = false;
  private options: OutputEngineOptions = {};
  private lastLive?: BlockResult;
  private lastPreview?: BlockResult;
  private lastHighlighted?: BlockResult;
  /** Results that the page has not got. */
  private unsent: BlockResult[] = [];
  /** When the last controls came, and the last levels among them. */
  private effectTime = 0;
  private levelsMovedAt = Number.NEGATIVE_INFINITY;
  /** The moment of the newest picture. */
  private shownTime = 0;
  /** Seconds: between them the lamps stood still, because their page loaded anew. */
  private gap = { start: Number.POSITIVE_INFINITY, end: 0 };
  /** This page is to light the lamps, which have yet to follow it. */
  private isAwaited = false;
  private sentLabels: { table?: readonly Label[]; count: number } = { count: 0 };

  answer(request: OutputEngineRequest): PackedReply {
    const startedAt = performance.now();
    const { sequence, showRevision, controlRevision } = request;
    const common = { sequence, showRevision, controlRevision };
    try {
      this.receive(request);
      const { reply, transfer } = this.calculate();
      return { reply: { ...common, ...reply, calculationMs: performance.now() - startedAt }, transfer };
    } catch (error) {
      const message = messageOf(error);
      return { reply: { type: 'error', ...common, message }, transfer: [] };
    }
  }

  /** The light of an engine that is gone. Its show has yet to come. */
  goOnWith(handover: Handover | undefined): void {
    if (handover?.showId !== this.state.showId) this.state.handover = handover;
  }

  /** For whoever goes on from here. */
  handOver(isOver = false): Handover | undefined {
    const { showId, live } = this.state;
    return showId === undefined ? undefined : handOver(live, showId, isOver ? this.lastLight()?.time : undefined);
  }

  /** The moment of the last picture. Nothing while the light rests, which then needs no time to catch up. */
  lastLight(): { showId: string; time: number } | undefined {
    const { showId } = this.state;
    return showId !== undefined && this.hasMoved() ? { showId, time: this.lightTime() } : undefined;
  }

  take({ fresh }: RecordsMessage): void {
    this.receiver.take(fresh);
  }

  /**
   * What the lamps are to show from the last answer on; nothing when that is what they show already. The answer takes its
   * memory along, so this has to be asked before.
   */
  copyFrames(answer: OutputEngineReply): UniverseBytes | undefined {
    if (answer.type !== 'result' || !(answer.engine || answer.highlighted)) return undefined;
    const shown = this.lastHighlighted ?? this.lastLive;
    return shown && framesOf(shown);
  }

  takeLevels({ runtimeLevels, effectTime }: LevelsMessage): void {
    this.startFrom(effectTime);
    this.moveLevels(runtimeLevels);
    this.hasNewLevels = true;
  }

  /**
   * What the lamps are to show with the newest levels; nothing when a picture has brought them already. The page gets them
   * with its next picture.
   */
  calculateAhead(): UniverseBytes | undefined {
    if (!this.hasNewLevels) return undefined;
    this.hasNewLevels = false;
    return this.newFrames();
  }

  /** What the lamps are to show now, for a sender that has heard nothing yet. They follow a little later. */
  beginSending(): UniverseBytes | undefined {
    this.isAwaited = true;
    // The memory of the last result has gone to the page.
    this.state.live.lastResult = undefined;
    return this.newFrames();
  }

  /** The lamps follow from this moment on. */
  light(effectTime: number): void {
    this.startFrom(effectTime);
    this.isAwaited = false;
    this.gap.end = Math.min(this.gap.end, this.shownTime);
  }

  /**
   * Moves the light on to so many seconds after the last controls, which still hold. The page hears nothing of it. False
   * once the light has come to rest.
   */
  carryOn(seconds: number, send: (frames: UniverseBytes | undefined) => void): boolean {
    // What has moved until now still has to arrive.
    if (!this.hasMoved()) return false;
    this.shownTime = Math.max(this.shownTime, this.effectTime + seconds);
    send(this.newFrames());
    return true;
  }

  private hasMoved(): boolean {
    const { shownTime, runtimeLevels } = this;
    const { show } = this.receiver;
    if (!show) return false;
    return (
      this.lightTime() < shownTime ||
      shownTime - this.levelsMovedAt < levelSettling(show) ||
      this.state.live.leading.beside !== undefined ||
      findMovement(show, runtimeLevels, shownTime * 1000).moves
    );
  }

  /** After a gap the light goes on from where it stood, twice as fast until it has caught up. */
  private lightTime(): number {
    const { shownTime, gap } = this;
    const sinceThen = Math.max(0, shownTime - gap.end);
    return Math.min(shownTime, gap.start + 2 * sinceThen);
  }

  /** A page that was busy may ask for a moment that the lamps have left behind. Light never goes back. */
  private startFrom(effectTime: number): void {
    this.shownTime = Math.max(this.shownTime, effectTime);
    this.effectTime = this.shownTime;
  }

  /** A controller's message, so many seconds after the last controls. False when the page alone has to do with it. */
  hear(message: ControllerMessage, seconds: number): boolean {
    if (!this.ahead.hear(message, this.pageLevels, performance.now())) return false;
    this.startFrom(this.effectTime + seconds);
    this.moveLevels();
    this.hasNewLevels = true;
    return true;
  }

  /** The page has dealt with so many of them. */
  catchUp(heard: number): void {
    this.ahead.forget(heard);
    this.moveLevels();
    this.hasNewLevels = true;
  }

  private moveLevels(levels = this.pageLevels): void {
    if (levels !== this.pageLevels) this.ahead.follow(this.pageLevels, levels, performance.now());
    this.pageLevels = levels;
    this.runtimeLevels = this.ahead.over(levels);
    this.levelsMovedAt = this.effectTime;
  }

  private newFrames(): UniverseBytes | undefined {
    try {
      const results = this.calculateResults();
      this.unsent = allOf(results);
      // What went to the page took its memory along, and the lamps show it already.
      return results.engine.contents.memory.isGone ? undefined : framesOf(results.engine);
    } catch {
      // The page hears of it with its next picture.
      return undefined;
    }
  }

  private receive(request: OutputEngineRequest): void {
    const { show, showRevision, programmer, highlight, runtimeLevels, options, blocks } = request;
    this.startFrom(request.effectTime);
    if (show) {
      if (!show.isWhole && this.showRevision !== showRevision - 1) {
        throw new Error('The output worker cannot apply a live patch without the preceding show revision.');
      }
      this.receiver.apply(show);
      this.showRevision = showRevision;
      if (this.receiver.show?.id !== this.state.showId) this.beginShow(request.effectTime);
    }
    if (this.showRevision !== showRevision) {
      throw new Error('The output worker does not have the requested show revision.');
    }
    if (programmer) this.programmer = readProgrammer(programmer);
    if (highlight !== undefined) this.highlight = highlight ? readProgrammer(highlight) : undefined;
    if (runtimeLevels) this.moveLevels(runtimeLevels);
    this.hasNewLevels = false;
    if (options) this.options = options;
    this.state.engine.reuse(blocks);
  }

  private beginShow(time: number): void {
    const { state, receiver } = this;
    const { showId, endedAt = 0 } = state.handover ?? {};
    const goesOn = showId === receiver.show?.id;
    this.shownTime = goesOn ? Math.max(time, endedAt) : time;
    this.effectTime = this.shownTime;
    // Whoever has waited longer wants to see the light of now.
    if (!goesOn || time - endedAt > longestGap) return;
    this.gap = { start: endedAt, end: this.isAwaited ? Number.POSITIVE_INFINITY : this.shownTime };
  }

  private calculateResults(): OutputResults {
    const { show } = this.receiver;
    const { programmer, highlight, runtimeLevels, options } = this;
    const effectTime = this.lightTime();
    if (!show || !programmer) throw new Error('The output worker has not received a show.');
    const input = { show, programmer, highlight, runtimeLevels, options, effectTime, controlRevision: 0 };
    const results = calculateLiveAndVisualiserOutput(input, this.state);
    // Memory that the page has never seen can serve again, once nothing that still holds is in it.
    const holding = allOf(results);
    const replaced = new Set(this.unsent.filter((result) => !holding.includes(result)));
    this.unsent = [];
    this.state.engine.reuse([...replaced].map(({ contents }) => contents.memory.buffer));
    return results;
  }

  private calculate(): {
    reply: Omit<OutputResultReply, 'sequence' | 'showRevision' | 'controlRevision' | 'calculationMs'>;
    transfer: ArrayBuffer[];
  } {
    const { beneathHighlight, highlighted } = this.calculateResults();
    const { engine, visualiserEngine } = beneathHighlight;
    const transfer: ArrayBuffer[] = [];
    const pack = (result: BlockResult, last: BlockResult | undefined): ResultMessage => {
      const { memory, macros, phaseSets } = result.contents;
      const lastTargets = last?.contents.phaseSets.map(({ targets }) => targets) ?? [];
      transfer.push(memory.buffer);
      return {
        block: memory.buffer,
        sizes: memory.sizes,
        macros,
        phaseSets: phaseSets.map(({ key, targets }) => {
          const place = lastTargets.indexOf(targets);
          return { key, targets: place < 0 ? targets : place };
        }),
      };
    };
    const labels = this.newLabels(engine.contents.labels);
    const preview = visualiserEngine === engine ? undefined : visualiserEngine;
    const reply: ReturnType<OutputWorkerHost['calculate']>['reply'] = { type: 'result' };
    if (engine !== this.lastLive) reply.engine = pack(engine, this.lastLive);
    if (preview !== this.lastPreview) reply.visualiserEngine = preview ? pack(preview, this.lastPreview) : null;
    if (highlighted !== this.lastHighlighted) {
      reply.highlighted = highlighted ? pack(highlighted, this.lastHighlighted) : null;
    }
    if (labels) reply.labels = labels;
    this.lastLive = engine;
    this.lastPreview = preview;
    this.lastHighlighted = highlighted;
    return { reply, transfer };
  }

  private newLabels(table: readonly Label[]): OutputResultReply['labels'] {
    const first = this.sentLabels.table === table ? this.sentLabels.count : 0;
    this.sentLabels = { table, count: table.length };
    return first < table.length ? { first, rows: table.slice(first) } : undefined;
  }
}

const allOf = ({ engine, beneathHighlight }: OutputResults): BlockResult[] => [
  engine,
  beneathHighlight.engine,
  beneathHighlight.visualiserEngine,
];

function framesOf({ contents: { show, memory } }: BlockResult): UniverseBytes {
  return { universes: show.dmxUniverses.map(({ universe }) => universe), channels: memory.channels.slice() };
}

function readProgrammer({ blind, values, fixtureMacroDmx, released }: ProgrammerMessage): Programmer {
  return {
    blind,
    values: programmerValuesOfColumns(values),
    fixtureMacroDmx,
    released: released && programmerValuesOfColumns(released),
    undoStack: [],
    redoStack: [],
  };
}
