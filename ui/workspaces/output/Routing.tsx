import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { createHand, HandContext, useHand } from './hand';
import { NetworkInterfaces } from './NetworkInterfaces';
import { OutputDevices } from './OutputDevices';
import { Universes } from './Universes';
import './routing.css';

export function Routing({ onShowUniverse }: { onShowUniverse(universe: number): void }) {
  const app = useApp();
  const [hand] = useState(() => createHand(app));
  const holds = useSlice(hand.store, ({ held }) => held !== null);

  useEffect(() => hand.letGo, [hand]);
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
