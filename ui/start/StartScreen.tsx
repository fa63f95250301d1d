import { useEffect } from 'react';
import type { DisplayRecord, KestraneBridge } from '../../host/bridge/channels';
import { Choice, cssVariables, Dot, Logo } from '../shared';
import { appVersion } from '../shared/version';
import type { Theme } from '../theme/theme';
import { dismissStartupSplash } from './splash';
import './start-screen.css';
import { type HostState, useTheme, useWindowContext } from './use-host';

const themes = [
  { id: 'dark', label: 'Dark' },
  { id: 'light', label: 'Light' },
] as const satisfies { id: Theme; label: string }[];

/** Stands in the window until there is a console: what this is, that the host answers, and the displays it found. */
export function StartScreen({ bridge }: { bridge: KestraneBridge | undefined }) {
  const [host, context] = useWindowContext(bridge);
  const [theme, setTheme] = useTheme(bridge);
  useEffect(dismissStartupSplash, []);

  return (
    <main className="start-screen" data-host={host}>
      <header>
        <div className="start-mark" aria-hidden="true">
          <i className="beam hand" />
          <i className="beam host" />
          <Logo />
        </div>
        <div>
          <h1>Kestrane</h1>
          <p>Version {appVersion}</p>
        </div>
      </header>
      <Choice label="Appearance" tabs={themes} active={theme} onSelect={setTheme} />
      <HostReadout state={host} />
      {context && <Displays displays={context.displays} here={context.displayId} />}
    </main>
  );
}

const hostTexts: Record<HostState, [state: string, more: string]> = {
  connecting: ['Connecting', 'Waiting for the host'],
  connected: ['Connected', 'The host is ready'],
  absent: ['No host', 'This page runs on its own: nothing is sent to the lamps'],
};

function HostReadout({ state }: { state: HostState }) {
  const [title, more] = hostTexts[state];
  return (
    <div role="status" className={state === 'connected' ? 'readout live' : 'readout live none'}>
      <b>
        <Dot state={state === 'connected' ? 'live' : 'off'} />
        {title}
      </b>
      <span>{more}</span>
    </div>
  );
}

/** The displays as they stand side by side, to scale. */
function Displays({ displays, here }: { displays: DisplayRecord[]; here: number }) {
  const left = Math.min(...displays.map(({ bounds }) => bounds.x));
  const top = Math.min(...displays.map(({ bounds }) => bounds.y));
  const width = Math.max(...displays.map(({ bounds }) => bounds.x + bounds.width)) - left;
  const height = Math.max(...displays.map(({ bounds }) => bounds.y + bounds.height)) - top;
  return (
    <section className="start-displays">
      <h2>{displays.length === 1 ? '1 display' : `${displays.length} displays`}</h2>
      <ol className="display-map" style={cssVariables({ width, height })}>
        {displays.map(({ id, bounds }, index) => (
          <li
            key={id}
            className={id === here ? 'selected' : undefined}
            style={cssVariables({
              x: (bounds.x - left) / width,
              y: (bounds.y - top) / height,
              w: bounds.width / width,
              h: bounds.height / height,
            })}
          >
            <span className="number">{index + 1}</span>
            <span>
              {bounds.width} × {bounds.height}
            </span>
            {id === here && <span className="caption">This window</span>}
          </li>
        ))}
      </ol>
    </section>
  );
}
