import { allPersonalityAttributes } from '../../../domain/patch/attribute-targets';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { Cue } from '../../../domain/records/cues';
import type { Fixture } from '../../../domain/records/patch';
import { fixturePersonality } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { drivingSource } from '../programmer/driving-source';
import { latestOutput } from '../programmer/latest-output';

/**
 * What was white when it was recorded comes back blue when a hand has made its lamps blue since, and nobody remembers that.
 */
export function describeHeldColours(app: App, cue: Cue): string | undefined {
  const { fixtures } = app.show.getState().show;
  const held = fixtures.filter((fixture) => {
    const { value = 0 } = cue.values[fixture.id]?.dimmer ?? {};
    return value > 0 && shinesInHeldColour(app, fixture);
  });
  const [first] = held;
  if (!first) return undefined;
  const more = held.length > 1 ? ` and ${held.length - 1} more` : '';
  return `No colour in cue ${cue.number} for ${fixtureDisplayLabel(first)}${more}: the last one stays`;
}

/** Neither cue nor hand gives it, and it isn't the one in which the lamp begins. */
function shinesInHeldColour(app: App, fixture: Fixture): boolean {
  const { show } = app.show.getState();
  const output = latestOutput(app);
  return allPersonalityAttributes(fixturePersonality(show, fixture)).some(
    ({ key, group, homeValue }) =>
      group === 'colour' &&
      Math.abs((output.value(fixture.id, key) ?? homeValue) - homeValue) > 1 &&
      drivingSource(show, output, fixture.id, key)?.source === 'LTP hold',
  );
}
