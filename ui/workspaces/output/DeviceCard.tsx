import { GripVertical } from 'lucide-react';
import { hasPortList } from '../../../domain/output/routes';
import type { OutputDevice, OutputPort } from '../../../domain/records/output';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { pressItem } from '../../commands/modes/items';
import { classes, Dot, Icon } from '../../shared';
import { useSource } from './hand';

interface DeviceCardProps {
  device: OutputDevice;
  /** No network leads there now. */
  isCutOff: boolean;
  isMarked: boolean;
}

export function DeviceCard({ device, isCutOff, isMarked }: DeviceCardProps) {
  const app = useApp();
  const mode = useSlice(app.modes, ({ globalMode }) => globalMode);
  const isFree = mode === 'none';
  const isTarget = mode === 'edit' || mode === 'delete';
  const { id, name, type, connection, manual, online, ipAddress, usbId, ports } = device;
  const { dragged, taken } = useSource({ deviceId: id }, name, isFree);
  const press = () => pressItem(app, { kind: 'output-device', id, label: name, slot: 0 });
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the grip takes the keys
    <li
      className={classes(
        'output-card',
        online ? 'online' : 'offline',
        isTarget && 'global-target',
        isMarked && 'delete-marked',
      )}
      onClick={isTarget ? press : undefined}
      {...dragged}
    >
      <button type="button" className="output-grip" aria-label={name} title={`Route ${name}`} {...taken}>
        <Icon of={GripVertical} />
      </button>
      <div className="output-card-text">
        <b>{name}</b>
        <span className="caption">
          {[type.toUpperCase(), connection, manual && connection !== 'manual' && 'manual'].filter(Boolean).join(' · ')}
        </span>
        <span className="caption with-dot">
          <Dot state={isCutOff ? 'error' : online ? 'live' : 'off'} />
          {`${ipAddress || usbId || 'Multicast / local'} · ${isCutOff ? 'no network' : online ? 'online' : 'offline'}`}
        </span>
      </div>
      {hasPortList(device) && (
        <div className="output-ports">
          {ports.map((port) => (
            <PortKey key={port.id} device={device} port={port} isFree={isFree} />
          ))}
        </div>
      )}
    </li>
  );
}

function PortKey({ device, port, isFree }: { device: OutputDevice; port: OutputPort; isFree: boolean }) {
  const { dragged, taken } = useSource(
    { deviceId: device.id, portId: port.id },
    `${device.name} ${port.label}`,
    isFree,
  );
  const notes = [
    device.connection === 'discovered' && `U${port.universe}`,
    port.direction !== 'output' && port.direction,
  ];
  return (
    <button type="button" className="key output-port" disabled={!isFree} {...dragged} {...taken}>
      <span>{[port.label, ...notes].filter(Boolean).join(' · ')}</span>
    </button>
  );
}
