/*
 * Works out which controller mappings move a playback level or a playback page, and keeps that
 * list in the mappedFaders store. It is built once at the start and again whenever one of the
 * watched states changes, from scratch out of what the stores hold then. The function handed back
 * ends the watching and leaves the last list where it is.
 */
import { readTarget } from '../../../domain/control/target-forms';
import { isSameData } from '../../../domain/core/identity';
import type { MappedFader } from '../../../domain/engine-worker/faders-ahead';
import { playbackAtHandle } from '../../../domain/playback/handles';
import { isMasterPlayback } from '../../../domain/playback/levels';
import type { MidiMapping } from '../../../domain/records/control';
import type { Playback } from '../../../domain/records/playback';
import type { App } from '../../app/app';
import { mappedFaders } from '../../app/output/controllers';
import { watch } from '../../app/store';
import { isPrimary } from '../../app/window-context';
import { findPlayback } from '../playback/levels';
import { controllers } from './controllers';
import { midiLearn } from './learn';

/** Keeps the engine told which faders controllers may move before the page has heard of it. */
export function moveFadersAhead(app: App): () => void {
  const tell = () => {
    const faders = findFaders(app);
    // findFaders builds a new array at each call, so the contents are compared: an unchanged list
    // must not wake those who follow the store.
    if (!isSameData(faders, mappedFaders(app).getState().faders)) mappedFaders(app).setState({ faders });
  };
  tell();
  const stops = [
    watch(app.show, ({ show }) => show.midiMappings, tell),
    watch(app.show, ({ show }) => show.playbacks, tell),
    watch(app.playback, ({ activePageId }) => activePageId, tell),
    watch(app.window, () => isPrimary(app), tell),
    watch(controllers(app), ({ midiInputs }) => midiInputs, tell),
    watch(midiLearn(app), ({ active }) => active, tell),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

function findFaders(app: App): MappedFader[] {
  if (!isPrimary(app)) return [];
  // While a mapping is being learned, MIDI mappings drop out of the list; OSC ones stay.
  const hearsMidi = controllers(app).getState().midiInputs.length > 0 && !midiLearn(app).getState().active;
  return app.show.getState().show.midiMappings.flatMap((mapping) => {
    const isOsc = mapping.source === 'osc';
    if (!isOsc && !hearsMidi) return [];
    // A page target stands for no single playback, so it is let through before the checks on
    // message type and master.
    if (mapping.targetId.startsWith('playback-page:')) return { mapping, playbackId: '' };
    const playback = isOsc || mapping.messageType === 'control-change' ? faderOf(app, mapping) : undefined;
    // A master also has to know when it was touched.
    return playback && !isMasterPlayback(playback) ? { mapping, playbackId: playback.id } : [];
  });
}

/**
 * A handle number means another playback on another page, which is why a change of the active page
 * rebuilds the list.
 */
function faderOf(app: App, { targetId }: MidiMapping): Playback | undefined {
  const target = readTarget(targetId);
  if (target?.form === 'playback:<id>:level') return findPlayback(app, target.parameters.id);
  if (target?.form !== 'playback-handle:<number>:level') return undefined;
  const { playbacks } = app.show.getState().show;
  return playbackAtHandle(playbacks, app.playback.getState().activePageId, target.parameters.number);
}
