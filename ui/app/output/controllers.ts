import type { MappedFader } from '../../../domain/engine-worker/faders-ahead';
import type { FadersMessage, HearMessage } from '../../../domain/engine-worker/messages';
import { type KestraneBridge, requests } from '../../../host/bridge/channels';
import type { App } from '../app';
import { perApp } from '../per-app';
import { createStore, watch } from '../store';

/** The faders that controllers may move before the page has heard of it. */
export const mappedFaders = perApp(() => createStore<{ faders: readonly MappedFader[] }>(() => ({ faders: [] })));

/** The engine's worker, as far as controllers need it. */
export interface ControllerListener {
  postMessage(message: FadersMessage | HearMessage, transfer: Transferable[]): void;
}

/** Lets the engine hear the controllers of this window's faders, each kind once there is one. */
export function hearControllers(app: App, bridge: KestraneBridge, engine: ControllerListener) {
  const { openMidi } = bridge;
  // A tablet's host has no lines of their own for workers.
  if (!openMidi) return undefined;
  let hearsOsc = false;
  let hearsMidi = false;
  return watch(
    mappedFaders(app),
    ({ faders }) => faders,
    (faders) => {
      engine.postMessage({ type: 'faders', faders }, []);
      if (!hearsOsc && faders.some(({ mapping }) => mapping.source === 'osc')) {
        hearsOsc = true;
        engine.postMessage({ type: 'hear', channel: requests.hearOsc.channel }, [bridge.openPort()]);
      }
      if (!hearsMidi && faders.some(({ mapping }) => mapping.source !== 'osc')) {
        hearsMidi = true;
        engine.postMessage({ type: 'hear' }, [openMidi()]);
      }
    },
  );
}
