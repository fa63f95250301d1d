import type { Show } from '../../show/records';
import { firstLabels, type Label } from '../fast/labels';
import { ShowPlanner } from '../fast/planned-show';
import { BlockResult } from '../fast/result';
import { ResultMemory } from '../fast/result-memory';
import { programmerColumns } from '../programmer-columns';
import { type OutputEngineInput, OutputResults } from '../runtime';
import type { OutputEngineRequest, OutputResultReply, ResultMessage } from './messages';
import { ShowSender } from './show-sender';

/** So many replaced results keep their memory; the blocks of older ones go back to the worker. */
const keptResults = 12;

/** The page's end of the way to the output worker. */
export class PageWire {
  /** Of the last request. */
  sequence = 0;
  private showRevision = 0;
  private readonly sender = new ShowSender();
  private readonly planner = new ShowPlanner();
  private lastInput?: OutputEngineInput;
  private labels: Label[] = [...firstLabels];
  private live?: BlockResult;
  private preview?: BlockResult;
  private results?: OutputResults;
  /** The blocks of the two results that count. The live one may stand for hours while the programmer is blind. */
  private liveBlock?: ArrayBuffer;
  private previewBlock?: ArrayBuffer;
  /** The blocks of results that a newer one has replaced, oldest first. */
  private readonly replaced: ArrayBuffer[] = [];

  pack(input: OutputEngineInput): { message: OutputEngineRequest; transfer: ArrayBuffer[] } {
    const { show, programmer, runtimeLevels, options, effectTime, controlRevision } = input;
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
    if (programmer !== last?.programmer) {
      const { blind, values, fixtureMacroDmx } = programmer;
      message.programmer = { blind, values: programmerColumns(values), fixtureMacroDmx };
    }
    if (runtimeLevels !== last?.runtimeLevels) message.runtimeLevels = runtimeLevels;
    if (options !== last?.options) message.options = options;
    this.lastInput = input;
    return { message, transfer: message.blocks };
  }

  /** `show` is the one that the calculation was asked for. */
  unpack(reply: OutputResultReply, show: Show): OutputResults {
    const { labels, engine, visualiserEngine } = reply;
    if (labels?.first === 0) this.labels = [...labels.rows];
    else if (labels) this.labels.push(...labels.rows);
    if (engine) {
      if (this.liveBlock) this.replaced.push(this.liveBlock);
      this.liveBlock = engine.block;
      this.live = this.read(engine, show, this.live, () => this.live as BlockResult);
    }
    if (visualiserEngine !== undefined && this.previewBlock) {
      this.replaced.push(this.previewBlock);
      this.previewBlock = undefined;
    }
    if (visualiserEngine) {
      this.previewBlock = visualiserEngine.block;
      this.preview = this.read(visualiserEngine, show, this.preview, () => this.preview ?? (this.live as BlockResult));
    }
    if (visualiserEngine === null) this.preview = undefined;
    const live = this.live as BlockResult;
    const shown = this.preview ?? live;
    if (this.results?.engine !== live || this.results.visualiserEngine !== shown) {
      this.results = new OutputResults(live, shown);
    }
    return this.results;
  }

  private read(
    { block, sizes, macros, phaseSets }: ResultMessage,
    show: Show,
    last: BlockResult | undefined,
    newest: () => BlockResult,
  ): BlockResult {
    const lastSets = last?.contents.phaseSets ?? [];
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
    return new BlockResult(contents, () => newest().contents);
  }
}
