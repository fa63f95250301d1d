import { type FormEvent, useEffect, useState } from 'react';
import { clampInteger } from '../../../domain/core/numbers';
import { changeProtocol } from '../../../domain/output/edit-routes';
import { clampOutputUniverse, highestArtnetUniverse, highestUniverse } from '../../../domain/output/universes';
import type { DmxUniverse, OutputRoute, RouteProtocol } from '../../../domain/records/output';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { removeRoute, updateRoute } from '../../commands/output/routes';
import { updateUniverse } from '../../commands/output/universes';
import { CheckBox, Field, ItemEditorDialog, Key, Select } from '../../shared';
import { InterfaceSelect } from './InterfaceSelect';
import { protocolOptions } from './protocols';
import { useHostInterfaces } from './use-host-interfaces';
import './dialogs.css';

interface RouteDialogProps {
  universe: number;
  routeId: string;
  onClose(): void;
}

/** Closes when its route goes, also from another window. */
export function RouteDialog({ universe: number, routeId, onClose }: RouteDialogProps) {
  const app = useApp();
  const universe = useSlice(app.show, ({ show }) => show.dmxUniverses.find((entry) => entry.universe === number));
  const route = universe?.outputRoutes.find(({ id }) => id === routeId);
  const isGone = route === undefined;
  useEffect(() => {
    if (isGone) onClose();
  }, [isGone, onClose]);
  return universe && route ? <OpenRoute universe={universe} route={route} onClose={onClose} /> : null;
}

function OpenRoute({ universe, route, onClose }: { universe: DmxUniverse; route: OutputRoute; onClose(): void }) {
  const app = useApp();
  const interfaces = useHostInterfaces();
  const [draft, setDraft] = useState(() => ({
    enabled: route.enabled,
    name: route.name,
    protocol: route.protocol,
    universe: String(route.universe),
    targetHost: route.targetHost ?? '',
    networkInterface: route.networkInterface || 'default',
    priority: String(route.priority || universe.priority),
    refreshRate: String(universe.refreshRate),
    broadcast: route.broadcast,
    multicast: route.multicast,
  }));
  const [problem, setProblem] = useState<string>();
  const change = (fields: Partial<typeof draft>) => {
    setDraft((last) => ({ ...last, ...fields }));
    setProblem(undefined);
  };
  const { protocol } = draft;
  const isArtnet = protocol === 'artnet';

  const save = (event: FormEvent) => {
    event.preventDefault();
    const isStored = updateRoute(app, universe.universe, route.id, {
      enabled: draft.enabled,
      name: draft.name.trim() || route.name,
      protocol,
      universe: clampOutputUniverse(protocol, clampInteger(draft.universe, route.universe, 0, highestUniverse), 0),
      targetHost: draft.targetHost.trim() || undefined,
      networkInterface: draft.networkInterface,
      priority: clampInteger(draft.priority, universe.priority, 1, 200),
      broadcast: isArtnet && draft.broadcast,
      multicast: protocol === 'sacn' && draft.multicast,
    });
    if (!isStored) {
      setProblem('Another route already uses that output destination');
      return;
    }
    const refreshRate = clampInteger(draft.refreshRate, universe.refreshRate, 30, 44);
    if (refreshRate !== universe.refreshRate) updateUniverse(app, universe.universe, { refreshRate });
    onClose();
  };
  return (
    <ItemEditorDialog
      title="Edit Output Route"
      subtitle={`Internal Universe ${universe.universe} - ${universe.name}`}
      className="output-dialog"
      noValidate
      onClose={onClose}
      onSubmit={save}
      footerStart={
        <Key
          look="danger"
          onClick={() => {
            removeRoute(app, universe.universe, route.id);
            onClose();
          }}
        >
          Remove Route
        </Key>
      }
    >
      <CheckBox label="Enabled" checked={draft.enabled} onChange={(enabled) => change({ enabled })} />
      <Field label="Name">
        <input required value={draft.name} onChange={({ target }) => change({ name: target.value })} />
      </Field>
      <Field label="Protocol">
        <Select<RouteProtocol>
          value={protocol}
          options={protocolOptions}
          onChange={(next) => change(changeProtocol(next, draft.targetHost))}
        />
      </Field>
      <Field label={isArtnet ? 'Art-Net universe' : 'Output universe'}>
        <input
          type="number"
          min={isArtnet ? 0 : 1}
          max={isArtnet ? highestArtnetUniverse : highestUniverse}
          value={draft.universe}
          onChange={({ target }) => change({ universe: target.value })}
        />
      </Field>
      <Field label="Target IP" error={problem} className="wide output-address">
        <input
          value={draft.targetHost}
          aria-invalid={problem !== undefined}
          disabled={protocol === 'usb'}
          onChange={({ target }) => change({ targetHost: target.value })}
        />
      </Field>
      <Field label="Interface">
        <InterfaceSelect
          value={draft.networkInterface}
          interfaces={interfaces}
          onChange={(networkInterface) => change({ networkInterface })}
        />
      </Field>
      <Field label="Priority">
        <input
          type="number"
          min={1}
          max={200}
          value={draft.priority}
          onChange={({ target }) => change({ priority: target.value })}
        />
      </Field>
      {isArtnet && (
        <Field label="Refresh rate">
          <input
            type="number"
            min={30}
            max={44}
            value={draft.refreshRate}
            onChange={({ target }) => change({ refreshRate: target.value })}
          />
        </Field>
      )}
      {isArtnet && (
        <CheckBox label="Broadcast" checked={draft.broadcast} onChange={(broadcast) => change({ broadcast })} />
      )}
      {protocol === 'sacn' && (
        <CheckBox label="Multicast" checked={draft.multicast} onChange={(multicast) => change({ multicast })} />
      )}
    </ItemEditorDialog>
  );
}
