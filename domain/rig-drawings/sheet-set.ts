import type { RigSheet, RigShow } from '../records/rig-drawings';
import { directionOfSheets } from '../stage/audience';
import { isThere } from '../stage/steel';
import { buildPositionSheet } from './position-plan';
import { rigSheetFingerprint } from './staleness';
import { alongStage } from './turned-stage';
import { wholeRigElevationId, wholeRigPlanId } from './visibility';
import { buildWholeRigElevationSheet, buildWholeRigPlanSheet } from './whole-rig';

/** What a position is drawn as from now on, by its id. */
export type ProjectionOverrides = ReadonlyMap<string, NonNullable<RigSheet['projection']>>;

/** The sheets of these positions, or all: first the whole rig, then each position. */
export function generateRigSheets(
  show: RigShow,
  positionIds: readonly string[] = [],
  projections?: ProjectionOverrides,
): RigSheet[] {
  const wanted = new Set(positionIds);
  const isWanted = (id: string) => wanted.size === 0 || wanted.has(id);
  const drawn = new Map(show.rigDrawings.sheets.map((sheet) => [sheet.positionId, sheet.projection]));
  const { isAssumed } = directionOfSheets(show.sceneObjects);
  const hung = show.patchLocations.some(({ id }) => wanted.has(id)) ? show : withoutBareLocation(show);
  const rig = isAssumed ? { ...alongStage(hung), isAudienceAssumed: true } : alongStage(hung);
  const sheets = [
    ...(isWanted(wholeRigPlanId) ? [buildWholeRigPlanSheet(rig)] : []),
    ...(isWanted(wholeRigElevationId) ? [buildWholeRigElevationSheet(rig)] : []),
    ...rig.patchLocations
      .filter(({ id }) => isWanted(id))
      .map((position) => buildPositionSheet(rig, position, projections?.get(position.id) ?? drawn.get(position.id))),
  ];
  if (rig === show) return sheets;
  return sheets.map((sheet) => ({ ...sheet, sourceFingerprint: rigSheetFingerprint(show, sheet.positionId) }));
}

/** A show always has a location. The only one is no position of the rig while nothing hangs there. */
function withoutBareLocation(show: RigShow): RigShow {
  const [only, ...others] = show.patchLocations;
  const isUsed = others.length > 0 || show.fixtures.some(({ locationId }) => locationId === only?.id);
  return !only || isUsed || isThere(show, only, false) ? show : { ...show, patchLocations: [] };
}
