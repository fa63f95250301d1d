import * as edit from '../../../domain/output/edit-routes';
import type { OutputRoute } from '../../../domain/records/output';
import type { App } from '../../app/app';
import { ask } from '../../app/ask';
import { changeRouting } from './change-routing';

/** Sends a universe to a port of a device. A device with several ports can take as many universes. */
export async function mapDevice(app: App, deviceId: string, universe: number, portId?: string): Promise<void> {
  const find = () => app.show.getState().show.outputDevices.find(({ id }) => id === deviceId);
  const device = find();
  if (!device) return;
  const isOne = portId !== undefined || device.ports.length <= 1;
  const takesAll = isOne || (await ask(app, { title: edit.mapAllPortsQuestion(device, universe), action: 'Map all' }));
  const { ports = [] } = find() ?? {};
  const chosen = portId === undefined ? ports : ports.filter(({ id }) => id === portId);
  changeRouting(
    app,
    edit.mapDevicePorts(app.show.getState().show, device, universe, takesAll ? chosen : chosen.slice(0, 1)),
  );
}

export function moveRoute(app: App, sourceUniverse: number, routeId: string, targetUniverse: number): void {
  changeRouting(app, edit.moveRoute(app.show.getState().show, sourceUniverse, routeId, targetUniverse));
}

/** False when another route goes there already. */
export function updateRoute(app: App, universe: number, routeId: string, change: Partial<OutputRoute>): boolean {
  return changeRouting(app, edit.updateRoute(app.show.getState().show, universe, routeId, change));
}

export function removeRoute(app: App, universe: number, routeId: string): void {
  changeRouting(app, edit.removeRoute(universe, routeId));
}
