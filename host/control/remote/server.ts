import { DEFAULT_MAVRIN_PORT } from '../../../domain/remote/devices';
import type { WrittenRemoteState } from '../../../domain/remote/messages';
import type { MavrinConfig } from '../../bridge/channels';
import { explainPort, portOr } from '../port';
import { pairPending, setDevices } from './admission';
import { endRefusedFlashes } from './commands';
import { createPhoneDesk, type PhoneDeskOptions } from './desk';
import { adoptDevices } from './devices';
import { createListener } from './listener';
import { disconnectPhone, removeClient } from './phones';
import { showToPhones } from './show-state';
import { deviceSummary, phonesOf, publicStatus, tellStatus } from './status';

const NOT_PENDING = 'Pending Mavrin device not found';
const FORGOTTEN = 'This Mavrin device was forgotten by Kestrane.';

/** Lets phones in on the desk. What the primary window asks for comes in here. */
export function createMavrinServer(options: PhoneDeskOptions) {
  const desk = createPhoneDesk(options);
  const listener = createListener(desk);
  const succeeded = () => ({ ok: true as const, status: publicStatus(desk) });
  const failed = (error: string) => ({ ok: false as const, error, status: publicStatus(desk) });

  return {
    /** Of the devices that were stored: until then those can't come back. */
    restoreTokens(tokens: ReadonlyMap<string, string>): void {
      desk.devices = desk.devices.map((device) => ({
        ...device,
        authToken: device.authToken || (tokens.get(device.id) ?? ''),
      }));
    },

    status() {
      desk.pairing.renewWhenExpired();
      return succeeded();
    },

    /** Calls must not overlap. */
    async configure({ enabled, port, interfaceId, allowPairing, requireApproval, pairedDevices }: MavrinConfig) {
      desk.error = '';
      desk.settings = {
        enabled: Boolean(enabled),
        port: portOr(port, DEFAULT_MAVRIN_PORT),
        interfaceId: interfaceId ?? '',
        allowPairing: allowPairing !== false,
        requireApproval: requireApproval !== false,
      };
      if (Array.isArray(pairedDevices)) {
        const wanted = pairedDevices.filter(({ id }) => !desk.forgotten.has(id));
        setDevices(desk, adoptDevices(wanted, desk.devices));
        endRefusedFlashes(desk);
      }
      desk.pairing.renewWhenExpired();
      try {
        await listener.followSettings();
        return succeeded();
      } catch (reason) {
        const error = explainPort(reason);
        desk.error = error;
        await listener.stopServer();
        return failed(error);
      } finally {
        tellStatus(desk);
      }
    },

    updateState: (state: WrittenRemoteState) => showToPhones(desk, state),

    approveDevice(pendingId: string, permission: unknown = 'full-control') {
      const device = pairPending(desk, pendingId, permission);
      if (!device) return failed(NOT_PENDING);
      tellStatus(desk);
      const known = desk.devices.find(({ id }) => id === device.id) ?? device;
      return { ...succeeded(), device: deviceSummary(desk, known) };
    },

    forgetDevice(deviceId: string) {
      for (const phone of phonesOf(desk, deviceId)) {
        phone.closeWith({ type: 'auth.rejected', message: FORGOTTEN });
        removeClient(desk, phone);
      }
      if (desk.devices.some(({ id }) => id === deviceId)) desk.forgotten.add(deviceId);
      setDevices(
        desk,
        desk.devices.filter(({ id }) => id !== deviceId),
      );
      tellStatus(desk);
      return succeeded();
    },

    disconnectDevice(deviceId: string) {
      for (const phone of phonesOf(desk, deviceId)) disconnectPhone(desk, phone);
      tellStatus(desk);
      return succeeded();
    },

    refreshPairing() {
      desk.pairing.renew();
      tellStatus(desk);
      return succeeded();
    },

    close: listener.stopServer,
  };
}
