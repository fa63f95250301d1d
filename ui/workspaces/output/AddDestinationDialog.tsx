/*
 * Adds an Art-Net or sACN destination by hand and routes one of the show's universes to it. Two
 * numbers are involved: the universe of the show, and the one used on the network, which follows
 * the first until somebody types another. Submitting checks the address, brings the network
 * universe into the protocol's range, hands everything to one command and closes the dialog.
 */
import { type FormEvent, useRef, useState } from 'react';
import { clampInteger } from '../../../domain/core/numbers';
import { highestArtnetUniverse, highestUniverse } from '../../../domain/output/universes';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { addOutputDestination } from '../../commands/output/devices';
import { Choice, Field, ItemEditorDialog, Select } from '../../shared';
import { InterfaceSelect } from './InterfaceSelect';
import { useHostInterfaces } from './use-host-interfaces';
import './dialogs.css';

/**
 * The constant assertion keeps the ids as the two literal types that the protocol state accepts,
 * where plain strings would not fit.
 */
const protocols = [
  { id: 'artnet', label: 'Art-Net' },
  { id: 'sacn', label: 'sACN' },
] as const;

interface AddDestinationDialogProps {
  /** The universe that is to go there. */
  universe?: number;
  onClose(): void;
}

/** A destination that no search finds: a node of another network, or everybody. */
export function AddDestinationDialog({ universe: routed, onClose }: AddDestinationDialogProps) {
  const app = useApp();
  const universes = useSlice(app.show, ({ show }) => show.dmxUniverses);
  const interfaces = useHostInterfaces();
  const [protocol, setProtocol] = useState<'artnet' | 'sacn'>('artnet');
  const [name, setName] = useState('');
  const [address, setAddress] = useState('');
  // Undefined until somebody types. Up to then the number follows the routed universe: 3 is shown
  // as 2 for Art-Net and as 3 for sACN. It is kept as text so that the field can be empty during
  // typing.
  const [typedUniverse, setUniverse] = useState<string>();
  // One that nothing leaves by is what people come for.
  const [first] = [...universes.filter(({ outputRoutes }) => outputRoutes.length === 0), ...universes];
  // The caller's universe goes first, then the first one without a route, then the first of all,
  // and 1 for a show without universes. If 1 has a route and 2 has none, the dialog starts at 2.
  const [routedUniverse, setRoutedUniverse] = useState(String(routed ?? first?.universe ?? 1));
  const [networkInterface, setNetworkInterface] = useState('default');
  const [problem, setProblem] = useState<string>();
  const addressField = useRef<HTMLInputElement>(null);
  const isArtnet = protocol === 'artnet';
  // These are the limits of the number field, and submitting clamps to them again.
  const [lowest, highest] = isArtnet ? [0, highestArtnetUniverse] : [1, highestUniverse];
  // Art-Net counts from 0, sACN from 1.
  const universe = typedUniverse ?? String(Number(routedUniverse) - (isArtnet ? 1 : 0));

  const change = (next: 'artnet' | 'sacn') => {
    // Without this, pressing Art-Net while it is active would take one off a typed number.
    if (next === protocol) return;
    if (typedUniverse !== undefined) {
      const number = clampInteger(typedUniverse || 1, 1, 0);
      setUniverse(String(next === 'artnet' ? Math.max(0, number - 1) : Math.max(1, number)));
    }
    setProtocol(next);
    // The address is required for Art-Net alone, so the message does not outlive a change of
    // protocol.
    setProblem(undefined);
  };
  const submit = (event: FormEvent) => {
    // Keeps the browser from sending the form and loading the page anew.
    event.preventDefault();
    // The form has the browser's own validation turned off, so this check is made here. A blank
    // sACN address is let through, as it stands for multicast.
    if (isArtnet && !address.trim()) {
      setProblem('Manual Art-Net destinations need an IP address or broadcast address.');
      addressField.current?.focus();
      return;
    }
    // The number is clamped here because the field's limits do not stop anybody from typing beyond
    // them.
    addOutputDestination(app, {
      protocol,
      name: name.trim(),
      address: address.trim(),
      universe: clampInteger(universe, lowest, lowest, highest),
      networkInterface,
      routedUniverse: Number(routedUniverse),
    });
    onClose();
  };
  return (
    <ItemEditorDialog
      title="Add Destination"
      subtitle="Create a manual Art-Net or sACN output destination."
      submitLabel="Add Destination"
      className="output-dialog"
      noValidate
      onClose={onClose}
      onSubmit={submit}
    >
      <div className="output-protocol">
        <span className="caption">Protocol</span>
        <Choice label="Protocol" tabs={protocols} active={protocol} onSelect={change} />
      </div>
      <Field label="Name">
        <input value={name} placeholder="Front node" onChange={({ target }) => setName(target.value)} />
      </Field>
      <Field label={isArtnet ? 'IP / Broadcast' : 'Unicast IP'} error={problem} className="wide output-address">
        <input
          ref={addressField}
          value={address}
          aria-invalid={problem !== undefined}
          placeholder={isArtnet ? '192.168.1.50' : 'blank for multicast'}
          onChange={({ target }) => {
            // Typing takes the message away at once; the address is not checked again until the
            // next submit.
            setAddress(target.value);
            setProblem(undefined);
          }}
        />
      </Field>
      <Field label={isArtnet ? 'Art-Net Universe' : 'sACN Universe'}>
        <input
          type="number"
          min={lowest}
          max={highest}
          value={universe}
          onChange={({ target }) => setUniverse(target.value)}
        />
      </Field>
      <Field label="Route to Universe">
        <Select
          value={routedUniverse}
          options={universes.map((entry) => ({
            value: String(entry.universe),
            label: `Universe ${entry.universe} · ${entry.name}`,
          }))}
          onChange={setRoutedUniverse}
        />
      </Field>
      <Field label="Interface">
        <InterfaceSelect value={networkInterface} interfaces={interfaces} onChange={setNetworkInterface} />
      </Field>
    </ItemEditorDialog>
  );
}
