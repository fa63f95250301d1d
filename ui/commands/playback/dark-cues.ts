import type { Playback } from '../../../domain/records/playback';
import { byId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../programmer/latest-output';

/** What to say of a colour master, behind its name, as long as it does nothing for want of a colour. */
export function missingColour(app: App, { assignedType, assignedId = '' }: Playback): string | undefined {
  const master = assignedType === 'master' ? byId(app.show.getState().show.masters).get(assignedId) : undefined;
  if (master?.type !== 'colour' || master.colourPaletteId) return undefined;
  return 'has no colour yet: press its name, then a colour palette';
}

/** A look that only Locate had lit has colours and positions, and nobody sees them. Says so once its fader is up. */
export function noteDarkCue(app: App, { assignedId, label }: Playback): void {
  const cue = byId(app.show.getState().show.cues).get(assignedId ?? '');
  if (!cue || cue.effects?.length || cue.pixelMapper) return;
  const output = latestOutput(app);
  const isDark = (id: string) => !cue.values[id]?.dimmer && output.value(id, 'dimmer') === 0;
  const lamps = Object.keys(cue.values);
  if (lamps.length > 0 && lamps.every(isDark)) {
    app.status.say(`${label} sets no dimmer, so its lamps stay dark. Set it and record again`);
  }
}
