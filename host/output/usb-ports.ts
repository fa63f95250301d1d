/*
 * Gathers the serial ports that look like FTDI-based DMX interfaces and turns a port into a device
 * record for the application. Candidates come from the serial library first, then from PowerShell
 * on Windows or from /dev on Linux and macOS. They are filtered by name and identity patterns, and
 * duplicates are merged by path. The path that remains becomes usbId, by which an output later
 * opens the port.
 */
import { basename } from 'node:path/posix';
import { isRecord } from '../../domain/core/maps';
import type { OutputDevice } from '../../domain/records/output';
import type { RunCommand } from '../run-command';
import type { SerialPortInfo, SerialPorts } from './serial-ports';

// Which serial ports are Open DMX USB interfaces.

const SERIAL_NAME = /^(?:(?:cu|tty)\.(?:usbserial|usb|wchusb|slab|serial|modem|ftdi|dmx)|tty(?:USB|ACM)\d+)/i;
const WINDOWS_NAME = /^(?:\\\\\.\\)?COM\d+$/i;
const FTDI_NAME = /ftdi|usbserial|dmx/i;
const FTDI_VENDOR = /^(?:0x)?0403$/i;

/** How Windows names its devices outside the file system. */
const DEVICE_PREFIX = '\\\\.\\';

export interface PortSources {
  platform: NodeJS.Platform;
  serialPorts: SerialPorts;
  readFolder(folder: string): Promise<string[]>;
  run: RunCommand;
}

/** What the library knows, and after it what the system itself lists. */
export async function listSerialPorts({ platform, serialPorts, readFolder, run }: PortSources) {
  // A library that fails counts as one that knows nothing, so the system's own list still gets its
  // turn. A failing readFolder, in contrast, rejects the whole listing.
  const known = await serialPorts.list().catch(() => []);
  const likely = known.filter((port) => isLikelyOpenDmxPort(port, platform));
  const ports = likely.map((port) => normalizePortForPlatform(port, platform));
  if (platform === 'win32') ports.push(...(await listWindowsSerialPorts(run)));
  if (platform === 'linux' || platform === 'darwin') {
    // A bare file name is all there is to judge by, so it has to match both patterns:
    // cu.usbserial-10 passes, while ttyUSB0 fails FTDI_NAME and can only come from the library.
    const names = (await readFolder('/dev')).filter(
      (name) => SERIAL_NAME.test(name) && FTDI_NAME.test(name) && (platform === 'linux' || name.startsWith('cu.')),
    );
    ports.push(...names.map((name) => ({ path: `/dev/${name}` })));
  }

  const byKey = new Map<string, SerialPortInfo>();
  for (const port of ports) {
    // COM3 and \\.\COM3 are the same Windows port, so both get the key COM3. The first entry wins,
    // which is the library's if it has one.
    const key = platform === 'win32' ? withoutPrefix(port.path).toUpperCase() : port.path;
    if (!byKey.has(key)) byKey.set(key, port);
  }
  return [...byKey.values()];
}

function isLikelyOpenDmxPort(port: SerialPortInfo, platform: NodeJS.Platform): boolean {
  if (!port.path) return false;
  const isWindows = platform === 'win32' || WINDOWS_NAME.test(port.path);
  const hasSerialName = isWindows ? WINDOWS_NAME.test(port.path) : SERIAL_NAME.test(basename(port.path));
  const { path, name, manufacturer, serialNumber, pnpId, vendorId, productId } = port;
  const description = [path, name, manufacturer, serialNumber, pnpId, vendorId, productId];
  return hasSerialName && hasFtdiIdentity(description, vendorId);
}

function hasFtdiIdentity(description: readonly (string | undefined)[], vendorId = ''): boolean {
  // One sign is enough: the vendor id, or a matching word in any of the texts.
  return FTDI_VENDOR.test(vendorId) || FTDI_NAME.test(description.filter(Boolean).join(' '));
}

/** On macOS a "tty." port waits for a modem to answer; its "cu." twin does not. */
function normalizePortForPlatform(port: SerialPortInfo, platform: NodeJS.Platform): SerialPortInfo {
  return platform === 'darwin' ? { ...port, path: port.path.replace(/^\/dev\/tty\./, '/dev/cu.') } : port;
}

const WINDOWS_QUERY =
  'Get-CimInstance Win32_PnPEntity -Filter "PNPClass=\'Ports\' and Present=true"' +
  ' | Select-Object Name,Manufacturer,PNPDeviceID | ConvertTo-Json -Compress';

async function listWindowsSerialPorts(run: RunCommand): Promise<SerialPortInfo[]> {
  const { status, output } = await run('powershell.exe', ['-NoProfile', '-Command', WINDOWS_QUERY]);
  // The status is null for a program that never started, so a missing PowerShell ends here too and
  // just adds no ports.
  if (status !== 0) return [];
  return readEntries(output).flatMap(({ Name, Manufacturer, PNPDeviceID }) => {
    // Windows puts the port into the display name: "USB Serial Port (COM3)" gives COM3. An entry
    // without one is dropped.
    const [, com] = /\((COM\d+)\)/i.exec(Name ?? '') ?? [];
    if (!com || !hasFtdiIdentity([Name, Manufacturer, PNPDeviceID])) return [];
    const path = DEVICE_PREFIX + com.toUpperCase();
    return [{ path, name: Name, manufacturer: Manufacturer, serialNumber: PNPDeviceID }];
  });
}

type WindowsEntry = { Name?: string; Manufacturer?: string; PNPDeviceID?: string };

function readEntries(json: string): WindowsEntry[] {
  try {
    // One entry comes without a list around it.
    return [JSON.parse(json)].flat().filter(isRecord);
  } catch {
    return [];
  }
}

/**
 * For /dev/cu.usbserial-10 without any names, the id is usb-cu.usbserial-10 and the name Open DMX
 * USB (cu.usbserial-10). The position only matters for a port without a path.
 */
export function usbDeviceFromPort(port: SerialPortInfo, position: number): OutputDevice {
  const base = basename(withoutPrefix(port.path)) || `USB DMX ${position + 1}`;
  const name = port.friendlyName || port.name || port.manufacturer || base;
  const id = `usb-${sanitizeId(port.path || port.serialNumber || String(position))}`;
  return {
    id,
    name: `${name === base ? 'Open DMX USB' : name} (${base})`,
    type: 'usb',
    connection: 'usb',
    usbId: port.path,
    networkInterface: 'default',
    manufacturer: port.manufacturer || 'FTDI / serial',
    online: true,
    lastSeen: new Date().toISOString(),
    manual: false,
    ports: [
      {
        id: `${id}-output-1`,
        label: 'Open DMX Output',
        protocol: 'usb',
        universe: 1,
        net: 0,
        subnet: 0,
        portIndex: 0,
        direction: 'output',
        enabled: true,
      },
    ],
  };
}

/**
 * Runs of other characters become one dash, and dashes at the ends go: \\.\COM3 gives com3.
 */
function sanitizeId(text: string): string {
  const plain = withoutPrefix(text).replace(/^\/dev\//, '');
  return (
    plain
      .replace(/[^\w.-]+/g, '-')
      .replace(/^-+|-+$/g, '')
      .toLowerCase() || 'usb-dmx'
  );
}

function withoutPrefix(path: string): string {
  return path.startsWith(DEVICE_PREFIX) ? path.slice(DEVICE_PREFIX.length) : path;
}
