/*
 * Compares each input with the one of the previous order by identity and sends just what was
 * replaced. Inputs must therefore be exchanged for new objects; a change made inside an old one
 * goes unnoticed.
 */
import { BlockResult } from '../../engine/fast/result';
import { programmerColumns } from '../../engine/programmer-columns';
import { ShowSender } from '../../engine-worker/show-sender';
import type { EngineResult } from '../../records/light';
import type { StateInputs } from './inputs';
import type { RemoteStateOrder, SentResult } from './orders';
import { remoteShowFields, slimShowForRemote } from './slim-show';

export type SenderInputs = Omit<StateInputs, 'output' | 'light'> & { output: EngineResult; light: EngineResult };

/** The page's end: finds what is new since the last order. */
export class RemoteStateSender {
  private readonly shows = new ShowSender(remoteShowFields);
  private last?: SenderInputs;

  order(inputs: SenderInputs): { order: RemoteStateOrder; transfer: ArrayBuffer[] } {
    const { show, programmer, levels, pictures, output, light, desk } = inputs;
    const { last } = this;
    // The desk goes along each time, as it carries the current time.
    const order: RemoteStateOrder = { type: 'state', desk };
    const transfer: ArrayBuffer[] = [];
    if (show !== last?.show) order.show = this.shows.change(slimShowForRemote(show));
    if (programmer !== last?.programmer) {
      const { blind, values, fixtureMacroDmx } = programmer;
      order.programmer = { blind, values: programmerColumns(values), fixtureMacroDmx };
    }
    if (levels !== last?.levels) order.levels = levels;
    if (pictures !== last?.pictures) order.pictures = pictures;
    // On the first order `last` is undefined, so the left side is already true and `last.light` is
    // not reached.
    const isNew = output !== last?.output || light !== last.light;
    // A new light alone sends the output again too, because the writer looks at `light` only in an
    // order that has an output.
    if (isNew && output instanceof BlockResult) order.output = copyResult(output, transfer);
    if (isNew && light !== output && light instanceof BlockResult) order.light = copyResult(light, transfer);
    this.last = inputs;
    return { order, transfer };
  }
}

/** The engine wants its own block back. */
function copyResult({ contents }: BlockResult, transfer: ArrayBuffer[]): SentResult {
  const { memory, macros, labels } = contents;
  // The copy is what gets transferred, which would detach the original and leave the engine
  // without its memory.
  const block = memory.buffer.slice(0);
  transfer.push(block);
  return { block, sizes: memory.sizes, macros, labels };
}
