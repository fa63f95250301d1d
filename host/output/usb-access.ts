import { type RunCommand, runCommand } from '../run-command';
import type { MessageBoxOptions, Shell, ShellWindow } from '../shell/types';
import type { Light } from './light';
import script from './linux-dmx-permissions.sh?raw';
import type { SerialPortInfo } from './serial-ports';

/** What a device rule knows an interface by. */
interface UsbIdentity {
  vendorId: string;
  productId: string;
  /** Empty for a rule that counts for every interface of the model. */
  serialNumber: string;
}

export function linuxDmxUdevIdentity(port: SerialPortInfo): UsbIdentity | undefined {
  const [vendorId, productId] = [port.vendorId, port.productId].map((text = '') => {
    const id = text.toLowerCase().replace(/^0x/, '');
    return /^[0-9a-f]{1,4}$/.test(id) ? id.padStart(4, '0') : undefined;
  });
  if (!vendorId || !productId) return undefined;
  const serialNumber = port.serialNumber ?? '';
  return { vendorId, productId, serialNumber: /^[\w.:+-]{1,64}$/.test(serialNumber) ? serialNumber : '' };
}

interface HelperResult {
  ok: boolean;
  cancelled: boolean;
  error: string;
}

/** The system asks for the administrator's password and runs the script with it. */
async function runLinuxDmxPermissionsHelper(
  identities: readonly UsbIdentity[],
  run: RunCommand = runCommand,
): Promise<HelperResult> {
  const values = identities.flatMap(({ vendorId, productId, serialNumber }) => [vendorId, productId, serialNumber]);
  const { status, everything, error } = await run('pkexec', [
    '/bin/sh',
    '-c',
    script,
    'kestrane-dmx-permissions',
    ...values,
  ]);
  if (error !== undefined) return { ok: false, cancelled: false, error };
  const ok = status === 0;
  const reason = everything.trim() || `Permission setup exited with status ${status ?? 'unknown'}`;
  return { ok, cancelled: status === 126, error: ok ? '' : reason };
}

interface UsbAccessOptions {
  shell: Pick<Shell, 'showMessageBox'>;
  light: Pick<Light, 'findInaccessibleUsbDevices'>;
  isShuttingDown(): boolean;
  platform?: NodeJS.Platform;
  run?: RunCommand;
}

const TITLE = 'USB DMX Access';

/**
 * Linux keeps a freshly plugged interface from its operator until a device rule allows it: offers to install one for the
 * interfaces that are out of reach now.
 */
export async function checkLinuxDmxPermissions(owner: ShellWindow, options: UsbAccessOptions): Promise<void> {
  const { light, isShuttingDown, platform = process.platform, run } = options;
  const show = (box: Omit<MessageBoxOptions, 'buttons'>, ...buttons: string[]) =>
    options.shell.showMessageBox(owner.closed ? null : owner, {
      title: TITLE,
      defaultId: 0,
      cancelId: buttons.length - 1,
      ...box,
      buttons,
    });
  const findPorts = (warning: string) =>
    light.findInaccessibleUsbDevices().catch((error) => {
      console.warn(warning, error);
      return [];
    });

  if (platform !== 'linux' || isShuttingDown()) return;
  const ports = await findPorts('Could not check USB DMX device permissions:');
  if (ports.length === 0 || isShuttingDown()) return;

  const paths = ports.map(({ path }) => path).join(', ');
  const identities = uniqueIdentities(ports);
  if (identities.length === 0) {
    const advice =
      'Check the device owner and group or configure a device-specific udev rule for your Linux distribution.';
    const message = 'Kestrane could not identify the connected USB DMX interface well enough to set up access safely.';
    await show({ type: 'warning', message, detail: `${paths}\n\n${advice}` }, 'OK');
    return;
  }

  const question =
    'Set up access for this USB DMX interface? This installs a udev rule scoped to its USB model and, when available, ' +
    'its serial number. The rule grants access to the active desktop user. Administrator authentication is required.';
  const message = 'Kestrane found a USB DMX interface it cannot access.';
  const box = { type: 'warning', message, detail: `${paths}\n\n${question}` } as const;
  if ((await show(box, 'Set Up Access', 'Later')) !== 0 || isShuttingDown()) return;

  const result = await runLinuxDmxPermissionsHelper(identities, run);
  if (result.cancelled || isShuttingDown()) return;
  if (!result.ok) {
    const advice = 'You can still configure serial-device permissions for your Linux distribution manually.';
    const title = 'USB DMX Access Was Not Set Up';
    const message = 'Kestrane could not install the USB DMX permission rule.';
    await show({ type: 'error', title, message, detail: `${result.error}\n\n${advice}` }, 'OK');
    return;
  }

  const left = await findPorts('Could not recheck USB DMX device permissions:');
  const outcome =
    left.length > 0
      ? {
          message: 'The permission rule was installed. Reconnect the USB DMX interface to apply it.',
          detail: 'Unplug and reconnect the interface, then select it in Patch > Universe Routing.',
        }
      : {
          message: 'USB DMX access is ready.',
          detail: 'Select the interface in Patch > Universe Routing to use it for DMX output.',
        };
  await show({ type: 'info', ...outcome }, 'OK');
}

function uniqueIdentities(ports: readonly SerialPortInfo[]): UsbIdentity[] {
  const byText = new Map<string, UsbIdentity>();
  for (const port of ports) {
    const identity = linuxDmxUdevIdentity(port);
    if (identity) byText.set(Object.values(identity).join(' '), identity);
  }
  return [...byText.values()];
}
