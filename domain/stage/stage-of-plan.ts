import { identityMatrix, turnedMatrix } from '../core/matrix';
import { snapshot } from '../core/snapshot';
import type { Vector3 } from '../records/scene';
import type { Show } from '../records/show';
import { turnOfSheets } from './audience';
import { stageAwayFromZero } from './middle-of-stage';
import { fixturePosition3D, normaliseDegrees } from './placement';
import { activePlacements } from './shown-layout';
import { floorUnder, highestStand } from './stands';

/** The middle of its floor in metres, and the degrees on the plan by which it lies turned. */
export interface StageOfPlan extends Vector3 {
  turn: number;
}

/**
 * Where new things go that the desk would put onto its own stage. Nothing where that is the same: without a plan, and where
 * the plan has its stage as the desk has it.
 */
export function stageOfPlan(draft: Show): StageOfPlan | undefined {
  // A show without a plan has layers and classes, too.
  if (!draft.mvrScene?.importedAt) return undefined;
  const show = snapshot(draft);
  const turn = normaliseDegrees(turnOfSheets(show));
  const lamps = Object.values(activePlacements(show)).map((placement) => fixturePosition3D(placement));
  const away = stageAwayFromZero(show, lamps);
  if (!away) return turn === 0 ? undefined : { x: 0, y: 0, z: 0, turn };
  const { x, z, min, hasDecks } = away;
  // What is higher than any stand is the roof of a stage.
  const y = floorUnder(show.sceneObjects, { x, y: min.y + (hasDecks ? highestStand : 0), z });
  return { x, y, z, turn };
}

/** Takes what lies on the desk's own stage to the same place on this one. */
export const ontoStage = (stage: StageOfPlan): number[] => turnedMatrix(stage, -stage.turn);

/** Where a new thing stands on the stage of the show. */
export function middleOfFloor(show: Show): number[] {
  const stage = stageOfPlan(show);
  return stage ? ontoStage(stage) : identityMatrix();
}
