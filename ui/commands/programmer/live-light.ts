import { memoised } from '../../../domain/core/identity';
import type { OutputEngineResult } from '../../../domain/engine/runtime';
import type { DmxFrame } from '../../../domain/records/light';
import type { Fixture } from '../../../domain/records/patch';
import { computeFixtureDisplayColour } from '../../../domain/visualiser/display-colour';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';

const byUniverse = memoised(
  (frames: readonly DmxFrame[]): ReadonlyMap<number, DmxFrame> =>
    new Map(frames.map((frame) => [frame.universe, frame])),
);

/**
 * The frames of a result by universe, found once for all tiles. Kept with the frames and not with the result: an older one
 * gives its memory back, and then answers with newer frames.
 */
export function framesOf({ engine: { frames } }: Pick<OutputEngineResult, 'engine'>): ReadonlyMap<number, DmxFrame> {
  return byUniverse(frames);
}

/** Whether one of them is raised and dark all the same, because nothing has given it a colour. */
export function useLacksColour(fixtures: readonly Fixture[]): boolean {
  const app = useApp();
  return useSlice(app.output, ({ displayed }) => {
    const { show } = app.show.getState();
    const frames = framesOf(displayed);
    return fixtures.some((fixture) => {
      const { intensity, colour } = computeFixtureDisplayColour(show, frames, fixture);
      return intensity > 0 && colour === 'rgb(0, 0, 0)';
    });
  });
}

/** What the lamp of a fixture does: its colour at full, and how bright it is. Renders again only when that changes. */
export function useFixtureLight(fixture: Fixture): { colour: string; level: number } {
  const app = useApp();
  const light = useSlice(app.output, ({ displayed }) => {
    const { colour, intensity } = computeFixtureDisplayColour(app.show.getState().show, framesOf(displayed), fixture);
    return `${intensity} ${colour}`;
  });
  const space = light.indexOf(' ');
  return { level: Number(light.slice(0, space)), colour: light.slice(space + 1) };
}
