import { useEffect } from 'react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { scanUsbDevices } from '../../commands/output/devices';
import { keepListingInterfaces, refreshInterfaces } from '../../commands/output/interfaces';

/** Keeps what is said about network and USB interfaces true while it can be seen. */
export function usePlugs(): void {
  const app = useApp();
  useEffect(() => {
    void refreshInterfaces(app);
    return keepListingInterfaces(app);
  }, [app]);
  useUsbScan();
}

/** Once at first, and whenever an interface stops taking its light or takes it again: that can be the plug. */
function useUsbScan(): void {
  const app = useApp();
  const troubles = useSlice(app.output, ({ sendErrors }) => {
    if (sendErrors.length === 0) return '';
    const routes = app.show.getState().show.dmxUniverses.flatMap(({ outputRoutes }) => outputRoutes);
    const usb = new Set(routes.filter(({ protocol }) => protocol === 'usb').map(({ id }) => id));
    const ofUsb = sendErrors.filter(({ routeId }) => usb.has(routeId ?? ''));
    return ofUsb.map(({ routeId, message }) => `${routeId} ${message}`).join(' ');
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another look is due when something else is wrong
  useEffect(() => void scanUsbDevices(app, { byItself: true }), [app, troubles]);
}
