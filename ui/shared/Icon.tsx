import type { LucideIcon } from 'lucide-react';
import { classes } from './classes';

/** 18 px, or 15 px beside small text. Decorative: the control around it carries the name. */
export function Icon({ of: Drawing, small = false }: { of: LucideIcon; small?: boolean }) {
  return <Drawing className={classes('icon', small && 'small')} aria-hidden />;
}
