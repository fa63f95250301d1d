import type { CueValues } from '../records/cues';
import { baseFixtureId } from '../show/show-index';

/** What a look dims a lamp or a cell to. A cell without a level of its own goes by that of its lamp. */
export function storedLevel(look: CueValues, targetId: string): number | undefined {
  return (look[targetId]?.dimmer ?? look[baseFixtureId(targetId)]?.dimmer)?.value;
}
