/*
 * Searches the latest output for a lit fixture that the timed release of the given cue list is
 * still moving, and answers with a hint for the status line, or with undefined. One such fixture
 * is enough.
 */
import { allPersonalityAttributes } from '../../../domain/fixtures/fixture-units';
import type { CueList } from '../../../domain/records/cues';
import { fixturePersonality } from '../../../domain/show/show-index';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { drivingSource } from '../programmer/driving-source';

/** A release leads heads home while their light fades out. Who doesn't know that sees them swing. */
export function describeReleasedHeads(app: App, { name }: CueList): string | undefined {
  const { show } = app.show.getState();
  const output = latestOutput(app);
  const swings = show.fixtures.some((fixture) => {
    if (!output.value(fixture.id, 'dimmer')) return false;
    // A position key counts when it is more than 1 off its home value: pan at 20 with home at 50
    // differs by 30. A key without output counts as being at home. The source has to carry the
    // name of this list, so that movement from elsewhere isn't put down to it.
    return allPersonalityAttributes(fixturePersonality(show, fixture)).some(
      ({ key, group, homeValue }) =>
        group === 'position' &&
        Math.abs((output.value(fixture.id, key) ?? homeValue) - homeValue) > 1 &&
        drivingSource(show, output, fixture.id, key)?.source === `${name}: timed release`,
    );
  });
  return swings
    ? 'Lit heads go home while it fades. A last cue with only their dimmers at 0 leaves them standing'
    : undefined;
}
