import { ChevronDown } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { Dot } from './Badge';
import { classes } from './classes';
import { Icon } from './Icon';

interface OutputReadoutProps extends ComponentProps<'button'> {
  state: keyof typeof outputStates;
}

const outputStates = {
  live: { word: 'Live', caption: 'output', dot: 'live', look: undefined },
  error: { word: 'Errors', caption: 'output', dot: 'error', look: 'fault' },
  off: { word: 'Off', caption: 'output', dot: 'off', look: 'none' },
  blackout: { word: 'Dark', caption: 'blackout', dot: 'off', look: 'held' },
  frozen: { word: 'Held', caption: 'frozen', dot: 'off', look: 'held' },
} as const;

/** The state of the output in the top bar. */
export function OutputReadout({ state, ...button }: OutputReadoutProps) {
  const { word, caption, dot, look } = outputStates[state];
  return (
    <button type="button" {...button} className={classes('readout live', look)}>
      <b>
        <Dot state={dot} />
        {word}
      </b>
      <span>
        {caption}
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
  /** What the mode waits for. It stands on the tape, whatever the desk says meanwhile. */
  awaited?: string | undefined;
  /** What holds the light back and ends with a press. */
  outputKeys?: ReactNode;
  output?: ReactNode;
}

/** The one place where the desk speaks. While a mode is on, it is the tape of that mode. */
export function StatusLine({ children, awaited, outputKeys, output }: StatusLineProps) {
  return (
    <div className="topbar-status" role="status">
      <p key={children}>{children}</p>
      <span className="tape">{awaited}</span>
      {outputKeys}
      {output && <span className="output">{output}</span>}
    </div>
  );
}
