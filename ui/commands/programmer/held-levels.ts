import { calculateDmxFrames } from '../../../domain/engine/calculate';
import { slimShowForEngine } from '../../../domain/engine/engine-show';
import { fixtureDisplayLabel } from '../../../domain/patch/fixture-types';
import type { EngineResult } from '../../../domain/records/light';
import type { Fixture } from '../../../domain/records/patch';
import type { App } from '../../app/app';
import { latestOutput } from '../../app/output/latest-output';
import { perApp } from '../../app/per-app';
import { drivingSource } from './driving-source';

/** So long after its last move a hand has come to rest, and the lamps have heard of it. */
const REST_MS = 500;

/**
 * "13.Dimmer stays at 30%: Cue List 1", of lamps that a hand has given less than something else does: the highest level
 * wins. Lamps at several levels "stay brighter". Nothing where all do as they are told.
 */
export function describeHeldLevels(
  app: App,
  fixtures: readonly Fixture[],
  output: EngineResult = expectedOutput(app),
): string | undefined {
  const { show } = app.show.getState();
  const { live } = app.programmer.getState();
  if (live.blind) return undefined;
  const levelOf = (id: string) => Math.round(output.value(id, 'dimmer') ?? 0);
  const sourceOf = (id: string) => drivingSource(show, output, id, 'dimmer')?.valueSource ?? '';
  const held = fixtures.filter(
    ({ id }) =>
      levelOf(id) > Math.round(live.values[id]?.dimmer?.value ?? 100) &&
      // An effect of the hand itself.
      sourceOf(id) !== 'Programmer',
  );
  const [first] = held;
  if (!first) return undefined;
  const who = sourceOf(first.id).replace(/: [^:]*$/, '');
  const others = held.length > 1 ? ` and ${held.length - 1} more` : '';
  const level = levelOf(first.id);
  const where = held.every(({ id }) => levelOf(id) === level) ? `at ${level}%` : 'brighter';
  const stays = `${fixtureDisplayLabel(first)}${others} ${others ? 'stay' : 'stays'} ${where}`;
  return who ? `${stays}: ${who}` : stays;
}

/** For lamps that have not heard of a new level yet. */
export function expectedOutput(app: App, show = app.show.getState().show): EngineResult {
  const { live } = app.programmer.getState();
  return calculateDmxFrames(slimShowForEngine(show), live, app.playback.getState().levels, app.clock.now() / 1000);
}

const rests = perApp(() => ({ cancel() {} }));

/** Once the hand rests, says which of its lamps stay brighter than it wants, or that none of them hears it. */
export function noteHeldLevels(app: App, fixtures: readonly Fixture[]): void {
  const rest = rests(app);
  rest.cancel();
  rest.cancel = app.clock.after(REST_MS, () => {
    const held = describeHeldLevels(app, fixtures, latestOutput(app));
    if (app.programmer.getState().live.blind) app.status.say('Blind is on: no lamp shows what you set');
    else if (held) app.status.say(`${held}. The highest level wins: record the lower one over it`);
  });
}
