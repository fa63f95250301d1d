import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { scanUsbDevices } from '../../output/devices';
import { listInterfaces, refreshInterfaces } from '../../output/interfaces';
import { createHand, HandContext, useHand } from './hand';
import { NetworkInterfaces } from './NetworkInterfaces';
import { OutputDevices } from './OutputDevices';
import { Universes } from './Universes';
import './routing.css';

/** A cable can be pulled out while somebody looks at it. */
const interfacePeriod = 2000;

export function Routing({ onShowUniverse }: { onShowUniverse(universe: number): void }) {
  const app = useApp();
  const [hand] = useState(() => createHand(app));
  const holds = useSlice(hand.store, ({ held }) => held !== null);

  useEffect(() => {
    void refreshInterfaces(app);
    return app.clock.every(interfacePeriod, () => void listInterfaces(app));
  }, [app]);
  useUsbScan();
  useEffect(() => {
    if (!holds) return;
    const key = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      hand.letGo();
    };
    addEventListener('keydown', key, true);
    return () => removeEventListener('keydown', key, true);
  }, [hand, holds]);

  return (
    <HandContext value={hand}>
      <div className="output-routing" data-holding={holds || undefined}>
        <div className="output-column goes-on">
          <NetworkInterfaces />
          <OutputDevices />
        </div>
        <Universes onShowUniverse={onShowUniverse} />
        <Carried />
      </div>
    </HandContext>
  );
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

/** What a finger drags goes along above it. */
function Carried() {
  const { held, finger } = useSlice(useHand().store, (state) => state);
  if (!held || !finger) return null;
  const place = { translate: `${finger.x}px ${finger.y}px` };
  return createPortal(
    <p className="output-carried" style={place}>
      {held.label}
    </p>,
    document.body,
  );
}
