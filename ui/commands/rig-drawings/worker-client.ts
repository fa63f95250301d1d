/*
 * Passes requests for sheets to a worker and matches the replies to whoever asked. Each request
 * waits in a map under its sequence number; sheets arrive one by one and are gathered there until
 * a result or an error with the same number settles the promise. When the worker fails or the
 * client is disposed, everything that waits is rejected, and later requests are drawn in the page.
 */
import type { RigSheet, RigShow } from '../../../domain/records/rig-drawings';
import type { RigDrawingReply } from '../../../domain/rig-drawings/messages';
import { writeShowForRigWorker } from '../../../domain/rig-drawings/reduce-show';
import type { ProjectionOverrides } from '../../../domain/rig-drawings/sheet-set';
import { markRig } from '../../../domain/rig-drawings/staleness';
import type { App } from '../../app/app';
import type { Workers } from '../../app/workers';

interface Pending {
  sheets: RigSheet[];
  resolve(sheets: RigSheet[]): void;
  reject(error: Error): void;
}

/** Has sheets drawn away from the page, and on the page where there is no worker, or none any more. */
export class RigDrawingWorkerClient {
  private worker: Workers['rig-drawings'] | undefined;
  private sequence = 0;
  private readonly pending = new Map<number, Pending>();

  constructor(private readonly app: Pick<App, 'startWorker' | 'clock'>) {
    // A worker that can't be started is only warned about: the field stays undefined, and generate
    // draws in the page.
    try {
      this.worker = app.startWorker?.('rig-drawings');
    } catch (error) {
      console.warn('The worker for drawings does not start:', error);
    }
    this.worker?.addEventListener('message', ({ data }) => this.receive(data));
    this.worker?.addEventListener('error', ({ message }) => this.stop(message || 'Rig drawing worker failed.'));
  }

  /** Answers with the sheets of these positions, or all. Each request has its own answer, whatever was asked later. */
  async generate(
    show: RigShow,
    positionIds?: readonly string[],
    projectionOverrides?: ProjectionOverrides,
  ): Promise<RigSheet[]> {
    const { worker } = this;
    if (!worker) {
      // Loaded on demand, so this import costs nothing while a worker does the drawing.
      const { generateRigSheets } = await import('../../../domain/rig-drawings/sheet-set');
      return generateRigSheets(show, positionIds, projectionOverrides);
    }
    this.sequence += 1;
    const { sequence } = this;
    // The entry is made before anything is posted, so a reply can't arrive before there is
    // somebody to take it.
    const answer = new Promise<RigSheet[]>((resolve, reject) =>
      this.pending.set(sequence, { sheets: [], resolve, reject }),
    );
    const post = async () => {
      try {
        const reduced = await this.app.clock.inSlices(writeShowForRigWorker(show));
        worker.postMessage({ type: 'generate', sequence, show: reduced, positionIds, projectionOverrides });
      } catch (error) {
        // The worker never got this request and will never answer it, so its entry would stay in
        // the map for good.
        this.pending.delete(sequence);
        throw error;
      }
      // Whoever asked will compare the sheets with the rig. Its marks are taken while the worker draws.
      await this.app.clock.inSlices(markRig(show));
    };
    // Waits for the sheets and for the marks, and fails as soon as either does. Only the sheets
    // are returned.
    return (await Promise.all([answer, post()]))[0];
  }

  dispose(): void {
    this.stop('Rig drawing generation was cancelled.');
  }

  private receive(reply: RigDrawingReply): void {
    const request = this.pending.get(reply.sequence);
    if (reply.type === 'sheet') {
      // A sheet for a request that has already been settled finds no entry and is dropped.
      request?.sheets.push(reply.sheet);
      return;
    }
    this.pending.delete(reply.sequence);
    if (reply.type === 'result') request?.resolve(request.sheets);
    else request?.reject(new Error(reply.message));
  }

  private stop(reason: string): void {
    this.worker?.terminate();
    // Cleared before the rejections, so that whoever asks again after one is served by the page
    // and not by the ended worker.
    this.worker = undefined;
    const requests = [...this.pending.values()];
    this.pending.clear();
    for (const { reject } of requests) reject(new Error(reason));
  }
}
