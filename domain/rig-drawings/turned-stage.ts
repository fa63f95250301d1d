import { ownValue } from '../core/maps';
import { rotationMatrix, transformPoint } from '../core/matrix';
import { isFiniteNumber } from '../core/numbers';
import type { RigShow } from '../records/rig-drawings';
import { turnOfSheets } from '../stage/audience';
import { trimHeightOf } from '../stage/layouts';
import { movedPlacement } from '../stage/location-objects';
import { layoutPositionFrom3D, stagePositionFrom2D } from '../stage/placement';
import { activePlacements, shownLayout } from '../stage/shown-layout';
import { turnObject } from '../stage/turned-object';
import { placeFixtures } from './placed-fixtures';

// An office may turn a whole theatre as it lies on its site. On paper it lies as the crew sees it, along its stage.

/** The show with its stage square on the plan, its audience before it, and everything else as it hangs and stands there. */
export function alongStage<Drawn extends RigShow>(show: Drawn): Drawn {
  const degrees = turnOfSheets(show);
  if (degrees === 0) return show;
  const turn = rotationMatrix({ x: 0, y: degrees, z: 0 });
  const patchLocations = show.patchLocations.map((location) => {
    const { visualiserX: x, visualiserY: y, visualiserRotation: rotation } = location;
    if (!isFiniteNumber(x) || !isFiniteNumber(y)) return location;
    const place = layoutPositionFrom3D(transformPoint(turn, stagePositionFrom2D({ x, y })));
    const visualiserRotation = (isFiniteNumber(rotation) ? rotation : 0) - degrees;
    return { ...location, visualiserX: place.x, visualiserY: place.y, visualiserRotation };
  });
  const placements = activePlacements(show);
  const fixtures = Object.fromEntries(
    placeFixtures(show, show.fixtures).flatMap(({ fixture, entry, world }) => {
      if (!entry || !ownValue(placements, fixture.id)) return [];
      const position3D = { x: world.x, y: world.elevation, z: world.z };
      return [[fixture.id, movedPlacement({ ...entry, position3D }, turn, trimHeightOf(show, fixture))]];
    }),
  );
  const layout = shownLayout(show);
  return {
    ...{ ...show, patchLocations, visualiserLayout: fixtures },
    sceneObjects: show.sceneObjects.map((object) => turnObject(object, turn, { x: 0, z: 0 })),
    visualiserLayouts: layout ? [{ ...layout, fixtures }] : [],
  };
}
