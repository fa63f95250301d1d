import { clampNumber, isFiniteNumber } from '../core/numbers';
import { finiteOr } from '../core/read';
import type { Vector3 } from '../scene/records';
import type { VisualiserLayoutPosition } from './records';

// The plan shows a stage of 20 m by 15 m. Its middle, at 50 % both ways, is the origin of the space above it.
export const stageWidth = 20;
export const stageDepth = 15;

const defaultHeight = 4;

export function stagePositionFrom2D(plan: { x?: number; y?: number }, height = defaultHeight): Vector3 {
  const { x, y } = plan;
  return {
    x: (((isFiniteNumber(x) ? x : 50) - 50) / 100) * stageWidth,
    y: Math.max(0, height),
    z: (((isFiniteNumber(y) ? y : 50) - 50) / 100) * stageDepth,
  };
}

export function layoutPositionFrom3D(point: { x: number; z: number }): { x: number; y: number } {
  return { x: toPercent(point.x, stageWidth), y: toPercent(point.z, stageDepth) };
}

function toPercent(metres: number, extent: number): number {
  return ((isFiniteNumber(metres) ? metres : 0) / extent) * 100 + 50;
}

/** Metres. What a placement says in space holds over where it stands on the plan. */
export function fixturePosition3D(placement: VisualiserLayoutPosition, trimHeight = defaultHeight): Vector3 {
  const fromPlan = stagePositionFrom2D(placement, finiteOr(placement.elevation, trimHeight));
  const given = placement.position3D;
  return {
    x: finiteOr(given?.x, fromPlan.x),
    y: Math.max(0, finiteOr(given?.y, fromPlan.y)),
    z: finiteOr(given?.z, fromPlan.z),
  };
}

/** Degrees. */
export function fixtureRotation3D(placement: VisualiserLayoutPosition): Vector3 {
  const given = placement.rotation3D;
  return {
    x: finiteOr(given?.x, finiteOr(placement.rotationX, 0)),
    y: finiteOr(given?.y, finiteOr(placement.rotation, 0)),
    z: finiteOr(given?.z, finiteOr(placement.rotationZ, 0)),
  };
}

/** The placement with its position and rotation in space filled in from the plan where they are missing. */
export function withFixturePlacement3D(
  placement: VisualiserLayoutPosition,
  trimHeight = defaultHeight,
): VisualiserLayoutPosition {
  return {
    ...placement,
    position3D: fixturePosition3D(placement, trimHeight),
    rotation3D: fixtureRotation3D(placement),
  };
}

/** Where the n-th fixture stands that nobody has placed: rows of eight. */
export function defaultFixturePosition2D(index: number): VisualiserLayoutPosition {
  return { x: 8 + (index % 8) * 11, y: 14 + Math.floor(index / 8) * 15, rotation: 0 };
}

/** A fixture's placement after an edit; what the edit leaves out or garbles stays. */
export function normaliseLayoutPosition(
  current: VisualiserLayoutPosition,
  update: Partial<VisualiserLayoutPosition>,
  trimHeight = defaultHeight,
): VisualiserLayoutPosition {
  const position = fixturePosition3D(current, trimHeight);
  const rotation = fixtureRotation3D(current);
  const { position3D, rotation3D } = update;
  const next: VisualiserLayoutPosition = {
    ...current,
    x: finiteOr(update.x, current.x),
    y: finiteOr(update.y, current.y),
    position3D: {
      x: finiteOr(position3D?.x, position.x),
      y: Math.max(0, finiteOr(position3D?.y, position.y)),
      z: finiteOr(position3D?.z, position.z),
    },
    rotation3D: {
      x: isFiniteNumber(rotation3D?.x) ? clampDegrees(rotation3D.x) : rotation.x,
      y: isFiniteNumber(rotation3D?.y) ? clampDegrees(rotation3D.y) : rotation.y,
      z: isFiniteNumber(rotation3D?.z) ? clampDegrees(rotation3D.z) : rotation.z,
    },
  };
  if (update.rotation !== undefined) next.rotation = clampDegrees(update.rotation);
  if (isFiniteNumber(update.elevation)) next.elevation = Math.max(0, update.elevation);
  if (update.rotationX !== undefined) next.rotationX = clampDegrees(update.rotationX);
  if (update.rotationZ !== undefined) next.rotationZ = clampDegrees(update.rotationZ);
  return next;
}

export function clampDegrees(angle: number): number {
  return clampNumber(angle, -180, 180);
}

/** The same direction within -180..180, both ends included. */
export function normaliseDegrees(angle: number): number {
  const rest = angle % 360;
  const folded = rest > 180 ? rest - 360 : rest < -180 ? rest + 360 : rest;
  return Math.abs(folded) < 1e-9 ? 0 : folded;
}
