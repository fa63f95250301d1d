import { Plus, Radar, Usb } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { RouteProtocol } from '../../../domain/records/output';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { useModeMarks } from '../../commands/modes/use-marks';
import { discoverDevices, scanUsbDevices } from '../../commands/output/devices';
import { Choice, EmptyState, Key, Switch } from '../../shared';
import { AddDestinationDialog } from './AddDestinationDialog';
import { DeviceCard } from './DeviceCard';

const filters = [
  { id: 'all', label: 'All' },
  { id: 'artnet', label: 'Art-Net' },
  { id: 'sacn', label: 'sACN' },
  { id: 'usb', label: 'USB' },
] as const;

export function OutputDevices() {
  const app = useApp();
  const devices = useSlice(app.show, ({ show }) => show.outputDevices);
  const cutOff = useCutOffDevices();
  const marks = useModeMarks('output-device');
  const [filter, setFilter] = useState<RouteProtocol | 'all'>('all');
  const [showsOffline, setShowsOffline] = useState(true);
  const [isAdding, setAdding] = useState(false);
  const shown = devices.filter(({ type, online }) => (filter === 'all' || type === filter) && (online || showsOffline));
  return (
    <section className="output-devices" aria-label="Output Devices">
      <h3>Output Devices</h3>
      <div className="toolbar">
        <Choice label="Device type" tabs={filters} active={filter} onSelect={(id) => setFilter(id)} />
        <Switch label="Offline" checked={showsOffline} onChange={setShowsOffline} />
      </div>
      <div className="toolbar">
        <Key icon={Radar} onClick={() => void discoverDevices(app)}>
          Discover
        </Key>
        <Key icon={Usb} title="Look for USB interfaces" onClick={() => void scanUsbDevices(app)}>
          USB
        </Key>
        <Key icon={Plus} onClick={() => setAdding(true)}>
          Add Destination
        </Key>
      </div>
      <DeviceStatus />
      <ul className="output-list">
        {shown.map((device) => (
          <DeviceCard
            key={device.id}
            device={device}
            isCutOff={cutOff.has(device.id)}
            isMarked={marks(device.id).deleteMarked === true}
          />
        ))}
      </ul>
      {shown.length === 0 && (
        <EmptyState title="No output devices" body="Run discovery, scan USB, or add a manual destination." />
      )}
      {isAdding && <AddDestinationDialog onClose={() => setAdding(false)} />}
    </section>
  );
}

/** Those whose light doesn't leave this computer. */
function useCutOffDevices(): ReadonlySet<string | undefined> {
  const app = useApp();
  const universes = useSlice(app.show, ({ show }) => show.dmxUniverses);
  const errors = useSlice(app.output, ({ sendErrors }) => sendErrors);
  return useMemo(() => {
    const cutOff = new Set(errors.flatMap(({ routeId, noNetwork }) => (noNetwork ? routeId : [])));
    const routes = cutOff.size > 0 ? universes.flatMap(({ outputRoutes }) => outputRoutes) : [];
    return new Set(routes.flatMap(({ id, deviceId }) => (cutOff.has(id) ? deviceId : [])));
  }, [universes, errors]);
}

function DeviceStatus() {
  const app = useApp();
  const text = useSlice(app.output, ({ discoveryStatus, usbStatus }) => `${discoveryStatus} · ${usbStatus}`);
  return (
    <p className="caption" role="status">
      {text}
    </p>
  );
}
