import type { PatchLocation } from '../records/patch';
import type { Truss } from './drop-pipes';
import type { PlacedFixture, PositionGeometry } from './hanging-positions';

/** A position as it lies on its own plan, where somebody measures along it. */
export interface LaidLevel {
  /** Metres. */
  length: number;
  lamps: readonly PlacedFixture[];
  isSloping: boolean;
}

/** A tape lies along a truss. One that slopes looks shorter from above, and its lamps closer to each other. */
export function layLevel(
  { layoutType, lengthMeters }: PatchLocation,
  { centreX, rotation }: PositionGeometry,
  truss: Truss | undefined,
  placed: readonly PlacedFixture[],
  aligned: readonly PlacedFixture[],
): LaidLevel {
  const [start, end] = truss?.ends ?? [];
  const isLevel = { length: lengthMeters, lamps: aligned, isSloping: false };
  if (layoutType !== 'straight-truss' || !start || !end) return isLevel;
  const [x, y, z] = [end.x - start.x, end.y - start.y, end.z - start.z];
  const length = Math.hypot(x, y, z);
  if (length - Math.hypot(x, z) < 0.005) return isLevel;
  const turn = (rotation / 180) * Math.PI;
  const way = x * Math.cos(turn) + z * Math.sin(turn) < 0 ? -1 : 1;
  const fromStart = ({ world }: PlacedFixture) =>
    ((world.x - start.x) * x + (world.elevation - start.y) * y + (world.z - start.z) * z) / length;
  const lamps = aligned.map((lamp, index) => {
    const along = way * (fromStart(placed[index] ?? lamp) - length / 2);
    return { ...lamp, world: { ...lamp.world, x: centreX + along } };
  });
  return { length, lamps, isSloping: true };
}
