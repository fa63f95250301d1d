import { isRecord } from '../../../domain/core/maps';
import type { App } from '../../app/app';
import { mapDevice, moveRoute } from './routes';

/** What can be put onto a universe: a device, one of its ports, or a route of another universe. */
export type OutputDrag =
  { deviceId: string; portId?: string } | { kind: 'route'; sourceUniverse: number; routeId: string };

export const outputDragType = 'application/kestrane-output';

/** It may come from another window, or from somewhere else altogether. */
export function readOutputDrag(text: string): OutputDrag | undefined {
  let data: unknown;
  try {
    data = JSON.parse(text);
  } catch {
    return undefined;
  }
  if (!isRecord(data)) return undefined;
  const { kind, sourceUniverse, routeId, deviceId, portId } = data;
  if (kind === 'route') {
    const isWhole = typeof sourceUniverse === 'number' && typeof routeId === 'string';
    return isWhole ? { kind, sourceUniverse, routeId } : undefined;
  }
  if (typeof deviceId !== 'string') return undefined;
  return typeof portId === 'string' ? { deviceId, portId } : { deviceId };
}

export function putOnUniverse(app: App, drag: OutputDrag, universe: number): void {
  if ('kind' in drag) moveRoute(app, drag.sourceUniverse, drag.routeId, universe);
  else void mapDevice(app, drag.deviceId, universe, drag.portId);
}
