/*
 * Runs the reactions that go on beside the show, and gives back one function that ends them all.
 * Each part hands over its own stop function, called in the order of the list. A check is timed by
 * the desk clock: it looks at the show, and what it finds goes back into the show. The other parts
 * shown here follow one value of a store and act when it changes. Some work is kept for the
 * primary window, so its role is asked for again whenever it matters.
 */
import type { App } from '../../app/app';
import { updateShowRuntime } from '../../app/show-changes';
import { watch } from '../../app/store';
import { isPrimary } from '../../app/window-context';
import { listInterfaces } from '../output/interfaces';
import { noteMixedCues } from '../playback/mixed-colours';
import { keepActivePage } from '../playback/pages';
import { keepHighlightSelected } from '../programmer/highlight';
import { type Check, checks } from './checks';
import { keepEffectPhases } from './effect-phases';
import { keepLayerPhases } from './layer-phases';
import { followMusic } from './music';
import { leaveLastShow } from './opened-show';
import { keepSongSettings } from './song-settings';
import { followSoundInputs } from './sound-inputs';
import { endColourTransitions, followRecalledPalette, removeFinishedEffects } from './tidy';

/**
 * The engine only reads the show. What has to happen in it by itself while it runs (follows, timecode, ends of effects)
 * happens here.
 */
export function startWatchers(app: App): () => void {
  const stops = [
    ...checks.map((check) => run(app, check)),
    followClock(app),
    keepEffectPhases(app),
    keepLayerPhases(app),
    leaveLastShow(app),
    keepSceneSelection(app),
    keepHighlightSelected(app),
    followRecalledPalette(app),
    keepActivePage(app),
    followInterfaces(app),
    keepSongSettings(app),
    followMusic(app),
    followSoundInputs(app),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** A check keeps its pace for as long as it is needed, however often the show changes meanwhile. */
function run(app: App, { period, isNeeded, look }: Check): () => void {
  let cancel: (() => void) | undefined;
  const tick = () => {
    const { show } = app.show.getState();
    const change = look(show, app.clock.now());
    if (!change) return;
    updateShowRuntime(app, change);
    // `show` was read before the change was written, so the cues are noted from the state that the
    // check looked at.
    noteMixedCues(app, show);
  };
  const follow = () => {
    const isOn = isPrimary(app) && isNeeded(app.show.getState().show);
    // The right side runs only while `cancel` is empty, so no second timer starts beside the
    // first. The other branch has to empty it, or the check could not start again.
    if (isOn) cancel ??= app.clock.every(period, tick);
    else {
      cancel?.();
      cancel = undefined;
    }
  };
  const stops = [app.show.subscribe(follow), watch(app.window, ({ context }) => context?.isPrimary, follow)];
  // The subscriptions report later changes; a check that is needed from the start gets its timer
  // by this call.
  follow();
  return () => {
    for (const stop of stops) stop();
    cancel?.();
  };
}

function followClock(app: App): () => void {
  const tidy = () => {
    const { clockNow } = app.output.getState();
    endColourTransitions(app, clockNow);
    if (app.window.getState().context?.isPrimary) removeFinishedEffects(app, clockNow);
  };
  return watch(app.output, ({ clockNow }) => clockNow, tidy);
}

/** Another show starts with its first stage element selected; one that goes leaves the selection. */
function keepSceneSelection(app: App): () => void {
  let showId = app.show.getState().show.id;
  return watch(
    app.show,
    ({ show }) => show.sceneObjects,
    (sceneObjects) => {
      const { show } = app.show.getState();
      const { selectedSceneObjectIds: selected } = app.programmer.getState();
      const ids = sceneObjects.map(({ id }) => id);
      // With a, b and c selected, removing b from the same show leaves a and c. Another show id
      // gives its first element, or nothing if it has none. `showId` moves on only after this
      // comparison.
      const kept = show.id === showId ? selected.filter((id) => ids.includes(id)) : ids.slice(0, 1);
      showId = show.id;
      if (kept.length !== selected.length || kept.some((id, place) => id !== selected[place])) {
        app.programmer.setState({ selectedSceneObjectIds: kept });
      }
    },
  );
}

/** The window that sends the light knows through which doors it can leave. */
function followInterfaces(app: App): () => void {
  const isPrimary = () => app.window.getState().context?.isPrimary;
  const list = async () => {
    // Without a bridge, or in a window that is not primary, nothing is listed and there is no
    // problem to report.
    const problem = isPrimary() && app.bridge && (await listInterfaces(app));
    if (problem) console.warn('Could not list the network interfaces:', problem);
  };
  void list();
  return watch(app.window, isPrimary, list);
}
