import { createRecord } from '../../../domain/core/maps';
import { sharedOutputSnapshotStore } from '../../../domain/engine/snapshot-store';
import type { ProgrammerValue, ProgrammerValues } from '../../../domain/records/programmer';
import type { App } from '../app';
import { watch } from '../store';
import { isPrimary } from '../window-context';
import type { OutputLoop } from './output-loop';

interface Look {
  showId: string;
  values: ProgrammerValues;
}

/**
 * What nothing drives any more stays where it was. A window that opens later can't know where that is, and would show
 * other beams than those on the stage: it asks the primary one.
 */
export function shareHeldLook(app: App, loop: OutputLoop): () => void {
  const others = new BroadcastChannel('kestrane:held-look');
  let isWaiting = false;
  others.onmessage = ({ data }: MessageEvent<Look | 'tell me'>) => {
    if (data === 'tell me') {
      if (isPrimary(app)) others.postMessage(presentLook(app));
    } else if (isWaiting && data.showId === app.show.getState().show.id) {
      isWaiting = false;
      loop.startFrom(data.values);
    }
  };
  const ask = (isReady: boolean) => {
    if (!isReady) return;
    isWaiting = true;
    others.postMessage('tell me');
  };
  const isReadyToAsk = () => {
    const { context, sharedStateReady } = app.window.getState();
    return sharedStateReady && context?.isPrimary === false;
  };
  ask(isReadyToAsk());
  const stopWatching = watch(app.window, isReadyToAsk, ask);
  return () => {
    stopWatching();
    others.close();
  };
}

/** As it could be written into the programmer, with pan and tilt as they are without their effects. */
export function presentLook(app: App): Look {
  const values: ProgrammerValues = createRecord();
  const updatedAt = app.clock.now();
  const engine = sharedOutputSnapshotStore.getSnapshot()?.snapshot.beneathHighlight.engine;
  const { activeSources = {}, valuesBeforeOptions = {}, positionBaseValues = {} } = engine ?? {};
  for (const [targetId, final] of Object.entries(activeSources)) {
    const own = createRecord<ProgrammerValue>();
    const seen: Record<string, number> = {
      ...final,
      ...valuesBeforeOptions[targetId],
      ...positionBaseValues[targetId],
    };
    for (const key of Object.keys(final)) own[key] = { value: seen[key] as number, source: 'manual', updatedAt };
    values[targetId] = own;
  }
  return { showId: app.show.getState().show.id, values };
}
