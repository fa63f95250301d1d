import type { Steps } from '../core/steps';
import { firstLabels, type Label } from '../engine/fast/labels';
import { ShowPlanner } from '../engine/fast/planned-show';
import { BlockResult } from '../engine/fast/result';
import { ResultMemory } from '../engine/fast/result-memory';
import { programmerColumns } from '../engine/programmer-columns';
import { type OutputEngineInput, OutputResults } from '../engine/runtime';
import type { Programmer } from '../records/programmer';
import type { Show } from '../records/show';
import type {
  LevelsMessage,
  OutputEngineRequest,
  OutputResultReply,
  ProgrammerMessage,
  RecordsMessage,
  ResultMessage,
} from './messages';
import { ShowSender } from './show-sender';

/** So many replaced results keep their memory; the blocks of older ones go back to the worker. */
const keptResults = 12;

/** The newest result of one kind, and the memory that it is in. It may stand for hours while others come and go. */
interface Newest {
  result?: BlockResult;
  block?: ArrayBuffer;
}

/**
 * The page's end of the way to the output worker. Results come in buffers that are transferred, never copied, and go back
 * for the next ones.
 */
export class PageWire {
  /** Of the last request. */
  sequence = 0;
  private showRevision = 0;
  private readonly sender = new ShowSender();
  private readonly planner = new ShowPlanner();
  private lastInput?: OutputEngineInput;
  private labels: Label[] = [...firstLabels];
  private readonly live: Newest = {};
  private readonly preview: Newest = {};
  private readonly highlighted: Newest = {};
  private results?: OutputResults;
  /** The blocks of results that a newer one has replaced, oldest first. */
  private readonly replaced: ArrayBuffer[] = [];

  pack(input: OutputEngineInput): { message: OutputEngineRequest; transfer: ArrayBuffer[] } {
    const { show, programmer, highlight, runtimeLevels, options, effectTime, controlRevision } = input;
    const last = this.lastInput;
    const change = this.sender.change(show);
    if (change) this.showRevision++;
    this.sequence++;
    const message: OutputEngineRequest = {
      type: 'calculate',
      sequence: this.sequence,
      showRevision: this.showRevision,
      controlRevision,
      effectTime,
      blocks: this.replaced.splice(0, this.replaced.length - keptResults),
    };
    if (change) message.show = change;
    if (programmer !== last?.programmer) message.programmer = packProgrammer(programmer, last);
    if (highlight !== last?.highlight) message.highlight = highlight ? packProgrammer(highlight, last) : null;
    if (runtimeLevels !== last?.runtimeLevels) message.runtimeLevels = runtimeLevels;
    if (options !== last?.options) message.options = options;
    this.lastInput = input;
    return { message, transfer: message.blocks };
  }

  /** Sends what is new in a show that is about to come. */
  sendAhead(show: Show, send: (message: RecordsMessage) => void): Steps<void> {
    return this.sender.sendAhead(show, (fresh) => send({ type: 'records', fresh }));
  }

  /**
   * The levels of an input that has to wait. Nothing where more than them is new: a cue that has just been started must
   * not light up before its fade is known.
   */
  packLevels(input: OutputEngineInput): LevelsMessage | undefined {
    const { show, programmer, highlight, runtimeLevels, options, effectTime } = input;
    const last = this.lastInput;
    const isLevelsOnly =
      last?.show === show &&
      last.programmer === programmer &&
      last.highlight === highlight &&
      last.options === options &&
      last.runtimeLevels !== runtimeLevels;
    if (!isLevelsOnly) return undefined;
    this.lastInput = input;
    return { type: 'levels', runtimeLevels, effectTime };
  }

  /** `show` is the one that the calculation was asked for. */
  unpack(reply: OutputResultReply, show: Show): OutputResults {
    const { labels, engine, visualiserEngine, highlighted } = reply;
    if (labels?.first === 0) this.labels = [...labels.rows];
    else if (labels) this.labels.push(...labels.rows);
    this.take(this.live, engine, show);
    this.take(this.preview, visualiserEngine, show);
    this.take(this.highlighted, highlighted, show);
    const live = this.live.result as BlockResult;
    const preview = this.preview.result ?? live;
    const last = this.results;
    const isLast =
      last?.beneathHighlight.engine === live &&
      last.beneathHighlight.visualiserEngine === preview &&
      last.highlighted === this.highlighted.result;
    if (last && isLast) return last;
    this.results = new OutputResults(live, preview, this.highlighted.result);
    return this.results;
  }

  private take(newest: Newest, message: ResultMessage | null | undefined, show: Show): void {
    if (message === undefined) return;
    if (newest.block) this.replaced.push(newest.block);
    newest.block = message?.block;
    newest.result = message ? this.read(message, show, newest) : undefined;
  }

  private read({ block, sizes, macros, phaseSets }: ResultMessage, show: Show, newest: Newest): BlockResult {
    const lastSets = newest.result?.contents.phaseSets ?? [];
    const contents = {
      show,
      plan: this.planner.plan(show),
      planner: this.planner,
      labels: this.labels,
      memory: new ResultMemory(sizes, block),
      macros,
      phaseSets: phaseSets.map(({ key, targets }) => ({
        key,
        targets: typeof targets === 'number' ? (lastSets[targets]?.targets ?? []) : targets,
      })),
    };
    return new BlockResult(contents, () => (newest.result ?? (this.live.result as BlockResult)).contents);
  }
}

function packProgrammer(
  { blind, values, fixtureMacroDmx, released }: Programmer,
  last: OutputEngineInput | undefined,
): ProgrammerMessage {
  const isNew = released && released !== last?.programmer.released;
  return {
    blind,
    values: programmerColumns(values),
    fixtureMacroDmx,
    released: isNew ? programmerColumns(released) : undefined,
  };
}
