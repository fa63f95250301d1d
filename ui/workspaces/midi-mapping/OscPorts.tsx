/*
 * Shows and changes the OSC and OSCQuery settings. The status is requested when the section
 * mounts, and is then read from the controllers store. The controls hold no copy of it: they draw
 * the stored status and send their changes as partial settings through one function, so what is
 * shown follows the store and not the click.
 */
import { ChevronDown } from 'lucide-react';
import { useEffect } from 'react';
import type { OscSettings, OscStatus } from '../../../host/bridge/channels';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { controllers } from '../../commands/control/controllers';
import { onConfigureOsc, readOscStatus } from '../../commands/control/osc';
import { NumberField } from '../../fields';
import { CheckBox, classes, Dot, Field, Icon, Key } from '../../shared';

export function OscPorts() {
  const app = useApp();
  const status = useSlice(controllers(app), (state) => state.oscStatus);
  // The void drops the result of the call, since React would take a returned value for a cleanup
  // function.
  useEffect(() => void readOscStatus(app), [app]);
  // The status is undefined until it has been read, and these count as off until then. OSCQuery
  // itself differs: its box is ticked unless the status says false.
  const { enabled = false, running = false, lanEnabled = false, oscQueryBroadcast = false } = status ?? {};
  // Receives just the settings that change. Ticking the Bonjour box sends four at once, while
  // clearing it sends one and leaves OSC, LAN and OSCQuery out of the message.
  const configure = (settings: OscSettings) => onConfigureOsc(app, settings);
  return (
    <details name="controller-ports">
      <summary>
        <Dot state={status?.error ? 'error' : running ? 'live' : 'off'} />
        <b>OSC &amp; OSCQuery</b>
        <span>{running ? 'Listening' : 'Disabled'}</span>
        <Icon of={ChevronDown} small />
      </summary>
      <div className="port-lists">
        <section>
          <header>
            <h3>OSC input</h3>
            <Key latched={running} onClick={() => configure({ enabled: !enabled })}>
              {enabled ? 'Disable OSC' : 'Enable OSC'}
            </Key>
          </header>
          <p className="caption">Receive OSC mappings over UDP.</p>
          <div className="port-fields">
            <PortField label="UDP port" value={status?.port ?? 9000} onCommit={(port) => configure({ port })} />
            <CheckBox
              label="Allow LAN connections"
              checked={lanEnabled}
              onChange={(lanEnabled) => configure({ lanEnabled })}
            />
          </div>
        </section>
        <section>
          <header>
            <h3>OSCQuery</h3>
          </header>
          <p className="caption">Publish mapped controls for OSCQuery clients.</p>
          <div className="port-fields">
            <PortField
              label="HTTP port"
              value={status?.queryPort ?? 5678}
              onCommit={(queryPort) => configure({ queryPort })}
            />
            <CheckBox
              label="Enable OSCQuery"
              checked={status?.oscQueryEnabled !== false}
              onChange={(oscQueryEnabled) => configure({ oscQueryEnabled })}
            />
            <CheckBox
              label="Advertise with Bonjour/mDNS"
              checked={oscQueryBroadcast}
              // Who is to be found has to be reached.
              onChange={(isFound) =>
                configure({
                  oscQueryBroadcast: isFound,
                  ...(isFound && { enabled: true, lanEnabled: true, oscQueryEnabled: true }),
                })
              }
            />
          </div>
        </section>
        <p className={classes('said', status?.error && 'error')}>{stateText(status)}</p>
      </div>
    </details>
  );
}

interface PortFieldProps {
  label: string;
  value: number;
  onCommit(port: number): void;
}

/**
 * Both ports share these limits: 65535 is the highest port number there is, and starting at 1024
 * leaves out the system ports.
 */
function PortField({ label, ...field }: PortFieldProps) {
  return (
    <Field label={label}>
      <NumberField integer min={1024} max={65535} {...field} />
    </Field>
  );
}

/**
 * Picks one sentence for the state and puts the error, if there is one, behind it.
 */
function stateText(status: OscStatus | undefined): string {
  const { enabled, oscQueryBroadcast, running, port, oscQueryUrl, error = '' } = status ?? {};
  // It is enabled: why it does not run is all there is to say.
  if (enabled && !running && error) return error;
  // Empty without an address, so that a running input on port 9000 reads as "OSC listening on UDP
  // 9000".
  const url = oscQueryUrl ? ` · OSCQuery ${oscQueryUrl}` : '';
  const state = oscQueryBroadcast
    ? 'Kestrane advertises _oscjson._tcp over Bonjour/mDNS for OSCQuery discovery.'
    : running
      ? `OSC listening on UDP ${port}${url}`
      : 'Enable OSC to receive mappings and advertise OSCQuery.';
  // Without an error the joining space would be left at the end, hence the trim.
  return `${state} ${error}`.trim();
}
