import { ChevronDown } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { Dot } from './Badge';
import { classes } from './classes';
import { Icon } from './Icon';

interface OutputReadoutProps extends ComponentProps<'button'> {
  state: 'live' | 'error' | 'off';
}

/** The state of the output in the top bar. */
export function OutputReadout({ state, ...button }: OutputReadoutProps) {
  const word = { live: 'Live', error: 'Errors', off: 'Off' }[state];
  return (
    <button
      type="button"
      {...button}
      className={classes('readout live', state === 'error' && 'fault', state === 'off' && 'none')}
    >
      <b>
        <Dot state={state} />
        {word}
      </b>
      <span>
        output
        <Icon of={ChevronDown} />
      </span>
    </button>
  );
}

interface CountReadoutProps {
  of: 'selected' | 'programmed';
  count: number;
  /** They stay off the stage. */
  blind?: boolean;
}

/** How many are selected or programmed. */
export function CountReadout({ of: what, count, blind = false }: CountReadoutProps) {
  return (
    <div className={classes('readout', what, blind ? 'blind' : count === 0 && 'none')}>
      <b>{count}</b>
      <span>{blind ? 'blind' : what}</span>
    </div>
  );
}

interface StatusLineProps {
  children: string;
  /** What holds the light back and ends with a press. */
  outputKeys?: ReactNode;
  output?: ReactNode;
}

/** The one place where the desk speaks. While a mode is on, it is the tape of that mode. */
export function StatusLine({ children, outputKeys, output }: StatusLineProps) {
  return (
    <div className="topbar-status" role="status">
      <p key={children}>{children}</p>
      {outputKeys}
      {output && <span className="output">{output}</span>}
    </div>
  );
}
