/*
 * Rebuilds the inputs from orders that hold just the changes, and encodes the finished picture as
 * JSON bytes. Show, programmer, levels, pictures and results are kept between calls, so orders
 * must be applied in the sequence in which they were made. The first one has to bring the show.
 */
import { createRecord } from '../../core/maps';
import { engineUniverses } from '../../engine/engine-show';
import { ShowPlanner } from '../../engine/fast/planned-show';
import { BlockResult } from '../../engine/fast/result';
import { ResultMemory } from '../../engine/fast/result-memory';
import { readProgrammerColumns } from '../../engine/programmer-columns';
import { ShowReceiver } from '../../engine-worker/show-receiver';
import type { Show } from '../../records/show';
import type { WrittenRemoteState } from '../messages';
import type { StateInputs } from './inputs';
import type { RemoteStateOrder, SentResult } from './orders';
import { buildMavrinState } from './snapshot';

/** The worker's end: keeps what it was sent, and writes the picture of the show, once for all phones. */
export class RemoteStateWriter {
  private readonly receiver = new ShowReceiver();
  private readonly planner = new ShowPlanner();
  private readonly encoder = new TextEncoder();
  /**
   * Stands in until an order brings a programmer.
   */
  private programmer: StateInputs['programmer'] = { blind: false, values: createRecord() };
  private levels: StateInputs['levels'] = {};
  private pictures: StateInputs['pictures'] = {};
  private output?: BlockResult;
  private light?: BlockResult;

  write(order: RemoteStateOrder): WrittenRemoteState & { json: Uint8Array<ArrayBuffer> } {
    const { desk, programmer, levels, pictures } = order;
    // The show comes before the results, because `readOutput` measures them against the show of
    // this same order.
    const show = order.show ? this.receiver.apply(order.show) : this.receiver.show;
    if (!show) throw new Error('The picture of the show was asked for without the show');
    if (programmer) this.programmer = { ...programmer, values: readProgrammerColumns(programmer.values) };
    this.levels = levels ?? this.levels;
    this.pictures = pictures ?? this.pictures;
    if (order.output) {
      // A result that does not fit leaves the earlier one in place, so phones keep the last known
      // values. An order without a light means that it is the same as the output.
      this.output = this.readOutput(show, order.output) ?? this.output;
      this.light = order.light ? (this.readOutput(show, order.light) ?? this.light) : this.output;
    }
    const state = buildMavrinState({
      show,
      programmer: this.programmer,
      levels: this.levels,
      pictures: this.pictures,
      output: this.output,
      light: this.light,
      desk,
    });
    // The lock is given beside the bytes, so that it can be read without parsing them.
    return { interfaceLocked: desk.interfaceLocked, json: this.encoder.encode(JSON.stringify(state)) };
  }

  /** Nothing for a result from before the fixtures were changed: the next one is on its way. */
  private readOutput(show: Show, { block, sizes, macros, labels }: SentResult) {
    const dmxUniverses = engineUniverses(show.dmxUniverses, show.fixtures);
    const plan = this.planner.plan(show);
    // Both sizes must match the present show. A result from two universes has 1024 channels; once
    // the show has three, 1536 are expected and it is refused.
    if (sizes.slots !== plan.size || sizes.channels !== dmxUniverses.length * 512) return undefined;
    const memory = new ResultMemory(sizes, block);
    // The result gets the universes that its channels were just counted against, in place of the
    // show's own list.
    const calculated = { ...show, dmxUniverses };
    return new BlockResult({ show: calculated, plan, planner: this.planner, labels, memory, macros, phaseSets: [] });
  }
}
