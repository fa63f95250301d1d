/*
 * Tells whether a look leaves a lamp with light: the level stored in the look decides, else what
 * the lamp or its base fixture gives now, else 100.
 */
import { storedLevel } from '../../../domain/cues/stored-level';
import type { CueValues } from '../../../domain/records/cues';
import { baseFixtureId } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';

/** Whether a lamp shines once it has followed a look. */
export function isLitIn(app: App, look: CueValues, id: string): boolean {
  const output = latestOutput(app);
  const shown = output.value(id, 'dimmer') ?? output.value(baseFixtureId(id), 'dimmer') ?? 100;
  return (storedLevel(look, id) ?? shown) > 0;
}
