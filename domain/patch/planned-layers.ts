import { withFields } from '../core/identity';
import { mostFrequent } from '../core/maps';
import { snapshot } from '../core/snapshot';
import type { Fixture } from '../records/patch';
import type { Show } from '../records/show';
import { byId } from '../show/show-index';

/**
 * Lamps that a plan doesn't have are on the layer of the planned ones at their location, and in their class: whoever looks
 * through the scene finds them there. Where somebody has chosen another layer, it stays. Changes the show.
 */
export function joinPlannedLayers(
  show: Pick<Show, 'fixtures'>,
  former: readonly Fixture[],
  moved: readonly Fixture[],
): void {
  const own = moved.filter(({ mvrUuid }) => !mvrUuid);
  if (own.length === 0) return;
  const [before, fixtures] = [byId(former), snapshot(show.fixtures)];
  const places = new Map(fixtures.map(({ id }, index) => [id, index]));
  for (const fixture of own) {
    const [known, place] = [before.get(fixture.id), places.get(fixture.id)];
    const isChosen = fixture.layerId && fixture.layerId !== (known && layerAt(former, known.locationId).layerId);
    if (isChosen || place === undefined) continue;
    show.fixtures[place] = withFields(fixture, layerAt(fixtures, fixture.locationId));
  }
}

/** Where nothing of the plan hangs at the location, most of its lamps tell. */
function layerAt(fixtures: readonly Fixture[], locationId: string | undefined): Pick<Fixture, 'layerId' | 'classId'> {
  const planned = fixtures.filter(({ mvrUuid, layerId }) => mvrUuid && layerId);
  const there = planned.filter((fixture) => fixture.locationId === locationId);
  const neighbours = there.length > 0 ? there : planned;
  const layerId = mostFrequent(neighbours.map((fixture) => fixture.layerId));
  if (!layerId) return {};
  return {
    layerId,
    classId: mostFrequent(neighbours.map((lamp) => (lamp.layerId === layerId && lamp.classId) || undefined)),
  };
}
