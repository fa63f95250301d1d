/*
 * Brings the output devices and network interfaces of a loaded show into the shape that other code
 * expects. Missing or unusable values are replaced by defaults instead of being refused, so one
 * bad field doesn't cost the whole list. For a device the type is settled first, because the
 * connection and the ports fall back on it.
 */
import { createId } from '../core/ids';
import { isRecord } from '../core/maps';
import { finiteOr, flagOr, isMissing, optionalText } from '../core/read';
import type { OutputDevice, OutputPort, RouteProtocol, StoredNetworkInterface } from '../records/output';
import { clampOutputUniverse, normaliseRouteProtocol, wholeNumber } from './universes';

const connections = ['discovered', 'manual', 'usb'] as const;

/** The output devices of a loaded show; each one has a port at least. */
export function normaliseOutputDevices(value: unknown): OutputDevice[] {
  return Array.isArray(value) ? value.map(normaliseOutputDevice) : [];
}

/**
 * Even an entry that is no record becomes a device with defaults, so the list keeps its length and
 * order. The position gives the name: index 1 becomes "Output Device 2".
 */
function normaliseOutputDevice(value: unknown, index: number): OutputDevice {
  const stored = isRecord(value) ? value : {};
  const type = normaliseRouteProtocol(stored.type);
  const connection = connections.find((entry) => entry === stored.connection) ?? (type === 'usb' ? 'usb' : 'manual');
  // An empty list counts as missing. The empty record is then filled in like any other port.
  const ports = Array.isArray(stored.ports) && stored.ports.length > 0 ? stored.ports : [{}];
  return {
    ...stored,
    id: optionalText(stored.id) || createId('device'),
    name: optionalText(stored.name) || `Output Device ${index + 1}`,
    type,
    connection,
    ipAddress: optionalText(stored.ipAddress),
    usbId: optionalText(stored.usbId),
    manufacturer: optionalText(stored.manufacturer),
    firmware: optionalText(stored.firmware),
    networkInterface: optionalText(stored.networkInterface) || 'default',
    online: Boolean(stored.online),
    lastSeen: finiteOr(stored.lastSeen, optionalText(stored.lastSeen)),
    error: optionalText(stored.error),
    ports: ports.map((port, portIndex) => normaliseOutputPort(port, portIndex, type)),
    manual: flagOr(stored.manual, connection === 'manual'),
  };
}

function normaliseOutputPort(value: unknown, index: number, type: RouteProtocol): OutputPort {
  const stored = isRecord(value) ? value : {};
  // A port may keep a protocol of its own. It takes the device's only when none is stored.
  const protocol = isMissing(stored.protocol) ? type : normaliseRouteProtocol(stored.protocol);
  // Art-Net counts universes from 0 and the others from 1, so the second port falls back to 1 on
  // Art-Net and to 2 on sACN.
  return {
    ...stored,
    id: optionalText(stored.id) || `port-${index + 1}`,
    label: optionalText(stored.label) || `Output ${index + 1}`,
    protocol,
    universe: clampOutputUniverse(protocol, stored.universe, protocol === 'artnet' ? index : index + 1),
    net: wholeNumber(stored.net),
    subnet: wholeNumber(stored.subnet),
    portIndex: finiteOr(stored.portIndex, index),
    direction: optionalText(stored.direction) || 'output',
    enabled: flagOr(stored.enabled, true),
  };
}

export function normaliseNetworkInterfaces(value: unknown): StoredNetworkInterface[] {
  if (!Array.isArray(value)) return [];
  // Entries that are no records are dropped here, unlike devices. `outputClosed` is kept only when
  // it is exactly true, which holds apart "switched off" from "never switched on".
  return value.filter(isRecord).map((stored) => {
    const id = optionalText(stored.id) ?? '';
    return {
      id,
      name: optionalText(stored.name) || id,
      discoveryEnabled: Boolean(stored.discoveryEnabled),
      outputEnabled: Boolean(stored.outputEnabled),
      ...(stored.outputClosed === true && { outputClosed: true }),
    };
  });
}
