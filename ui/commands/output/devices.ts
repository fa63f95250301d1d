import { currentIsoTime } from '../../../domain/core/ids';
import { messageOf } from '../../../domain/core/text';
import { type DeviceDraft, updateDevice } from '../../../domain/output/device-draft';
import { addDestination, type Destination, takeDiscovered, takeUsbDevices } from '../../../domain/output/edit-devices';
import { clearOfflineDevices } from '../../../domain/output/edit-routes';
import type { App } from '../../app/app';
import { updateShow } from '../../app/show-changes';
import { changeRouting } from './change-routing';

/** Asks all Art-Net nodes on the chosen interfaces who they are. */
export async function discoverDevices(app: App): Promise<void> {
  const say = (discoveryStatus: string) => app.output.setState({ discoveryStatus });
  say('Sending ArtPoll on selected interfaces...');
  const chosen = new Set(
    app.show
      .getState()
      .show.networkInterfaces.filter((entry) => entry.discoveryEnabled)
      .map(({ id }) => id),
  );
  // A chosen one may have gone, or have another address now.
  const { networkInterfaces } = app.output.getState();
  const present = networkInterfaces.filter(({ id }) => chosen.has(id));
  const all = networkInterfaces.filter((entry) => entry.active && !entry.loopback);
  const interfaceIds = (present.length > 0 ? present : all).map(({ id }) => id);
  try {
    const answer = await app.bridge?.discoverOutputDevices({ interfaceIds });
    if (!answer?.ok) return say(answer?.error || 'Discovery is unavailable in this browser');
    const { apply } = takeDiscovered(app.show.getState().show, answer.devices);
    if (apply) updateShow(app, apply, 'Discover output devices');
    const sacn = answer.sacnSupported ? 'sACN discovery available' : 'sACN manual destinations supported';
    say(`Discovery complete: ${answer.devices.length} Art-Net node(s) found, ${sacn}`);
  } catch (error) {
    say(messageOf(error));
  }
}

/** Looks which USB interfaces are plugged in. `byItself`: nobody asked for it, so there is nothing to undo. */
export async function scanUsbDevices(app: App, { byItself = false } = {}): Promise<void> {
  const say = (usbStatus: string) => app.output.setState({ usbStatus });
  try {
    const answer = await app.bridge?.listUsbDmxDevices();
    if (!answer?.ok) return say(answer?.error || 'USB DMX detection is unavailable in this browser');
    const { apply } = takeUsbDevices(app.show.getState().show, answer.devices);
    if (apply) updateShow(app, apply, 'Scan USB DMX interfaces', { history: !byItself });
    say(answer.message || `Found ${answer.devices.length} USB DMX device(s)`);
  } catch (error) {
    say(messageOf(error));
  }
}

export function addOutputDestination(app: App, destination: Destination): void {
  changeRouting(app, addDestination(app.show.getState().show, destination, currentIsoTime()));
}

export function clearOffline(app: App): void {
  changeRouting(app, clearOfflineDevices());
}

/** Answers why the device can't be stored like this, if it can't. */
export function saveOutputDevice(app: App, deviceId: string, draft: DeviceDraft): string | undefined {
  const { problem, apply, undoLabel, status = '' } = updateDevice(app.show.getState().show, deviceId, draft);
  if (apply) {
    updateShow(app, apply, undoLabel);
    app.status.say(status);
  }
  return problem;
}
