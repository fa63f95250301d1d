import type { SendRoutedFrames } from '../../domain/output/frame-port';
import type { OutputRoute, RoutesByUniverse } from '../../domain/records/output';
import type { UdpOutputController } from './udp-output';
import type { UsbDmxController } from './usb-dmx';

/** Sends frames over the network and over USB at the same time. */
export function createRoutedOutput(
  artNet: Pick<UdpOutputController, 'sendRoutedFrames'>,
  usbDmx: Pick<UsbDmxController, 'sendRoutedFrames'>,
): SendRoutedFrames {
  let last: { routes: RoutesByUniverse; network: RoutesByUniverse; usb: RoutesByUniverse } | undefined;

  return async (frames, routes) => {
    if (last?.routes !== routes) {
      const network = only(routes, ({ protocol }) => protocol === 'artnet' || protocol === 'sacn');
      last = { routes, network, usb: only(routes, ({ protocol }) => protocol === 'usb') };
    }
    const [overNetwork, overUsb] = await Promise.all([
      artNet.sendRoutedFrames(frames, last.network),
      usbDmx.sendRoutedFrames(frames, last.usb),
    ]);
    const errors = [...overNetwork.errors, ...overUsb.errors];
    return {
      ok: errors.length === 0,
      sent: overNetwork.sent + overUsb.sent,
      skipped: overNetwork.skipped + overUsb.skipped,
      enabled: overNetwork.enabled || overUsb.enabled,
      errors,
    };
  };
}

function only(routes: RoutesByUniverse, isWanted: (route: OutputRoute) => boolean): RoutesByUniverse {
  return Object.fromEntries(Object.entries(routes).map(([universe, list]) => [universe, list.filter(isWanted)]));
}
