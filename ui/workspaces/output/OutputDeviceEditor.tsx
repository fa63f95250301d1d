import { type FormEvent, useState } from 'react';
import { draftDevice } from '../../../domain/output/device-draft';
import { routeStateLabel } from '../../../domain/output/routes';
import type { OutputPort, RouteProtocol } from '../../../domain/records/output';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { saveOutputDevice } from '../../commands/output/devices';
import { Cell, CheckBox, Field, ItemEditorDialog, Notice, Row, Select, Table } from '../../shared';
import type { ItemEditorProps } from '../item-editor-props';
import { InterfaceSelect } from './InterfaceSelect';
import { protocolOptions } from './protocols';
import './dialogs.css';

const addressHints = { artnet: '255.255.255.255 or node IP', sacn: 'blank for multicast' };

/** What a device is and where it stands. Its routes follow it. */
export function OutputDeviceEditor({ item: device, close }: ItemEditorProps<'output-device'>) {
  const app = useApp();
  const stored = useSlice(app.show, ({ show }) => show.networkInterfaces);
  const [draft, setDraft] = useState(() => draftDevice(device));
  const [problem, setProblem] = useState<string>();
  const change = (fields: Partial<typeof draft>) => setDraft((last) => ({ ...last, ...fields }));
  const changePort = (id: string, fields: Partial<OutputPort>) =>
    change({ ports: draft.ports.map((port) => (port.id === id ? { ...port, ...fields } : port)) });
  const { type } = draft;

  const save = (event: FormEvent) => {
    event.preventDefault();
    const found = saveOutputDevice(app, device.id, draft);
    setProblem(found);
    if (!found) close();
  };
  const kind = [
    device.connection,
    device.manual && device.connection !== 'manual' && 'manual',
    device.type.toUpperCase(),
  ];
  return (
    <ItemEditorDialog
      title="Edit Output Device"
      subtitle={`${kind.filter(Boolean).join(' ')} destination`}
      className="output-dialog"
      noValidate
      onClose={close}
      onSubmit={save}
    >
      {problem && <Notice tone="error">{problem}</Notice>}
      <Field label="Name">
        <input required value={draft.name} onChange={({ target }) => change({ name: target.value })} />
      </Field>
      <Field label="Protocol">
        <Select<RouteProtocol> value={type} options={protocolOptions} onChange={(next) => change({ type: next })} />
      </Field>
      {type === 'usb' ? (
        <Field label="USB identifier">
          <input value={draft.usbId} onChange={({ target }) => change({ usbId: target.value })} />
        </Field>
      ) : (
        <Field label="IP address">
          <input
            value={draft.ipAddress}
            placeholder={addressHints[type]}
            onChange={({ target }) => change({ ipAddress: target.value })}
          />
        </Field>
      )}
      <Field label="Interface">
        <InterfaceSelect
          value={draft.networkInterface || 'default'}
          interfaces={stored.map(({ id, name }) => ({ id, label: name }))}
          onChange={(networkInterface) => change({ networkInterface })}
        />
      </Field>
      <CheckBox label="Online" checked={draft.online} onChange={(online) => change({ online })} />
      <section className="output-editor-ports wide">
        <h3>Outputs</h3>
        {draft.ports.map((port, index) => (
          <div key={port.id} className="output-editor-port">
            <input
              className="input"
              aria-label={`Label of output ${index + 1}`}
              value={port.label}
              onChange={({ target }) => changePort(port.id, { label: target.value })}
            />
            <CheckBox label="Enabled" checked={port.enabled} onChange={(enabled) => changePort(port.id, { enabled })} />
            <span className="caption">{port.direction || 'output'}</span>
          </div>
        ))}
      </section>
      <AssignedRoutes deviceId={device.id} />
    </ItemEditorDialog>
  );
}

const columns = [
  { heading: 'Internal Universe' },
  { heading: 'Route' },
  { heading: 'Output Universe' },
  { heading: 'State' },
];

function AssignedRoutes({ deviceId }: { deviceId: string }) {
  const app = useApp();
  const universes = useSlice(app.show, ({ show }) => show.dmxUniverses);
  const routes = universes.flatMap(({ universe, outputRoutes }) =>
    outputRoutes.filter((route) => route.deviceId === deviceId).map((route) => ({ universe, route })),
  );
  return (
    <section className="wide">
      <h3>Assigned Routes</h3>
      {routes.length === 0 && <p className="caption">This output device is not currently routed.</p>}
      {routes.length > 0 && (
        <Table label="Assigned Routes" columns={columns}>
          {routes.map(({ universe, route }) => (
            <Row key={route.id}>
              <Cell>{`U${universe}`}</Cell>
              <Cell>{route.name}</Cell>
              <Cell>{`U${route.universe}`}</Cell>
              <Cell>{routeStateLabel(route.state || 'active')}</Cell>
            </Row>
          ))}
        </Table>
      )}
    </section>
  );
}
