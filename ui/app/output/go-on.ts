import { followsMusic, sendingBegins } from '../../../domain/engine/movement';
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
 * speed: the clock of all windows is turned back to the last picture, before anybody asks it about the show.
 */
export function goOnFromLastLight(app: App): (() => void) | undefined {
  const { lastLight, clock, bridge } = app;
  if (!lastLight) return undefined;
  const last = lastLight.time * 1000;
  const goOn = (showId: string) => {
    const { sharedStateReady, recoveryCheckDone, context } = app.window.getState();
    const isStarting = !sharedStateReady || !recoveryCheckDone;
    if (!isStarting || !isPrimary(app) || showId !== lastLight.showId) return;
    const { show } = app.show.getState();
    // What another window has begun since must not wait, and music has gone on without the desk: then the light catches up.
    const hasBegun = context?.windowCount !== 1 && withPastStarts(show, last + ON_ITS_WAY_MS) !== show;
    if (hasBegun || followsMusic(show)) return;
    const missed = clock.now() - last + sendingBegins * 1000;
    if (missed <= 0 || missed > LONGEST_MS) return;
    clock.turnBack(missed);
    bridge?.turnClockBack?.(missed);
  };
  return watch(app.show, ({ show }) => show.id, goOn);
}
