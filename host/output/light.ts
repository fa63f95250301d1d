import type { DmxFrameAnswer } from '../../domain/output/frame-message';
import { FramePort } from '../../domain/output/frame-port';
import { type Clock, systemClock } from '../clock';
import { keepLastLook } from './last-look';
import { createRoutedOutput } from './routed-output';
import type { SerialPorts } from './serial-ports';
import { UdpOutputController } from './udp-output';
import type { OpenUdpSocket } from './udp-socket';
import { UsbDmxController } from './usb-dmx';

/** Where light leaves the computer. */
export interface Sockets {
  openSocket: OpenUdpSocket;
  serialPorts: SerialPorts;
  /** What receivers of sACN know this installation by: 16 bytes. */
  sourceId?: Uint8Array;
  clock?: Clock;
}

const CLOSED: DmxFrameAnswer = {
  ok: false,
  sent: 0,
  skipped: 0,
  enabled: false,
  errors: [{ message: 'Kestrane is shutting down' }],
};

/** Everything that the lamps hang on. The application runs it in a process of its own: see `light-process.ts`. */
export function createLight({ openSocket, serialPorts, sourceId, clock = systemClock }: Sockets) {
  const artNet = new UdpOutputController({ openSocket, sourceId, clock });
  const usbDmx = new UsbDmxController({ serialPorts });
  const lastLook = keepLastLook(createRoutedOutput(artNet, usbDmx), clock);
  const framePort = new FramePort(lastLook.send);
  let isClosed = false;

  return {
    /** Answered for as long as the light does not hang. */
    ping() {},
    configure: artNet.configure.bind(artNet),
    sendFrames: artNet.sendFrames.bind(artNet),
    sendRoutedFrames: lastLook.send,
    /** What the page's sending worker writes. */
    sendFrameMessage: (message: Uint8Array) => (isClosed ? CLOSED : framePort.receive(message)),
    discoverArtNet: artNet.discoverArtNet.bind(artNet),
    hearPollReply: artNet.hearPollReply.bind(artNet),
    listUsbDevices: usbDmx.listDevices.bind(usbDmx),
    findInaccessibleUsbDevices: usbDmx.findInaccessibleDevices.bind(usbDmx),
    closeArtNet() {
      isClosed = true;
      lastLook.end();
      artNet.close();
    },
    closeUsb: usbDmx.close.bind(usbDmx),
  };
}

type LocalLight = ReturnType<typeof createLight>;

/** The same from outside of its process. */
export type Light = {
  [Name in keyof LocalLight]: (
    ...args: Parameters<LocalLight[Name]>
  ) => Promise<Awaited<ReturnType<LocalLight[Name]>>> | ReturnType<LocalLight[Name]>;
};
