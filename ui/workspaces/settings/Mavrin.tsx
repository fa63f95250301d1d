/*
 * Renders the settings for remote devices, which can be changed in the primary window alone.
 * Mavrin reads the server's status and splits it among the parts: Pairing shows the link, code and
 * image, while pending and paired devices become list rows with their own commands. Options does
 * not touch the server itself but writes port, interface and switches into the services store. It
 * also keeps the list of network interfaces fresh while it is on the page, and NetworkProblem
 * draws on that same list for its warning.
 */
import { useEffect, useState } from 'react';
import { counted, labelFromId } from '../../../domain/core/text';
import type { NetworkInterface } from '../../../domain/records/output';
import type { MavrinDevice, MavrinPendingDevice, MavrinStatus } from '../../../domain/remote/devices';
import { type MavrinPermission, mavrinPermissions } from '../../../domain/remote/permissions';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import type { ServicesState } from '../../app/stores/services';
import { keepListingInterfaces, listInterfaces } from '../../commands/output/interfaces';
import { copyPairingLink, drawPairingImage } from '../../commands/remote/pairing-link';
import {
  approvePendingMavrinDevice,
  onDisconnectMavrinDevice,
  onForgetMavrinDevice,
  onRefreshMavrinPairing,
  onSetMavrinDevicePermission,
  remoteServer,
  renameMavrinDevice,
  renewOldPairing,
} from '../../commands/remote/server';
import { NumberField, TextField } from '../../fields';
import { CheckBox, classes, Dot, Field, Key, Notice, Select } from '../../shared';
import './mavrin.css';

/** Phones and tablets as remotes of this desk. */
export function Mavrin() {
  const app = useApp();
  const isPrimary = useSlice(app.window, ({ context }) => context?.isPrimary ?? false);
  const status = useSlice(remoteServer(app), (state) => state.status);
  // Placed after the hooks, since React needs the same hooks in the same order at each render, and
  // isPrimary can change once the context arrives.
  if (!isPrimary) return <Notice tone="warning">Mavrin is managed by the primary window</Notice>;
  // A null status counts as an empty one, so both lists start out empty.
  const { pendingDevices = [], pairedDevices = [] } = status ?? {};
  return (
    <div className="settings">
      <section className="mavrin-server" aria-labelledby="settings-mavrin">
        <h3 id="settings-mavrin">Mavrin Remote</h3>
        <p className="caption">Phones and tablets in this network can run the desk. Scan the code with one.</p>
        <NetworkProblem />
        <Options />
        <Pairing status={status} />
      </section>
      {pendingDevices.length > 0 && (
        <section aria-labelledby="settings-pending">
          <h3 id="settings-pending">Pending Approval</h3>
          <ul>
            {pendingDevices.map((device) => (
              <PendingDevice key={device.id} device={device} />
            ))}
          </ul>
        </section>
      )}
      <section aria-labelledby="settings-paired">
        <h3 id="settings-paired">Paired Devices</h3>
        {pairedDevices.length === 0 && <p className="caption">No paired Mavrin devices.</p>}
        <ul>
          {pairedDevices.map((device) => (
            <PairedDevice key={device.id} device={device} />
          ))}
        </ul>
      </section>
    </div>
  );
}

/**
 * Loopback is left out because it reaches this computer alone, and an inactive interface reaches
 * nothing. The warning and the choice of interface share this test.
 */
const isNetwork = ({ active, loopback }: NetworkInterface) => active && !loopback;

/**
 * Warns when interfaces are known but none passes isNetwork: a list holding just the loopback
 * interface brings up the notice, while one active network interface beside it is enough to hide
 * it.
 */
function NetworkProblem() {
  const app = useApp();
  const interfaces = useSlice(app.output, ({ networkInterfaces }) => networkInterfaces);
  // Until they have been listed there are none.
  if (interfaces.length === 0 || interfaces.some(isNetwork)) return null;
  return <Notice tone="warning">No network: phones can't reach this computer.</Notice>;
}

function Options() {
  const app = useApp();
  const settings = useSlice(app.services, (state) => state);
  const interfaces = useSlice(app.output, ({ networkInterfaces }) => networkInterfaces);
  // Lists the interfaces once straight away and then keeps the list up to date. What
  // keepListingInterfaces returns is handed to React as the cleanup, so the listing ends when the
  // options leave the page.
  useEffect(() => {
    void listInterfaces(app);
    return keepListingInterfaces(app);
  }, [app]);
  // The cast is needed because TypeScript widens a computed key of a union type to any string,
  // which setState would not accept as a part of ServicesState.
  const check = (label: string, field: 'mavrinEnabled' | 'mavrinAllowPairing' | 'mavrinRequireApproval') => (
    <CheckBox
      label={label}
      checked={settings[field]}
      onChange={(checked) => app.services.setState({ [field]: checked } as Pick<ServicesState, typeof field>)}
    />
  );
  // An interface without a display name is labelled by its plain name. If the stored interface is
  // no longer among these choices, the select below shows Automatic, but the stored id stays until
  // somebody chooses anew.
  const choices = interfaces
    .filter(isNetwork)
    .map(({ id, displayName, name, address }) => ({ value: id, label: `${displayName || name} ${address}` }));
  return (
    <div className="mavrin-options">
      {check('Enable Mavrin', 'mavrinEnabled')}
      <div className="mavrin-network">
        <Field label="Server port">
          <NumberField
            integer
            min={1024}
            max={65535}
            value={settings.mavrinPort}
            onCommit={(mavrinPort) => app.services.setState({ mavrinPort })}
          />
        </Field>
        <Field label="Network interface">
          <Select
            value={choices.some(({ value }) => value === settings.mavrinInterfaceId) ? settings.mavrinInterfaceId : ''}
            options={[{ value: '', label: 'Automatic' }, ...choices]}
            onChange={(mavrinInterfaceId) => app.services.setState({ mavrinInterfaceId })}
          />
        </Field>
      </div>
      {check('Allow new device pairing', 'mavrinAllowPairing')}
      {check('Require desktop approval', 'mavrinRequireApproval')}
    </div>
  );
}

/**
 * Before the first status the defaults apply: not running, no link, dashes for the code and no
 * remotes. The words for a stopped server come from the setting, not from the status: enabled but
 * not running reads as starting.
 */
function Pairing({ status }: { status: MavrinStatus | null }) {
  const app = useApp();
  const isEnabled = useSlice(app.services, (state) => state.mavrinEnabled);
  const { running = false, url = '', pairingCode = '------', connectedCount = 0, error = '' } = status ?? {};
  // An image is asked for only while the server runs. The text of the link does not depend on that
  // and shows whenever there is one.
  const image = usePairingImage(running ? url : '');
  const stopped = isEnabled ? 'Mavrin is starting' : 'Mavrin is disabled';
  // The void makes the effect return undefined; React would otherwise take the returned value for
  // a cleanup function.
  useEffect(() => void renewOldPairing(app), [app]);
  return (
    <div className={classes('mavrin-pairing', running && 'active')}>
      <div className="words">
        <p className="state">
          <Dot state={running ? 'live' : 'off'} />
          <b>{running ? 'Mavrin is running' : stopped}</b>
        </p>
        <p className="url">{url || 'Enable Mavrin to generate a local remote URL.'}</p>
        {error && <p className="field-error">{error}</p>}
        <div className="toolbar">
          <Key onClick={() => onRefreshMavrinPairing(app)}>Refresh Pairing</Key>
          {url && <Key onClick={() => copyPairingLink(app, url)}>Copy URL</Key>}
        </div>
        <p className="code">
          <span>Pairing code: </span>
          <b>{pairingCode}</b>
        </p>
        <p className="caption">{counted(connectedCount, 'connected remote')}</p>
      </div>
      {image ? <img src={image} width={220} height={220} alt="Mavrin QR code" /> : <div className="no-image">QR</div>}
    </div>
  );
}

/** Empty without a link, and while it is drawn. */
function usePairingImage(url: string): string {
  // The image is kept together with the link it was drawn from, so the two can be compared when
  // rendering.
  const [drawn, setDrawn] = useState({ url: '', image: '' });
  useEffect(() => {
    // Belongs to one run of the effect. The cleanup clears it when the link changes or the
    // component goes, so a drawing that finishes late cannot overwrite a newer one.
    let isWanted = true;
    const show = (image: string) => isWanted && setDrawn({ url, image });
    // A failed drawing is stored as an empty image, which leaves the placeholder in place.
    if (url) drawPairingImage(url).then(show, () => show(''));
    return () => {
      isWanted = false;
    };
  }, [url]);
  // When the link changes from A to B, drawn still holds A during the next render. The comparison
  // fails and the result is empty until B is drawn, so the code of an outdated link is not shown.
  return drawn.url === url ? drawn.image : '';
}

/**
 * The order is the reverse of mavrinPermissions. toReversed gives a new array, whereas reverse
 * would turn round the shared one for its other users too.
 */
const levels = mavrinPermissions.toReversed().map((value) => ({ value, label: labelFromId(value) }));

interface PermissionProps {
  name: string;
  value: MavrinPermission;
  onChange(permission: MavrinPermission): void;
}

/**
 * The rest of the props, value and onChange, go to the select unchanged; name serves only the
 * spoken label, which tells the selects of several devices apart.
 */
const Permission = ({ name, ...select }: PermissionProps) => (
  <Select aria-label={`Permission of ${name}`} options={levels} {...select} />
);

/** Choosing a level lets the device in with it. */
function PendingDevice({ device: { id, name, type, permission } }: { device: MavrinPendingDevice }) {
  // The select and the key end in the same command: the select passes the level chosen, Approve
  // passes 'full-control'.
  const app = useApp();
  return (
    <li className="mavrin-device waiting">
      <i />
      <div>
        <b>{name}</b>
        <span className="caption">{type}</span>
      </div>
      <Permission name={name} value={permission} onChange={(level) => approvePendingMavrinDevice(app, id, level)} />
      <Key look="primary" onClick={() => approvePendingMavrinDevice(app, id, 'full-control')}>
        Approve
      </Key>
    </li>
  );
}

/**
 * Each control sends its command with the device's id, and the row shows what the next status
 * reports. Disconnect needs a live connection, while Forget is open at any time.
 */
function PairedDevice({ device }: { device: MavrinDevice }) {
  const app = useApp();
  const { id, name, type, permission, connected, mustPair } = device;
  // Shown only while the device is not connected; a connected one reads "Connected" whatever
  // mustPair says.
  const state = mustPair ? 'Has to pair again' : 'Disconnected';
  return (
    <li className="mavrin-device">
      <Dot state={connected ? 'live' : 'off'} />
      <div className="named">
        <TextField
          className="input"
          aria-label={`Name of ${name}`}
          required
          maxLength={80}
          value={name}
          onCommit={(text) => renameMavrinDevice(app, id, text)}
        />
        <span className="caption">
          {connected ? 'Connected' : state} • {type}
        </span>
      </div>
      <Permission name={name} value={permission} onChange={(level) => onSetMavrinDevicePermission(app, id, level)} />
      <Key disabled={!connected} onClick={() => onDisconnectMavrinDevice(app, id)}>
        Disconnect
      </Key>
      <Key look="danger" onClick={() => onForgetMavrinDevice(app, id)}>
        Forget
      </Key>
    </li>
  );
}
