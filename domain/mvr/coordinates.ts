import { identityMatrix, isMatrix, rigidFrame, rotationAngles, sceneToMvrMatrix } from '../core/matrix';
import { clampPercent, isFiniteNumber } from '../core/numbers';
import { finiteOr } from '../core/read';
import type { MvrScene } from '../records/scene';
import type { VisualiserLayoutPosition } from '../records/visualiser';
import { clampDegrees, fixturePosition3D, layoutPositionFrom3D, movePlacement } from '../stage/placement';

// Scene files have Z up and lengths in millimetres; the console's scene has Y up, and metres.

/** Four groups of three numbers: the axes and the origin. Anything else stands where it is, unturned. */
export function parseMvrMatrix(text: string | undefined): number[] {
  const groups = [...(text ?? '').matchAll(/\{([^{}]*)\}/g)].map(([, group = '']) => group.split(',').map(Number));
  if (groups.length !== 4 || groups.some((group) => group.length !== 3 || !group.every(isFiniteNumber))) {
    return identityMatrix();
  }
  return groups.flatMap((group, index) => (index < 3 ? [...group, 0] : [...group.map((value) => value / 1000), 1]));
}

/** A matrix of the scene as the file has it. */
export function formatMvrMatrix(matrix: readonly number[]): string {
  const cells = sceneToMvrMatrix(isMatrix(matrix) ? matrix : identityMatrix());
  return [0, 4, 8, 12]
    .map((start) => {
      const group = cells.slice(start, start + 3).map((value) => formatNumber(start === 12 ? value * 1000 : value));
      return `{${group.join(',')}}`;
    })
    .join('');
}

// Adding 0 takes the sign off a zero.
const formatNumber = (value: number) => (Number.isFinite(value) ? String(Number(value.toFixed(8)) + 0) : '0');

/** Where a fixture of the file stands on the plan and in space. */
export function mvrMatrixToPlacement({ matrix }: { matrix: readonly number[] }): VisualiserLayoutPosition {
  const [x, elevation, z] = [12, 13, 14].map((index) => finiteOr(matrix[index], 0)) as [number, number, number];
  const angles = rotationAngles(rigidFrame(matrix));
  const [rotationX, rotation, rotationZ] = [angles.x, -angles.y + 0, angles.z].map(clampDegrees) as [
    number,
    number,
    number,
  ];
  const plan = layoutPositionFrom3D({ x, z });
  return {
    x: clampPercent(plan.x),
    y: clampPercent(plan.y),
    position3D: { x, y: elevation, z },
    rotation3D: { x: rotationX, y: rotation, z: rotationZ },
    ...{ elevation, rotation, rotationX, rotationZ },
  };
}

/** Where a show got a fixture of its plan when it read it. */
export function placementAsRead(
  { lampsBelowZero }: Pick<MvrScene, 'lampsBelowZero'>,
  planned: { matrix: readonly number[] },
): VisualiserLayoutPosition {
  const placement = mvrMatrixToPlacement(planned);
  if (lampsBelowZero || fixturePosition3D(placement).y >= 0) return placement;
  return movePlacement(placement, { position: { y: 0 } });
}
