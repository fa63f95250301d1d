import { events } from '../bridge/channels';
import type { RequestHandlers } from '../bridge/requests';
import { explain } from '../files';
import type { RuntimeShutdown } from '../runtime-shutdown';
import type { Shell, ShellWindow } from '../shell/types';
import type { Windows } from '../windows/windows';
import { FramePort } from './frame-port';
import { artNetDiscoveryTargets, listNetworkInterfaces } from './network-interfaces';
import { createRoutedOutput } from './routed-output';
import { createSerialPorts, type SerialPorts } from './serial-ports';
import { createArtTimeCodeReceiver } from './timecode-receiver';
import { UdpOutputController } from './udp-output';
import { type OpenUdpSocket, onThisComputer, openUdpSocket } from './udp-socket';
import { checkLinuxDmxPermissions } from './usb-access';
import { UsbDmxController } from './usb-dmx';

/** Where light leaves the computer. */
export interface Sockets {
  openSocket: OpenUdpSocket;
  serialPorts: SerialPorts;
}

export function systemSockets(): Sockets {
  const isTestRun = process.env.KESTRANE_LOOPBACK_ONLY === '1';
  return { openSocket: isTestRun ? onThisComputer(openUdpSocket) : openUdpSocket, serialPorts: createSerialPorts() };
}

export interface OutputOptions extends Sockets {
  shell: Shell;
  windows: Windows;
  shutdown: RuntimeShutdown;
}

/** Light output over the network and USB, timecode input, and the devices and interfaces for both. */
export function createOutput({ shell, windows, shutdown, openSocket, serialPorts }: OutputOptions) {
  const artNet = new UdpOutputController({ openSocket });
  const usbDmx = new UsbDmxController({ serialPorts });
  const sendRoutedFrames = createRoutedOutput(artNet, usbDmx);
  const framePort = new FramePort(sendRoutedFrames);
  shutdown.addImmediate('Failed to close Art-Net output:', () => artNet.close());
  shutdown.add(() => usbDmx.close());

  const refusedRoutes = (message = '') => ({ sent: 0, skipped: 0, enabled: false, errors: [{ message }] });

  const requests = {
    configureDmx: (_, config) => ({ ok: true, config: artNet.configure(config) }),
    sendDmx: { refused: () => ({ sent: 0, enabled: false }), serve: (_, frames) => artNet.sendFrames(frames) },
    sendRoutedDmx: { refused: refusedRoutes, serve: (_, frames, routes) => sendRoutedFrames(frames, routes) },
    sendDmxFrames: { refused: refusedRoutes, serve: (_, message) => framePort.receive(message) },

    listNetworkInterfaces: () => ({ ok: true, interfaces: listNetworkInterfaces() }),
    discoverOutputDevices: async (_, { interfaceIds = [] } = {}) => {
      const interfaces = listNetworkInterfaces().filter(
        ({ id }) => interfaceIds.length === 0 || interfaceIds.includes(id),
      );
      // Sources of sACN do not answer polls.
      const found = { interfaces, sacnSupported: false };
      try {
        const devices = await artNet.discoverArtNet({ targets: artNetDiscoveryTargets(interfaces) });
        return { ok: true, devices, ...found };
      } catch (error) {
        return { ok: false, error: explain(error), devices: [], ...found };
      }
    },
    listUsbDmxDevices: { refused: () => ({ devices: [] }), serve: () => usbDmx.listDevices() },
  } satisfies Partial<RequestHandlers>;

  return {
    requests,
    /** Listens for timecode, and looks after the USB interfaces once the window is on the screen. */
    start(window: ShellWindow): void {
      const receiver = createArtTimeCodeReceiver((frame) => windows.sendToAll(events.onArtTimeCode.channel, frame), {
        openSocket,
        onOtherPacket: (packet) => artNet.hearPollReply(packet),
        onError: (error) => console.warn('ArtTimeCode input error:', explain(error)),
      });
      shutdown.addImmediate('Failed to close ArtTimeCode input:', () => receiver.close());

      const stopWaiting = window.on('ready', () => {
        stopWaiting();
        const isShuttingDown = () => shutdown.started;
        checkLinuxDmxPermissions(window, { shell, usbDmx, isShuttingDown }).catch((error) =>
          console.warn('USB DMX permission setup failed:', error),
        );
      });
    },
  };
}
