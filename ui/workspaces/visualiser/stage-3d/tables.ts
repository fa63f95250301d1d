import { createStageTable, type StageTable, type StageTableOrder } from '../../../../domain/visualiser/stage-tables';
import type { StartWorker, Workers } from '../../../app/workers';

/** Has tables made while the view goes on drawing. */
export class StageTables {
  private worker?: Workers['stage-tables'];
  private isDisposed = false;

  constructor(
    private readonly startWorker: StartWorker | undefined,
    private readonly receive: (table: StageTable) => void,
  ) {}

  order(order: StageTableOrder): void {
    this.worker ??= this.start();
    if (this.worker) {
      const numbers = order.type === 'gobo' ? order.picture : order.type === 'solids' ? order.triangles : undefined;
      this.worker.postMessage(order, numbers ? [numbers.buffer as ArrayBuffer] : []);
      return;
    }
    setTimeout(() => {
      if (!this.isDisposed) this.receive(createStageTable(order));
    });
  }

  dispose(): void {
    this.isDisposed = true;
    this.worker?.terminate();
  }

  private start(): Workers['stage-tables'] | undefined {
    const worker = this.startWorker?.('stage-tables');
    worker?.addEventListener('message', ({ data }) => {
      if (!this.isDisposed) this.receive(data);
    });
    return worker;
  }
}
