import { RefreshCw } from 'lucide-react';
import { interfaceName } from '../../../domain/output/routes';
import type { NetworkInterface, StoredNetworkInterface } from '../../../domain/records/output';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { refreshInterfaces, setInterfaceSwitch } from '../../commands/output/interfaces';
import { classes, Dot, EmptyState, Key, Switch } from '../../shared';

/** Through which doors the light may leave, and where nodes are looked for. */
export function NetworkInterfaces() {
  const app = useApp();
  const interfaces = useSlice(app.output, ({ networkInterfaces }) => networkInterfaces);
  const stored = useSlice(app.show, ({ show }) => show.networkInterfaces);
  const status = useSlice(app.output, ({ discoveryStatus }) => discoveryStatus);
  const count = (flag: 'discoveryEnabled' | 'outputEnabled') => stored.filter((entry) => entry[flag]).length;
  const lost = useSlice(
    app.output,
    ({ sendErrors }) => sendErrors.find((error) => error.lostInterfaces)?.lostInterfaces,
  );
  const isNoneOn = stored.length > 0 && !stored.some((entry) => entry.outputEnabled || entry.outputClosed);
  // One that is in use and not there: its cable is out, or it has another address now.
  const inUse = stored.filter(({ discoveryEnabled, outputEnabled }) => discoveryEnabled || outputEnabled);
  const awaited = (lost ?? []).filter((id) => !inUse.some((entry) => entry.id === id));
  const missing = [
    ...inUse,
    ...awaited.map((id) => ({ id, name: interfaceName(id), discoveryEnabled: false, outputEnabled: true })),
  ].filter(({ id }) => !interfaces.some((entry) => entry.id === id));
  return (
    <details className="output-interfaces" open={innerHeight >= 800}>
      <summary className="folds">
        <h3>Network Interfaces</h3>
        <span className="caption">{`${count('discoveryEnabled')} discovery, ${count('outputEnabled')} output${isNoneOn ? ': all send' : ''}`}</span>
      </summary>
      <div className="toolbar">
        <Key icon={RefreshCw} onClick={() => void refreshInterfaces(app)}>
          Refresh
        </Key>
        <span className="caption">{status}</span>
      </div>
      <ul className="output-list">
        {interfaces.map((entry) => (
          <li key={entry.id} className={classes('output-card', entry.active ? 'online' : 'offline')}>
            <Dot state={entry.active ? 'live' : 'off'} />
            <div className="output-card-text">
              <b>{entry.displayName}</b>
              <span>{`${entry.ipAddress || 'No address'} / ${entry.subnetMask}`}</span>
              <span className="caption">{describe(entry)}</span>
            </div>
            <Switches of={entry} stored={stored.find(({ id }) => id === entry.id)} />
          </li>
        ))}
        {missing.map((entry) => (
          <li key={entry.id} className="output-card offline">
            <Dot state="error" />
            <div className="output-card-text">
              <b>{entry.name}</b>
              <span>{entry.id.replace(`${entry.name}:`, '')}</span>
              <span className="caption">Not connected</span>
            </div>
            <Switches of={{ id: entry.id, name: entry.name, displayName: entry.name }} stored={entry} />
          </li>
        ))}
      </ul>
      {interfaces.length + missing.length === 0 && (
        <EmptyState title="No interfaces listed" body="Refresh to detect host network adapters." />
      )}
    </details>
  );
}

interface SwitchesProps {
  of: Pick<NetworkInterface, 'id' | 'name' | 'displayName'>;
  stored: StoredNetworkInterface | undefined;
}

function Switches({ of: entry, stored }: SwitchesProps) {
  const app = useApp();
  return (
    <div className="output-switches">
      <Switch
        label="Discovery"
        checked={stored?.discoveryEnabled ?? false}
        onChange={(discoveryEnabled) => setInterfaceSwitch(app, entry, { discoveryEnabled })}
      />
      <Switch
        label="Output"
        checked={stored?.outputEnabled ?? false}
        onChange={(outputEnabled) => setInterfaceSwitch(app, entry, { outputEnabled })}
      />
    </div>
  );
}

function describe({ broadcastAddress, status, ipAddress, loopback, virtual, canBroadcast }: NetworkInterface): string {
  const notes = [
    !ipAddress && 'No IPv4',
    loopback && 'Loopback',
    virtual && 'Virtual/VPN',
    !canBroadcast && 'No broadcast',
  ].filter(Boolean);
  return [broadcastAddress || 'No broadcast', status, notes.join(', ')].filter(Boolean).join(' · ');
}
