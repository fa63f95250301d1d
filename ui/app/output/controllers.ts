import type { MappedFader } from '../../../domain/engine-worker/faders-ahead';
import { type KestraneBridge, requests } from '../../../host/bridge/channels';
import type { App } from '../app';
import { perApp } from '../per-app';
import { createStore, watch } from '../store';
import type { Workers } from '../workers';

/** The faders that controllers may move before the page has heard of it. */
export const mappedFaders = perApp(() => createStore<{ faders: readonly MappedFader[] }>(() => ({ faders: [] })));

/** Lets the engine hear the controllers of this window's faders, each kind once there is one. */
export function hearControllers(app: App, bridge: KestraneBridge, engine: Workers['output-engine']) {
  const { openMidi } = bridge;
  // A tablet's host has no lines of their own for workers.
  if (!openMidi) return undefined;
  let hearsOsc = false;
  let hearsMidi = false;
  return watch(
    mappedFaders(app),
    ({ faders }) => faders,
    (faders) => {
      engine.postMessage({ type: 'faders', faders });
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
