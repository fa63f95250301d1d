import { followsMusic } from '../../../domain/engine/movement';
import { withPastStarts } from '../../../domain/show-file/start-times';
import type { App } from '../app';
import { watch } from '../store';
import { isPrimary } from '../window-context';

/** After so long the light of the page before is forgotten. */
const LONGEST_MS = 10 * 60_000;

/** What began so shortly before the end may have been on its way to the last picture. */
const ON_ITS_WAY_MS = 100;

/**
 * While the application was closed, or its page loaded anew, the lamps stood still. What moves goes on from there at its own
 * speed: the clock of all windows is turned back to the last picture, before anybody asks it about the show, and that of this
 * page stands there until the lamps follow.
 */
export function goOnFromLastLight(app: App): (() => void) | undefined {
  const { lastLight, clock, bridge } = app;
  if (!lastLight) return undefined;
  const last = lastLight.time * 1000;
  let runOn: (() => number) | undefined;
  const turnBack = (milliseconds: number) => {
    clock.turnBack(milliseconds);
    bridge?.turnClockBack?.(milliseconds);
  };
  // What another window has begun since must not wait, and music has gone on without the desk: then the light catches up.
  const hasToCatchUp = () => {
    const { show } = app.show.getState();
    const { context } = app.window.getState();
    return followsMusic(show) || (context?.windowCount !== 1 && withPastStarts(show, last + ON_ITS_WAY_MS) !== show);
  };
  const goOn = (showId: string) => {
    const { sharedStateReady, recoveryCheckDone } = app.window.getState();
    const isStarting = !sharedStateReady || !recoveryCheckDone;
    if (runOn || !isStarting || !isPrimary(app) || showId !== lastLight.showId || hasToCatchUp()) return;
    const missed = clock.now() - last;
    if (missed <= 0 || missed > LONGEST_MS) return;
    turnBack(missed);
    runOn = clock.stand();
  };
  const follow = () => {
    const stood = runOn?.();
    runOn = undefined;
    if (stood && !hasToCatchUp()) turnBack(stood);
  };
  const stops = [
    watch(app.show, ({ show }) => show.id, goOn),
    watch(app.output, ({ lampsFollow }) => lampsFollow, follow),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
