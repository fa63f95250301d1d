import { ChevronRight, KeyRound, RotateCcw } from 'lucide-react';
import { useEffect } from 'react';
import { useApp } from '../../app/context';
import { useSlice } from '../../app/store';
import { configureLocalApi, readLocalApi } from '../../commands/macros/local-api';
import { NumberDial } from '../../fields';
import { classes, Field, Icon, Key, Switch } from '../../shared';

const exampleRequest = (url: string) =>
  [
    `curl ${url}/actions/output.blackout.set:execute`,
    '  -H "Authorization: Bearer TOKEN"',
    '  -H "Content-Type: application/json"',
    `  -d '{"value":true}'`,
  ].join(' \\\n');

/** How other programs reach the desk. */
export function LocalApi() {
  const app = useApp();
  const status = useSlice(app.services, (state) => state.controlApiStatus);
  const token = useSlice(app.services, (state) => state.controlApiToken);
  useEffect(() => void readLocalApi(app), [app]);
  const { enabled = false, running = false, lanEnabled = false, hasToken = false, port = 31889 } = status ?? {};
  return (
    <section className="macro-service" aria-label="Local API">
      <div className="main">
        <h3>Third-party control API</h3>
        <p className="explained">
          The API uses the same validated actions as macros. It binds to this computer by default.
        </p>
        <dl className="api-state">
          <div>
            <dt>Status</dt>
            <dd className={classes(running && 'live')}>
              <i className={classes('dot', !running && 'off')} />
              {running ? 'Running' : 'Stopped'}
            </dd>
          </div>
          <div>
            <dt>Base URL</dt>
            <dd>{status?.url ?? 'Desktop API unavailable'}</dd>
          </div>
        </dl>
        {enabled && !running && status?.error && <p className="field-error">{status.error}</p>}
        {token && (
          <Field label="New token — shown once">
            <textarea
              className="input code"
              rows={3}
              readOnly
              value={token}
              onFocus={(event) => event.currentTarget.select()}
            />
          </Field>
        )}
        <details className="advanced">
          <summary>
            <Icon of={ChevronRight} />
            Example request
          </summary>
          <pre>{exampleRequest(status?.url ?? 'http://127.0.0.1:31889/api/v1')}</pre>
        </details>
      </div>
      <div className="side">
        <Switch label="Enable API" checked={enabled} onChange={(enabled) => configureLocalApi(app, { enabled })} />
        <Switch
          label="Allow LAN connections"
          checked={lanEnabled}
          onChange={(lanEnabled) => configureLocalApi(app, { lanEnabled })}
        />
        <NumberDial
          label="Port"
          title="1024 to 65535"
          integer
          value={port}
          // The nearest one would be a port that nobody has asked for.
          onCommit={(typed) => typed >= 1024 && typed <= 65535 && configureLocalApi(app, { port: typed })}
        />
        <Key icon={hasToken ? RotateCcw : KeyRound} onClick={() => configureLocalApi(app, { rotateToken: true })}>
          {hasToken ? 'Rotate bearer token' : 'Generate bearer token'}
        </Key>
      </div>
    </section>
  );
}
