import type { Sockets } from './light';
import { createSerialPorts } from './serial-ports';
import { onThisComputer, openUdpSocket } from './udp-socket';

export function systemSockets(): Sockets {
  const isTestRun = process.env.KESTRANE_LOOPBACK_ONLY === '1';
  return { openSocket: isTestRun ? onThisComputer(openUdpSocket) : openUdpSocket, serialPorts: createSerialPorts() };
}
