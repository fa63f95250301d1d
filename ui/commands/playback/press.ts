import { isPlaybackAssigned } from '../../../domain/playback/handles';
import { selectedFixturesInOrder } from '../../../domain/programmer/selection';
import type { Playback } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { startMacro } from '../macros/edit';
import { resetGlobalMode } from '../modes/global-modes';
import { pressItem } from '../modes/items';
import { recordCueToPlayback } from '../programmer/record/cue';

/** A press on the key of a playback handle. */
export function pressPlaybackHandle(app: App, playback: Playback): void {
  const { id, label, handleNumber } = playback;
  const { globalMode, moveSource } = app.modes.getState();
  const isEmpty = playback.assignedType === 'empty';
  if (isEmpty && (globalMode === 'none' || globalMode === 'delete')) return;
  if (globalMode === 'move' && !moveSource && !isPlaybackAssigned(playback)) {
    app.status.say('Move mode: select a programmed playback before choosing an empty handle');
    return;
  }
  if (globalMode === 'edit') app.playback.setState({ selectedPlaybackId: id });
  const record = () =>
    playback.assignedType === 'master' ? addFixturesToMaster(app, playback) : recordCueToPlayback(app, id);
  if (pressItem(app, { kind: 'playback', id, label, slot: handleNumber, record })) return;
  if (!runMacroOf(app, playback)) selectPlayback(app, playback);
}

/**
 * A press on a flash key, which is one on its playback while a mode is on: whoever records or deletes doesn't mean to change
 * the stage. False when no mode is on.
 */
export function pressForMode(app: App, playback: Playback): boolean {
  if (app.modes.getState().globalMode === 'none') return false;
  pressPlaybackHandle(app, playback);
  return true;
}

/** A macro has no light that could be raised: a press runs it. */
export function runMacroOf(app: App, { assignedType, assignedId }: Playback): boolean {
  if (assignedType !== 'macro' || !assignedId) return false;
  void startMacro(app, assignedId);
  return true;
}

function selectPlayback(app: App, playback: Playback): void {
  app.playback.setState({ selectedPlaybackId: playback.id });
  if (playback.assignedType !== 'master') return;
  const master = byId(app.show.getState().show.masters).get(playback.assignedId ?? '');
  // The next palette then colours the master.
  if (master?.type === 'colour') app.programmer.setState({ recalledPaletteId: master.colourPaletteId ?? null });
}

/** Record mode gives a master the selected fixtures. A grand master leaves them alone from then on. */
function addFixturesToMaster(app: App, { label, assignedId = '' }: Playback): void {
  const { show } = app.show.getState();
  const selected = selectedFixturesInOrder(show).map(({ id }) => id);
  if (selected.length === 0) {
    app.status.say('Select fixtures before adding them to a master');
    return;
  }
  const master = byId(show.masters).get(assignedId);
  if (!master) {
    resetGlobalMode(app);
    app.status.say(`${label} was not found`);
    return;
  }
  const list = master.type === 'grand' ? 'excludedFixtureIds' : 'fixtureIds';
  const now = app.clock.now();
  updateShow(
    app,
    ({ masters }) => {
      const changed = masters.find(({ id }) => id === assignedId);
      if (changed) Object.assign(changed, { [list]: [...new Set([...master[list], ...selected])], updatedAt: now });
    },
    `Add fixtures to ${label}`,
  );
  resetGlobalMode(app);
  app.status.say(
    master.type === 'grand' ? `${label}: added fixtures to exclusions` : `${label}: added selected fixtures`,
  );
}
