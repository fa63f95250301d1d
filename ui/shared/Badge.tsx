import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes';
import { Icon } from './Icon';

type Tone = 'plain' | 'live' | 'programmed' | 'selected' | 'warning' | 'error' | 'off';

/** A short state beside the thing that it describes. */
export function Badge({ tone = 'plain', icon, children }: { tone?: Tone; icon?: LucideIcon; children: ReactNode }) {
  return (
    <span className={classes('badge', tone !== 'plain' && tone)}>
      {tone === 'live' && <Dot />}
      {icon && <Icon of={icon} small />}
      {children}
    </span>
  );
}

/** Round and filled: it runs. A ring: off. A square: it does not work. */
export function Dot({ state = 'live' }: { state?: 'live' | 'off' | 'error' }) {
  return <i className={classes('dot', state !== 'live' && state)} />;
}
