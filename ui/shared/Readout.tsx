import type { ReactNode } from 'react';
import { Dot } from './Badge';
import { classes } from './classes';

/** The state of the output in the top bar. */
export function OutputReadout({ state }: { state: 'live' | 'error' | 'off' }) {
  const word = { live: 'Live', error: 'Errors', off: 'Off' }[state];
  return (
    <div className={classes('readout live', state === 'error' && 'fault', state === 'off' && 'none')}>
      <b>
        <Dot state={state} />
        {word}
      </b>
      <span>output</span>
    </div>
  );
}

/** How many are selected or programmed. */
export function CountReadout({ of: what, count }: { of: 'selected' | 'programmed'; count: number }) {
  return (
    <div className={classes('readout', what, count === 0 && 'none')}>
      <b>{count}</b>
      <span>{what}</span>
    </div>
  );
}

/** The one place where the desk speaks. While a mode is on, it is the tape of that mode. */
export function StatusLine({ children, output }: { children: string; output?: ReactNode }) {
  return (
    <div className="topbar-status" role="status">
      <p key={children}>{children}</p>
      {output && <span className="output">{output}</span>}
    </div>
  );
}
