import { masterFixtureSet } from '../../../domain/engine/masters';
import { playbackCue } from '../../../domain/engine/playbacks';
import { describeLook } from '../../../domain/playback/contents';
import type { Master, Playback } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { sayOnce } from './say-once';

function masterOn(app: App, { assignedType, assignedId = '' }: Playback): Master | undefined {
  return assignedType === 'master' ? byId(app.show.getState().show.masters).get(assignedId) : undefined;
}

/** What to say of a colour master, behind its name, as long as it does nothing for want of a colour. */
export function missingColour(app: App, playback: Playback): string | undefined {
  const master = masterOn(app, playback);
  if (master?.type !== 'colour' || master.colourPaletteId) return undefined;
  return 'has no colour yet: press its name, then a colour palette';
}

/** What to say of a master, behind its name, as long as nothing is ticked that it could control. */
export function missingLamps(app: App, playback: Playback): string | undefined {
  const master = masterOn(app, playback);
  if (!master || master.type === 'grand' || master.pixelLayerIds.length > 0) return undefined;
  if (masterFixtureSet(app.show.getState().show, master).size > 0) return undefined;
  return 'controls no lamps yet: press Edit, then its name, and tick them';
}

/** The fader of such a master moves and the stage doesn't. Says so once. */
export function noteMissingLamps(app: App, playback: Playback): void {
  if (playback.assignedType !== 'master') return;
  sayOnce(app, `lamps of ${playback.assignedId}`, () => {
    const missing = missingLamps(app, playback);
    return missing && `${playback.label} ${missing}`;
  });
}

/** A look that only Locate had lit has colours and positions, and nobody sees them. Says so once its fader is up. */
export function noteDarkCue(app: App, playback: Playback): void {
  const { show } = app.show.getState();
  const cue = playbackCue(show, playback);
  if (!cue || cue.effects?.length || cue.pixelMapper) return;
  const output = latestOutput(app);
  const isDark = (id: string) => !cue.values[id]?.dimmer && output.value(id, 'dimmer') === 0;
  const lamps = Object.keys(cue.values);
  if (lamps.length > 0 && lamps.every(isDark)) {
    const look = describeLook(show, playback, cue);
    app.status.say(`${look} sets no dimmer, so its lamps stay dark. Set it and record again`);
  }
}
