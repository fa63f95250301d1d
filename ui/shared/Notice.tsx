import { OctagonX, TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { classes } from './classes';
import { Icon } from './Icon';

/** Stands where the thing happened, and says what to do. An error is read out. */
export function Notice({ tone, children }: { tone: 'warning' | 'error'; children: ReactNode }) {
  return (
    <p className={classes('notice', tone)} role={tone === 'error' ? 'alert' : undefined}>
      <Icon of={tone === 'error' ? OctagonX : TriangleAlert} />
      <span>{children}</span>
    </p>
  );
}
