import { BlockResult } from '../../engine/fast/result';
import { programmerColumns } from '../../engine/programmer-columns';
import { ShowSender } from '../../engine-worker/show-sender';
import type { EngineResult } from '../../records/light';
import type { StateInputs } from './inputs';
import type { RemoteStateOrder } from './orders';
import { remoteShowFields, slimShowForRemote } from './slim-show';

export type SenderInputs = Omit<StateInputs, 'output'> & { output: EngineResult };

/** The page's end: finds what is new since the last order. */
export class RemoteStateSender {
  private readonly shows = new ShowSender(remoteShowFields);
  private last?: SenderInputs;

  order(inputs: SenderInputs): { order: RemoteStateOrder; transfer: ArrayBuffer[] } {
    const { show, programmer, levels, pictures, output, desk } = inputs;
    const { last } = this;
    const order: RemoteStateOrder = { type: 'state', desk };
    const transfer: ArrayBuffer[] = [];
    if (show !== last?.show) order.show = this.shows.change(slimShowForRemote(show));
    if (programmer !== last?.programmer) {
      const { values, fixtureMacroDmx } = programmer;
      order.programmer = { blind: false, values: programmerColumns(values), fixtureMacroDmx };
    }
    if (levels !== last?.levels) order.levels = levels;
    if (pictures !== last?.pictures) order.pictures = pictures;
    if (output !== last?.output && output instanceof BlockResult) {
      const { memory, macros, labels } = output.contents;
      // The engine wants its own back.
      const block = memory.buffer.slice(0);
      order.output = { block, sizes: memory.sizes, macros, labels };
      transfer.push(block);
    }
    this.last = inputs;
    return { order, transfer };
  }
}
