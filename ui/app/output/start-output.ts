/*
 * Joins the calculating loop to the sender and returns the function that ends both. The loop lives
 * as long as the window's output, a `Sending` only while the window is primary, so the callbacks
 * look up the current one each time.
 */
import { sharedOutputSnapshotStore } from '../../../domain/engine/snapshot-store';
import type { App } from '../app';
import { whilePrimary } from '../window-context';
import { hearControllers } from './controllers';
import { OutputLoop } from './output-loop';
import { Sending } from './sending';
import { shareSendStatus } from './share-status';

/** Begins to calculate the light of this window, and to send it whenever this is the primary one. */
export function startOutput(app: App): () => void {
  const engine = app.startWorker?.('output-engine');
  let sending: Sending | undefined;
  let running = false;

  // Without an engine worker `createWorker` stays undefined, and the page calculates. The
  // constructor already reports a first result, before any `Sending` exists.
  const loop = new OutputLoop(app, {
    createWorker: engine && (() => engine),
    onPageResult: (result) => sending?.take(result),
    onRunning(isRunning) {
      running = isRunning;
      sending?.pulse(running);
    },
  });

  const stopSending = whilePrimary(app, () => {
    const worker = app.bridge && app.startWorker?.('dmx-sender');
    if (!worker || !app.bridge) return undefined;
    sending = new Sending(app, app.bridge, worker, engine, loop);
    // `onRunning` tells only of starts and stops, so a new sender has to be given the present
    // state, and the latest picture too.
    sending.pulse(running);
    const latest = sharedOutputSnapshotStore.getSnapshot();
    if (latest) sending.take(latest.snapshot);
    return () => {
      sending?.stop();
      sending = undefined;
    };
  });
  const stopHearing = app.bridge && engine && hearControllers(app, app.bridge, engine);
  const stopSharing = app.bridge && app.startWorker && shareSendStatus(app);
  const stopLeaving = engine && app.page.onLeaving(() => engine.postMessage({ type: 'leaving' }));
  return () => {
    stopHearing?.();
    stopSharing?.();
    stopLeaving?.();
    loop.stop();
    stopSending();
  };
}
