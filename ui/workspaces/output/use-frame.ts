import type { AddressConflict, DmxFrame } from '../../../domain/records/light';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';

const dark = new Uint8Array(512);

/** The newest frame that the interface shows of a universe, ten a second at most, and the overlaps in it. */
export function useFrame(universe: number): { frame: DmxFrame; conflicts: readonly AddressConflict[] } {
  const app = useApp();
  const { frames, conflicts } = useSlice(app.output, ({ displayed }) => displayed).engine;
  // One without fixtures and routes is not calculated.
  const frame = frames.find((entry) => entry.universe === universe) ?? { universe, channels: dark, sources: {} };
  return { frame, conflicts: conflicts.filter((conflict) => conflict.universe === universe) };
}
