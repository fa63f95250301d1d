import { calculateDmxFrames } from '../../../domain/engine/calculate';
import { slimShowForEngine } from '../../../domain/engine/engine-show';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { Fixture } from '../../../domain/records/patch';
import type { App } from '../../app/app';
import { drivingSource } from '../programmer/driving-source';

/**
 * "13.Dimmer stays at 30%: Cue List 1", of lamps that a hand has just given less than something else does: the highest level
 * wins. Nothing where all do as they are told.
 */
export function describeHeldLevels(app: App, fixtures: readonly Fixture[], level: number): string | undefined {
  const { show } = app.show.getState();
  const { live } = app.programmer.getState();
  if (live.blind || level >= 100) return undefined;
  // The lamps have not heard of the new level yet.
  const output = calculateDmxFrames(
    slimShowForEngine(show),
    live,
    app.playback.getState().levels,
    app.clock.now() / 1000,
  );
  const held = fixtures.filter(({ id }) => Math.round(output.value(id, 'dimmer') ?? 0) > level);
  const [first] = held;
  if (!first) return undefined;
  const { valueSource = '' } = drivingSource(show, output, first.id, 'dimmer') ?? {};
  const who = valueSource.replace(/: [^:]*$/, '');
  const others = held.length > 1 ? ` and ${held.length - 1} more` : '';
  const stays = `${fixtureDisplayLabel(first)}${others} ${others ? 'stay' : 'stays'} at ${Math.round(output.value(first.id, 'dimmer') ?? 0)}%`;
  return who ? `${stays}: ${who}` : stays;
}
