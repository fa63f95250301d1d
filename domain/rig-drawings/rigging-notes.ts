import { groupBy } from '../core/maps';
import { shortModelName } from '../patch/fixture-types';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { sceneObjectWorldBounds } from '../stage/bounds';
import type { PlacedFixture } from './hanging-positions';

// What a rigger has to know of a lamp and can't see in its drawing.

export const stagesOf = ({ sceneObjects }: Pick<Show, 'sceneObjects'>) =>
  sceneObjects.filter(({ kind }) => kind === 'stage');

/** How far it is to the nearest edges of the stage that something stands on. */
export function placeOnStage(show: Pick<Show, 'sceneObjects'>, { x, z }: { x: number; z: number }): string[] {
  const stages = stagesOf(show).map(sceneObjectWorldBounds);
  const stage = stages.find(({ minX, maxX, minZ, maxZ }) => x >= minX && x <= maxX && z >= minZ && z <= maxZ);
  if (!stage) return [];
  const [right, left] = [x - stage.minX, stage.maxX - x];
  const side = right <= left ? `${right.toFixed(2)} m from SR edge` : `${left.toFixed(2)} m from SL edge`;
  return [side, `${(stage.maxZ - z).toFixed(2)} m from front edge`];
}

/** Most symbols look the same after half a turn. Only lamps of one model have the same front. */
export function turnedFromMost(lamps: readonly PlacedFixture[]): Set<string> {
  const turned = [...groupBy(lamps, ({ fixture }) => fixture.model).values()].flatMap((alike) => {
    const quarters = groupBy(alike, ({ world }) => ((Math.round(world.rotation / 90) % 4) + 4) % 4);
    return [...quarters].flatMap(([quarter, those]) => {
      const opposite = quarters.get((quarter + 2) % 4)?.length ?? 0;
      return opposite > those.length || (opposite === those.length && quarter >= 2) ? those : [];
    });
  });
  return new Set(turned.map(({ fixture }) => fixture.id));
}

/** An exchanged lamp keeps its name, and many have only that of their type. */
export function isCalledByOtherType({ name, model }: Fixture, typeNames: ReadonlySet<string>): boolean {
  const called = name.replace(/ \d+$/, '');
  return typeNames.has(called) && called !== model && called !== shortModelName(model);
}
